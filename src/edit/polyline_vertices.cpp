#include "edit/polyline_vertices.h"

#include "core/variables.h"
#include "database/group.h"
#include "editor/current_space.h"
#include "entities/plane_image.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/polyline_shape.h"

namespace {

using Vertex = OdGiPolyline::Vertex;

bool fitsQuadratic() { return shortVariable(L"SPLINETYPE") != 6; }

// SPLINETYPE determines the degree.
void refitSpline(OdDbCurve& curve) {
  if (auto* flat = castTo<OdDb2dPolyline>(&curve)) {
    flat->convertToPolyType(fitsQuadratic() ? OdDb::k2dQuadraticPoly : OdDb::k2dCubicPoly);
  }
  if (auto* spatial = castTo<OdDb3dPolyline>(&curve)) {
    spatial->convertToPolyType(fitsQuadratic() ? OdDb::k3dQuadraticPoly : OdDb::k3dCubicPoly);
  }
}

bool isMade(const OdDb2dVertex& vertex) {
  return vertex.vertexType() == OdDb::k2dSplineVertex || vertex.vertexType() == OdDb::k2dCurveFitVertex;
}

// Removes the vertices between two others. The second part is empty if nothing remains after `last`.
template <class T>
std::pair<std::vector<T>, std::vector<T>> breakRow(const std::vector<T>& row, int first, int last) {
  const std::vector<T> before(row.begin(), row.begin() + first + 1), behind(row.begin() + last, row.end());
  if (first == 0 && last > first) return {behind, {}};
  return {before, behind.size() > 1 ? behind : std::vector<T>()};
}

template <class T>
void openRow(std::vector<T>& row, bool& closed) {
  if (std::exchange(closed, false)) row.push_back(row.front());
}

// ---- 2D and lightweight polylines, as plain shapes ----

// Calls `change` with the shape and the indexes of the polyline's own vertices in it. Arcs of a curve fit stay in
// place. Spline-fit polylines are changed by their control vertices and fitted again.
template <class Change>
bool changeShape(PlanarPolyline& polyline, Change change) {
  auto* old = castTo<OdDb2dPolyline>(&polyline);
  OdGiPolyline shape;
  std::vector<int> places;
  const OdDb::Poly2dType type = old ? old->polyType() : OdDb::k2dSimplePoly;
  if (type == OdDb::k2dCurveFitPoly) {
    shape = old->shape();
    const OdArray<OdDb2dVertex*> vertices = old->vertices();
    for (int i = 0; i < vertices.length(); ++i) {
      if (!isMade(*vertices[size_t(i)])) places.push_back(i);
    }
    return change(shape, places) && old->setFittedShape(shape) == eOk;
  }
  if (type != OdDb::k2dSimplePoly) old->convertToPolyType(OdDb::k2dSimplePoly);
  shape = polyline.shape();
  for (int i = 0; i < int(shape.vertices.size()); ++i) places.push_back(i);
  const bool isChanged = change(shape, places);
  if (isChanged && polyline.setShape(shape) != eOk) return false;
  if (type >= OdDb::k2dQuadraticPoly) refitSpline(*old);
  return isChanged;
}

// ---- 3D polylines, as plain points ----

template <class Change>
bool changePoints(OdDb3dPolyline& polyline, Change change) {
  const OdDb::Poly3dType type = polyline.polyType();
  const bool isClosed = polyline.isClosed();
  if (type != OdDb::k3dSimplePoly) polyline.straighten();
  OdGePoint3dArray points;
  polyline.getGripPoints(points);
  bool closed = isClosed;
  const bool isChanged = change(points, closed);
  if (isChanged) {
    if (closed != isClosed) polyline.makeOpen();
    OdArray<OdDb3dPolylineVertex*> present = polyline.vertices();
    for (; present.size() > points.size(); present.pop_back()) polyline.removeVertex(present.last());
    for (size_t i = 0; i < points.size(); ++i) {
      if (i >= present.size()) {
        polyline.appendVertex(std::make_unique<OdDb3dPolylineVertex>(points[i]));
      } else if (auto vertex = polyline.openVertex(present[i]->objectId(), OdDb::kForWrite)) {
        vertex->setPosition(points[i]);
      }
    }
  }
  if (type != OdDb::k3dSimplePoly) refitSpline(polyline);
  return isChanged;
}

// Calls the function for the type of the polyline.
template <class Flat, class Spatial>
bool changeEither(OdDbObjectId id, Flat flat, Spatial spatial) {
  auto curve = open<OdDbCurve>(id, OdDb::kForWrite);
  if (auto* polyline = dynamic_cast<PlanarPolyline*>(curve.get())) return changeShape(*polyline, flat);
  auto* polyline = castTo<OdDb3dPolyline>(curve.get());
  return polyline && changePoints(*polyline, spatial);
}

Opened<OdDb2dVertex> openOwnVertex(OdDbObjectId id, int index, OdDb::OpenMode mode) {
  auto polyline = open<OdDb2dPolyline>(id, mode);
  if (!polyline) return {};
  for (const OdDb2dVertex* vertex : polyline->vertices()) {
    if (!isMade(*vertex) && index-- == 0) return open<OdDb2dVertex>(vertex->objectId(), mode);
  }
  return {};
}

}  // namespace

