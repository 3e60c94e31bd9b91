#include "entities/polyline3d.h"

#include <unordered_set>

#include "database/filer.h"
#include "entities/facts.h"
#include "entities/polyline_fit.h"
#include "entities/spline.h"
#include "entities/straight.h"
#include "geometry/composite3d.h"
#include "geometry/nurbs3d.h"
#include "geometry/plane_fit.h"
#include "geometry/tolerances.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDb3dPolyline, OdDbCurve, L"POLYLINE")

OdDb3dPolyline::OdDb3dPolyline(OdDb::Poly3dType type, const OdGePoint3dArray& points, bool closed) : closed_(closed) {
  for (const OdGePoint3d& point : points) appendVertex(std::make_unique<OdDb3dPolylineVertex>(point));
  if (type != OdDb::k3dSimplePoly) convertToPolyType(type);
}

OdResult OdDb3dPolyline::setClosed(bool closed) {
  if (closed_ == closed) return eOk;
  assertWriteEnabled();
  closed_ = closed;
  return type_ == OdDb::k3dSimplePoly ? eOk : convertToPolyType(type_);
}

// ---- Vertices ----

OdDbObjectId OdDb3dPolyline::appendVertex(std::unique_ptr<OdDb3dPolylineVertex> vertex) {
  if (vertex) vertex->setPropertiesFrom(this);
  return vertices_.append(*this, std::move(vertex));
}

OdDbObjectId OdDb3dPolyline::insertVertexAt(const OdDb3dPolylineVertex* after,
                                            std::unique_ptr<OdDb3dPolylineVertex> vertex) {
  if (vertex) vertex->setPropertiesFrom(this);
  return vertices_.insert(*this, after, std::move(vertex));
}

std::unique_ptr<OdDb3dPolylineVertex> OdDb3dPolyline::removeVertex(OdDb3dPolylineVertex* vertex) {
  assertWriteEnabled();
  std::unique_ptr<OdDbEntity> removed = vertices_.remove(vertex);
  return castOwned<OdDb3dPolylineVertex>(removed);
}

void OdDb3dPolyline::changeVertices(const std::function<void(OdDb3dPolylineVertex&)>& change) {
  vertices_.change([&](OdDbEntity& vertex) { change(static_cast<OdDb3dPolylineVertex&>(vertex)); });
}

OdArray<OdDb3dPolylineVertex*> OdDb3dPolyline::ownVertices() const {
  OdArray<OdDb3dPolylineVertex*> own = vertices();
  std::erase_if(own, [](const auto* vertex) { return vertex->vertexType() == OdDb::k3dSplineVertex; });
  return own;
}

OdGePoint3dArray OdDb3dPolyline::drawnPoints() const {
  OdGePoint3dArray frame, curve;
  for (const OdDb3dPolylineVertex* vertex : vertices())
    (type_ && vertex->vertexType() == OdDb::k3dSplineVertex ? curve : frame).append(vertex->position());
  return curve.isEmpty() ? frame : curve;  // some files claim a spline fit but contain only the control frame
}

std::unique_ptr<OdDbObject> OdDb3dPolyline::keptState() const {
  OwnedEntities::LeaveOut vertices;
  return cloneOf(*this);
}

OdResult OdDb3dPolyline::convertToPolyType(OdDb::Poly3dType type) {
  assertWriteEnabled();
  for (OdDb3dPolylineVertex* vertex : vertices()) {
    if (vertex->vertexType() == OdDb::k3dSplineVertex) vertices_.remove(vertex);
  }
  const bool fits = type != OdDb::k3dSimplePoly && vertices().size() > 1;
  type_ = fits ? type : OdDb::k3dSimplePoly;
  OdGePoint3dArray frame;
  changeVertices([&](OdDb3dPolylineVertex& vertex) {
    vertex.setVertexType(fits ? OdDb::k3dControlVertex : OdDb::k3dSimpleVertex);
    frame.append(vertex.position());
  });
  if (!fits) return type == OdDb::k3dSimplePoly ? eOk : eInvalidInput;
  for (const OdGePoint3d& point : pointsOfSpline(frame, type == OdDb::k3dQuadraticPoly ? 2 : 3, closed_)) {
    auto vertex = std::make_unique<OdDb3dPolylineVertex>(point);
    vertex->setVertexType(OdDb::k3dSplineVertex);
    appendVertex(std::move(vertex));
  }
  return eOk;
}

// ---- Geometry ----

std::vector<PathSegment> OdDb3dPolyline::segments() const {
  const OdGePoint3dArray points = drawnPoints();
  std::vector<PathSegment> all;
  for (size_t i = 1; i < points.size(); ++i) all.push_back({points[i - 1], points[i]});
  if (closed_ && points.size() > 1) all.push_back({points.last(), points.first()});
  return all;
}

int OdDb3dPolyline::segmentCount() const {
  const int points = drawnPoints().length();
  return closed_ && points > 1 ? points : std::max(0, points - 1);
}

PathSegment OdDb3dPolyline::segment(int index) const {
  const OdGePoint3dArray points = drawnPoints();
  return {points[index], points[(index + 1) % points.length()]};
}

bool OdDb3dPolyline::firstPoint(OdGePoint3d& point) const {
  const OdGePoint3dArray points = drawnPoints();
  if (points.isEmpty()) return false;
  point = points.first();
  return true;
}

std::unique_ptr<OdDbCurve> OdDb3dPolyline::part(double from, double to) const {
  OdGePoint3dArray points{pointAt(from)};
  const std::vector<PathSegment> all = segments();
  const size_t count = all.size();
  for (int i = int(std::floor(from)) + 1; i < to; ++i) points.append(all[size_t(i) % count].start);
  points.append(pointAt(to > double(count) ? to - double(count) : to));
  return std::make_unique<OdDb3dPolyline>(OdDb::k3dSimplePoly, points);
}

