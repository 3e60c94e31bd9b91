#include "entities/polyline_view.h"

#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline_shape.h"
#include "geometry/arc3d.h"

// ---- The curve ----

// Parameter on the straight segment, or its extension, at which it meets the line; 0.5 if they are parallel.
static double reach(const PathSegment& segment, const OdGeLine3d& line) {
  OdGePoint3d meeting;
  const OdGeLine3d carrier(segment.start, segment.end);
  return carrier.intersectWith(line, meeting) ? carrier.paramOf(meeting) : 0.5;
}

OdResult KvedPolyLine::setCurve(const PlanarPolyline* polyline, const OdGeLine3d* carrier) {
  curve_ = {};
  vertices_.clear();
  if (!polyline) return eInvalidInput;
  const OdGiPolyline shape = polyline->shape();
  std::vector<PathSegment> segments;
  for (int i = 0; i < segmentCount(shape); ++i) {
    const PathSegment segment = segmentOf(shape, i);
    if (segment.isCoincident()) continue;
    segments.push_back(segment);
    vertices_.push_back(i);
  }
  if (segments.empty()) return eInvalidInput;
  if (carrier && !shape.closed) {
    PathSegment &first = segments.front(), &last = segments.back();
    const double before = first.isArc() ? 0 : reach(first, *carrier), behind = last.isArc() ? 0 : reach(last, *carrier);
    const OdGePoint3d start = before < 0 ? first.pointAt(before) : first.start;
    const OdGePoint3d end = behind > 1 ? last.pointAt(behind) : last.end;
    first.start = start;
    last.end = end;
  }
  OdArray<OdGeCurve3dPtr> curves;
  for (const PathSegment& segment : segments) curves.append(segment.curve());
  curve_ = OdGeCompositeCurve3d(std::move(curves));
  return eOk;
}

double KvedPolyLine::paramOf(const OdGePoint3d& point, const OdGeTol&) const { return curve_.closestParamTo(point); }

double KvedPolyLine::globalToLocalParam(double param, int& segment) const {
  segment = std::clamp(int(std::floor(param + 1e-9)), 0, curve_.numPieces() - 1);
  return param - segment;
}

bool KvedPolyLine::GetPolylineVert(int segment, int& vertex) const {
  if (segment < 0 || segment >= int(vertices_.size())) return false;
  vertex = vertices_[segment];
  return true;
}

OdResult KvedLwPolyLine::Set(const OdDbPolyline* polyline, const OdGeLine3d* carrier) {
  return setCurve(polyline, carrier);
}

// ---- 2D polylines by vertex index ----

OdResult Kved2dPolyLine::Set(OdDb2dPolyline* polyline, const OdGeLine3d* carrier) {
  polyline_ = polyline;
  return setCurve(polyline, carrier);
}

int Kved2dPolyLine::numVerts() const { return polyline_ ? int(polyline_->vertices().size()) : 0; }
bool Kved2dPolyLine::isClosed() const { return polyline_ && polyline_->isClosed(); }

OdDb2dVertex* Kved2dPolyLine::getVertexAt(int index) const {
  if (!polyline_ || index < 0) return nullptr;
  const OdArray<OdDb2dVertex*> vertices = polyline_->vertices();
  return index < int(vertices.size()) ? vertices[index] : nullptr;
}

OdResult Kved2dPolyLine::segType(int index, int& type) const {
  if (index < 0 || index >= numVerts()) return eInvalidIndex;
  const OdGiPolyline shape = polyline_->shape();
  if (index >= segmentCount(shape)) {
    type = OdDbPolyline::kPoint;
    return eOk;
  }
  const PathSegment segment = segmentOf(shape, index);
  type = segment.isCoincident() ? OdDbPolyline::kCoincident
         : segment.isArc()      ? OdDbPolyline::kArc
                                : OdDbPolyline::kLine;
  return eOk;
}