bool isFlatPolyline(OdDbObjectId id) { return dynamic_cast<const PlanarPolyline*>(open<OdDbEntity>(id).get()); }

bool isSplinedPolyline(const OdDbCurve& curve) {
  const auto* flat = castTo<OdDb2dPolyline>(&curve);
  const auto* spatial = castTo<OdDb3dPolyline>(&curve);
  return (flat && flat->polyType() >= OdDb::k2dQuadraticPoly) ||
         (spatial && spatial->polyType() != OdDb::k3dSimplePoly);
}

OdGePoint3dArray verticesOf(OdDbObjectId id) {
  OdGePoint3dArray points;
  if (auto curve = open<OdDbCurve>(id)) curve->getGripPoints(points);
  return points;
}

std::vector<PathSegment> segmentsOf(const OdDbCurve& curve) {
  std::vector<PathSegment> segments;
  if (const auto* polyline = dynamic_cast<const PlanarPolyline*>(&curve)) segments = segmentsOf(polyline->shape());
  const auto* spatial = castTo<OdDb3dPolyline>(&curve);
  if (!spatial) return segments;
  OdGePoint3dArray points;
  const bool isSplined = spatial->polyType() != OdDb::k3dSimplePoly;
  for (const OdDb3dPolylineVertex* vertex : spatial->vertices()) {
    if (isSplined == (vertex->vertexType() == OdDb::k3dSplineVertex)) points.append(vertex->position());
  }
  if (spatial->isClosed() && !points.isEmpty()) points.append(OdGePoint3d(points.first()));
  for (size_t i = 1; i < points.size(); ++i) segments.push_back({points[i - 1], points[i]});
  return segments;
}

void moveVertex(OdDbObjectId id, int index, const OdGeVector3d& by) {
  auto curve = open<OdDbCurve>(id, OdDb::kForWrite);
  if (curve->moveGripPointsAt({index}, by) == eOk && isSplinedPolyline(*curve)) refitSpline(*curve);
}

bool insertVertexAfter(OdDbObjectId id, int index, const OdGePoint3d& point) {
  return changeEither(
      id,
      [&](OdGiPolyline& shape, const std::vector<int>& places) {
        Vertex& before = shape.vertices[size_t(places[size_t(index)])];
        before.bulge = 0;
        const OdGePoint2d at = (OdGeMatrix3d::worldToPlane(shape.normal) * point).convert2d();
        const Vertex added{at, 0, before.endWidth, before.endWidth};
        auto next = shape.vertices.begin() + places[size_t(index)] + 1;
        const size_t end =
            size_t(index) + 1 < places.size() ? size_t(places[size_t(index) + 1]) : shape.vertices.size();
        next = shape.vertices.erase(next, shape.vertices.begin() + long(end));
        shape.vertices.insert(next, added);
        return true;
      },
      [&](OdGePoint3dArray& points, bool&) {
        points.insertAt(size_t(index) + 1, point);
        return true;
      });
}

bool straightenBetween(OdDbObjectId id, int first, int last) {
  return changeEither(
      id,
      [&](OdGiPolyline& shape, const std::vector<int>& places) {
        const int from = places[size_t(first)];
        int to = places[size_t(last)];
        // A single vertex: straighten its segment, including all vertices added by fitting.
        if (first == last)
          to = size_t(first) + 1 < places.size() ? places[size_t(first) + 1] : int(shape.vertices.size());
        shape.vertices[size_t(from)].bulge = 0;
        if (to > from + 1) shape.vertices.erase(shape.vertices.begin() + from + 1, shape.vertices.begin() + to);
        return true;
      },
      [&](OdGePoint3dArray& points, bool&) {
        if (last > first + 1) points.erase(points.begin() + first + 1, points.begin() + last);
        return true;
      });
}