OdResult OdDb3dPolyline::setRange(double start, double end) {
  const OdArray<OdDb3dPolylineVertex*> all = vertices();
  if (closed_ || type_ != OdDb::k3dSimplePoly || all.size() < 2) return eInvalidInput;
  const OdGePoint3d point = pointAt(start < 0 ? start : end);
  const OdDb3dPolylineVertex* moved = start < 0 ? all.first() : all.last();
  changeVertices([&](OdDb3dPolylineVertex& vertex) {
    if (&vertex == moved) vertex.setPosition(point);
  });
  return eOk;
}

OdResult OdDb3dPolyline::reverseCurve() {
  assertWriteEnabled();
  std::vector<OdDb3dPolylineVertex> old;
  for (const OdDb3dPolylineVertex* vertex : vertices()) old.push_back(*vertex);
  changeVertices([&](OdDb3dPolylineVertex& vertex) {
    vertex.setPosition(old.back().position());
    vertex.setVertexType(old.back().vertexType());
    old.pop_back();
  });
  return eOk;
}

OdResult OdDb3dPolyline::getSpline(std::unique_ptr<OdDbSpline>& spline) const {
  if (type_ == OdDb::k3dSimplePoly) return SegmentedCurve::getSpline(spline);
  OdGePoint3dArray frame;
  for (const OdDb3dPolylineVertex* vertex : ownVertices()) frame.append(vertex->position());
  OdGeNurbsData data = splineOfFrame(frame, type_ == OdDb::k3dQuadraticPoly ? 2 : 3, closed_);
  if (data.points.isEmpty()) return eInvalidInput;
  data.periodic = closed_;
  spline = std::make_unique<OdDbSpline>(OdGeNurbCurve3d(std::move(data)));
  return spline->setPropertiesFrom(this);
}

OdResult OdDb3dPolyline::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  const auto curve = getGeCurve();
  planarity = OdDb::kNonPlanar;
  if (!curve) return eInvalidInput;
  const OdGeTol near = toleranceAt(pointAt(range().start));
  if (curve->isLinear(near)) {
    const OdGePoint3dArray points = drawnPoints();
    plane = planeThrough(points.first(), points.last() - points.first(), OdGeVector3d::kZAxis);
    planarity = OdDb::kLinear;
    return eOk;
  }
  if (!curve->isPlanar(plane, near)) return eNotPlanar;
  turnUp(plane);
  planarity = OdDb::kPlanar;
  return eOk;
}

OdResult OdDb3dPolyline::subTransformBy(const OdGeMatrix3d& matrix) {
  changeVertices([&](OdDb3dPolylineVertex& vertex) { vertex.setPosition(matrix * vertex.position()); });
  return eOk;
}

OdResult OdDb3dPolyline::getGripPoints(OdGePoint3dArray& points) const {
  for (const OdDb3dPolylineVertex* vertex : ownVertices()) points.append(vertex->position());
  return eOk;
}

OdResult OdDb3dPolyline::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  const OdArray<OdDb3dPolylineVertex*> own = ownVertices();
  assertWriteEnabled();
  std::unordered_set<const OdDb3dPolylineVertex*> moved;
  for (int i : indices)
    if (i >= 0 && i < own.length()) moved.insert(own[i]);
  changeVertices([&](OdDb3dPolylineVertex& vertex) {
    if (moved.contains(&vertex)) vertex.setPosition(vertex.position() + offset);
  });
  return type_ == OdDb::k3dSimplePoly ? eOk : convertToPolyType(type_);
}

// Each segment has its own selection marker.
bool OdDb3dPolyline::subWorldDraw(OdGiWorldDraw* draw) const {
  int marker = 0;
  for (const PathSegment& segment : segments()) {
    draw->subEntityTraits().setSelectionMarker(++marker);
    draw->geometry().polyline(std::array{segment.start, segment.end});
  }
  return true;
}

void OdDb3dPolyline::describe(Facts& facts) const {
  double length = 0;
  if (!getDistAtParam(range().end, length)) facts.append({L"length", kvdbRToS(length)});
  facts.append({L"closed", yesText(closed_)});
  for (const OdGePoint3d& point : drawnPoints()) facts.append({L"at point", pointText(point)});
}

// ---- DXF ----

namespace {
enum PolylineFlags { kClosed = 1, kSplineFit = 4, kIn3d = 8 };
}

OdResult OdDb3dPolyline::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbCurve::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDb3dPolyline");
  filer.wrPoint3d(10, {});
  const bool fitted = type_ != OdDb::k3dSimplePoly;
  filer.wrInt16(70, int16_t(kIn3d | (closed_ ? kClosed : 0) | (fitted ? kSplineFit : 0)));
  if (fitted) filer.wrInt16(75, type_ == OdDb::k3dQuadraticPoly ? 5 : 6);
  for (const OdDb3dPolylineVertex* vertex : vertices()) filer.wrPart(*vertex);
  return eOk;
}

OdResult OdDb3dPolyline::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbCurve::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDb3dPolyline")) return eBadDxfSequence;
  int flags = 0, smoothness = 0;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 70:
        flags = filer.rdInt16();
        break;
      case 75:
        smoothness = filer.rdInt16();
        break;
      case OdDbDxfFiler::kPart:
        vertices_.adopt<OdDb3dPolylineVertex>(filer.rdObjectId());
        break;
    }
  }
  closed_ = flags & kClosed;
  type_ = !(flags & kSplineFit) ? OdDb::k3dSimplePoly : smoothness == 5 ? OdDb::k3dQuadraticPoly : OdDb::k3dCubicPoly;
  return eOk;
}