OdResult Kved2dPolyLine::getLineSegAt(int index, OdGeLineSeg3d& line) const {
  if (index < 0 || !polyline_ || index >= segmentCount(polyline_->shape())) return eInvalidIndex;
  const PathSegment segment = segmentOf(polyline_->shape(), index);
  line.set(segment.start, segment.end);
  return eOk;
}

OdResult Kved2dPolyLine::getArcSegAt(int index, OdGeCircArc3d& arc) const {
  if (index < 0 || !polyline_ || index >= segmentCount(polyline_->shape())) return eInvalidIndex;
  PathSegment segment = segmentOf(polyline_->shape(), index);
  if (!segment.isArc()) return eInvalidInput;
  if (segment.bulge < 0) {
    std::swap(segment.start, segment.end);
    segment.bulge = -segment.bulge;
  }
  arc = segment.arc();
  return eOk;
}

template <class Change>
OdResult Kved2dPolyLine::changeVertex(int index, Change change) {
  OdDb2dVertex* vertex = getVertexAt(index);
  if (!vertex) return eInvalidIndex;
  OpenedObject opened(vertex->objectId(), OdDb::kForWrite, kOpenOnLockedLayer);
  return change(*vertex);
}

OdResult Kved2dPolyLine::getBulgeAt(int index, double& bulge) const {
  const OdDb2dVertex* vertex = getVertexAt(index);
  if (!vertex) return eInvalidIndex;
  bulge = vertex->bulge();
  return eOk;
}

OdResult Kved2dPolyLine::setBulgeAt(int index, double bulge) {
  return changeVertex(index, [&](OdDb2dVertex& vertex) { return vertex.setBulge(bulge); });
}

OdResult Kved2dPolyLine::getWidthsAt(int index, double& startWidth, double& endWidth) const {
  const OdDb2dVertex* vertex = getVertexAt(index);
  if (!vertex) return eInvalidIndex;
  startWidth = vertex->startWidth();
  endWidth = vertex->endWidth();
  return eOk;
}

OdResult Kved2dPolyLine::setWidthsAt(int index, double startWidth, double endWidth) {
  return changeVertex(index, [&](OdDb2dVertex& vertex) {
    const OdResult result = vertex.setStartWidth(startWidth);
    return result ? result : vertex.setEndWidth(endWidth);
  });
}

OdResult Kved2dPolyLine::getPointAt(int index, OdGePoint3d& point) const {
  const OdDb2dVertex* vertex = getVertexAt(index);
  if (!vertex) return eInvalidIndex;
  point = polyline_->vertexPosition(*vertex);
  return eOk;
}

static OdGePoint3d localPoint(const OdDb2dPolyline& polyline, const OdGePoint3d& point) {
  return OdGePoint3d((OdGeMatrix3d::worldToPlane(polyline.normal()) * point).convert2d(), polyline.elevation());
}

OdResult Kved2dPolyLine::setPointAt(int index, const OdGePoint3d& point, double bulge, double startWidth,
                                    double endWidth) {
  if (OdResult result = setWidthsAt(index, startWidth, endWidth)) return result;
  return changeVertex(index, [&](OdDb2dVertex& vertex) {
    vertex.setPosition(localPoint(*polyline_, point));
    return vertex.setBulge(bulge);
  });
}

OdResult Kved2dPolyLine::addVertexAt(int index, const OdGePoint3d& point, double bulge, double startWidth,
                                     double endWidth) {
  if (!polyline_ || index < 0 || index > numVerts()) return eInvalidIndex;
  polyline_->insertVertexAt(getVertexAt(index - 1),
                            std::make_unique<OdDb2dVertex>(localPoint(*polyline_, point), bulge, startWidth, endWidth));
  return eOk;
}

OdResult Kved2dPolyLine::removeVertexAt(int index) {
  OdDb2dVertex* vertex = getVertexAt(index);
  if (!vertex) return eInvalidIndex;
  polyline_->removeVertex(vertex);
  return eOk;
}