bool breakBetween(OdDbObjectId id, int first, int last) {
  std::unique_ptr<OdDbCurve> second;
  std::unique_ptr<OdDb2dPolyline> fitted;
  if (auto old = open<OdDb2dPolyline>(id); old && old->polyType() == OdDb::k2dCurveFitPoly) fitted = cloneOf(*old);
  const bool isFitted = fitted != nullptr;
  const bool isBroken = changeEither(
      id,
      [&](OdGiPolyline& shape, const std::vector<int>& places) {
        openRow(shape.vertices, shape.closed);
        auto [kept, rest] = breakRow(shape.vertices, places[size_t(first)], places[size_t(last)]);
        if (kept.size() < 2) return false;
        shape.vertices = kept;
        if (rest.empty()) return true;
        OdGiPolyline other = shape;
        other.vertices = rest;
        if (fitted) {
          fitted->setFittedShape(other);
          second = std::move(fitted);
          return true;
        }
        auto polyline = std::make_unique<OdDbPolyline>();
        polyline->setShape(other);
        const bool isOld = id.objectClass()->isDerivedFrom(OdDb2dPolyline::desc());
        second = isOld ? std::unique_ptr<OdDbCurve>(polyline->convertTo()) : std::move(polyline);
        return true;
      },
      [&](OdGePoint3dArray& points, bool& closed) {
        openRow(points, closed);
        auto [kept, rest] = breakRow<OdGePoint3d>(points, first, last);
        if (kept.size() < 2) return false;
        points = kept;
        if (!rest.empty()) second = std::make_unique<OdDb3dPolyline>(OdDb::k3dSimplePoly, OdGePoint3dArray(rest));
        return true;
      });
  if (isBroken && isFitted) open<OdDb2dPolyline>(id, OdDb::kForWrite)->keepFit();
  if (!second) return isBroken;
  auto source = open<OdDbCurve>(id);
  second->setPropertiesFrom(source.get());
  second->setThickness(source->thickness());
  const bool isSplined = isSplinedPolyline(*source);
  source.close();
  const OdDbObjectId made = lmutads::postToDb(std::move(second));
  inheritGroups({id}, {made});
  if (made && isSplined) refitSpline(*open<OdDbCurve>(made, OdDb::kForWrite));
  return bool(made);
}

// ---- Widths and tangents ----

bool vertexWidths(OdDbObjectId id, int index, double& start, double& end) {
  auto curve = open<OdDbCurve>(id);
  if (auto* polyline = castTo<OdDbPolyline>(curve.get())) return polyline->getWidthsAt(index, start, end) == eOk;
  auto vertex = openOwnVertex(id, index, OdDb::kForRead);
  if (!vertex) return false;
  start = vertex->startWidth();
  end = vertex->endWidth();
  return true;
}

// On a fitted segment, the width is interpolated along its length.
bool setVertexWidths(OdDbObjectId id, int index, double start, double end) {
  auto curve = open<OdDbCurve>(id, OdDb::kForWrite);
  if (auto* polyline = castTo<OdDbPolyline>(curve.get())) return polyline->setWidthsAt(index, start, end) == eOk;
  auto* polyline = castTo<OdDb2dPolyline>(curve.get());
  if (!polyline) return false;
  const OdArray<OdDb2dVertex*> all = polyline->vertices();
  OdDbObjectIdArray stretch;
  std::vector<double> distances{0};
  for (int i = 0, own = -1; i < all.length(); ++i) {
    if (!isMade(*all[size_t(i)])) ++own;
    if (own != index) continue;
    stretch.append(all[size_t(i)]->objectId());
    const OdDb2dVertex& next = *all[size_t((i + 1) % all.length())];
    distances.push_back(distances.back() + all[size_t(i)]->position().distanceTo(next.position()));
  }
  for (int i = 0; i < stretch.length(); ++i) {
    const auto widthAt = [&](int place) {
      return distances.back() > 0 ? start + (end - start) * distances[size_t(place)] / distances.back() : start;
    };
    auto vertex = polyline->openVertex(stretch[size_t(i)], OdDb::kForWrite);
    if (vertex) {
      vertex->setStartWidth(widthAt(i));
      vertex->setEndWidth(widthAt(i + 1));
    }
  }
  return !stretch.isEmpty();
}

bool vertexTangent(OdDbObjectId id, int index, OdGeVector3d& tangent) {
  auto vertex = openOwnVertex(id, index, OdDb::kForRead);
  if (!vertex || !vertex->isTangentUsed()) return false;
  tangent = ecsDirection(vertex->tangent(), open<OdDbCurve>(id)->normal());
  return true;
}

bool setVertexTangent(OdDbObjectId id, int index, const OdGeVector3d& tangent) {
  const double angle = ecsAngle(tangent, open<OdDbCurve>(id)->normal());
  {
    auto vertex = openOwnVertex(id, index, OdDb::kForWrite);
    if (!vertex || vertex->setTangent(angle) != eOk) return false;
    vertex->useTangent();
  }
  auto polyline = open<OdDb2dPolyline>(id, OdDb::kForWrite);
  if (polyline->polyType() == OdDb::k2dCurveFitPoly) polyline->curveFit();
  return true;
}
