/*
 * Stores a lightweight polyline as parallel lists and converts it to and from OdGiPolyline, 2D
 * polylines and DXF. points_ has one entry per vertex; bulges_ and widths_ are either empty or
 * just as long. Empty bulges_ means that all segments are straight, and empty widths_ that
 * constantWidth_ applies everywhere. Methods that edit vertices keep the lists in step, while
 * setShape() rebuilds them in the shortest form. Entry i of bulges_ and widths_ belongs to the
 * segment that starts at vertex i.
 */
#include "entities/polyline.h"

#include "database/filer.h"
#include "entities/plane_image.h"
#include "entities/polyline2d.h"
#include "entities/polyline_shape.h"
#include "geometry/arc3d.h"
#include "geometry/bulge.h"

ODRX_DEFINE(OdDbPolyline, OdDbCurve, L"LWPOLYLINE")

OdResult OdDbPolyline::addVertexAt(int index, OdGePoint2d point, double bulge, double startWidth, double endWidth) {
  // index == numVerts() is allowed and appends.
  if (index < 0 || index > numVerts()) return eInvalidIndex;
  assertWriteEnabled();
  // A negative width stands for the constant width.
  const Widths widths{startWidth < 0 ? constantWidth_ : startWidth, endWidth < 0 ? constantWidth_ : endWidth};
  // The lists are filled up to the old vertex count before the new entry goes in. Inserting bulge
  // 1 at index 1 of three straight vertices gives {0, 0, 0} and then {0, 1, 0, 0}.
  if (bulge && bulges_.empty()) bulges_.resize(points_.size());
  if (widths_.empty() && widths != Widths{constantWidth_, constantWidth_}) {
    widths_.resize(points_.size(), {constantWidth_, constantWidth_});
    widths_.insert(widths_.begin() + index, widths);
  } else if (!widths_.empty()) {
    widths_.insert(widths_.begin() + index, widths);
  }
  points_.insert(points_.begin() + index, point);
  // In an empty polyline the resize above leaves bulges_ empty, so the bulge itself must be tested
  // as well.
  if (bulge || !bulges_.empty()) bulges_.insert(bulges_.begin() + index, bulge);
  return eOk;
}

OdResult OdDbPolyline::removeVertexAt(int index) {
  if (!has(index)) return eInvalidIndex;
  assertWriteEnabled();
  points_.erase(points_.begin() + index);
  if (!bulges_.empty()) bulges_.erase(bulges_.begin() + index);
  if (!widths_.empty()) widths_.erase(widths_.begin() + index);
  return eOk;
}

OdResult OdDbPolyline::getPointAt(int index, OdGePoint2d& point) const {
  if (!has(index)) return eInvalidIndex;
  point = points_[index];
  return eOk;
}

OdGePoint3d OdDbPolyline::worldPoint(int index) const {
  return OdGeMatrix3d::planeToWorld(normal_) * OdGePoint3d(points_[index], elevation_);
}

OdResult OdDbPolyline::getPointAt(int index, OdGePoint3d& point) const {
  if (!has(index)) return eInvalidIndex;
  point = worldPoint(index);
  return eOk;
}

OdResult OdDbPolyline::setPointAt(int index, OdGePoint2d point) {
  if (!has(index)) return eInvalidIndex;
  assertWriteEnabled();
  points_[index] = point;
  return eOk;
}

OdResult OdDbPolyline::getBulgeAt(int index, double& bulge) const {
  if (!has(index)) return eInvalidIndex;
  bulge = bulges_.empty() ? 0 : bulges_[index];
  return eOk;
}

OdResult OdDbPolyline::setBulgeAt(int index, double bulge) {
  if (!has(index)) return eInvalidIndex;
  assertWriteEnabled();
  if (bulges_.empty()) bulges_.resize(points_.size());
  bulges_[index] = bulge;
  return eOk;
}

OdResult OdDbPolyline::getWidthsAt(int index, double& startWidth, double& endWidth) const {
  if (!has(index)) return eInvalidIndex;
  const Widths widths = widths_.empty() ? Widths{constantWidth_, constantWidth_} : widths_[index];
  startWidth = widths.start;
  endWidth = widths.end;
  return eOk;
}

OdResult OdDbPolyline::setWidthsAt(int index, double startWidth, double endWidth) {
  if (!has(index)) return eInvalidIndex;
  // The negated test refuses NaN as well as negative widths.
  if (!(startWidth >= 0 && endWidth >= 0)) return eInvalidInput;
  assertWriteEnabled();
  // The other vertices must keep the constant width, which no longer counts once widths_ has
  // entries.
  if (widths_.empty()) widths_.resize(points_.size(), {constantWidth_, constantWidth_});
  widths_[index] = {startWidth, endWidth};
  return eOk;
}

OdResult OdDbPolyline::getConstantWidth(double& width) const {
  const double common = widths_.empty() ? constantWidth_ : widths_.front().start;
  for (const Widths& widths : widths_) {
    // `width` is left alone if any start or end differs.
    if (widths != Widths{common, common}) return eInvalidInput;
  }
  width = common;
  return eOk;
}

OdResult OdDbPolyline::setConstantWidth(double width) {
  if (!(width >= 0)) return eInvalidInput;
  assertWriteEnabled();
  // Without this the individual widths would still take precedence over constantWidth_.
  widths_.clear();
  constantWidth_ = width;
  return eOk;
}

bool OdDbPolyline::hasWidth() const {
  if (widths_.empty()) return constantWidth_ != 0;
  return std::any_of(widths_.begin(), widths_.end(), [](const Widths& widths) { return widths != Widths{0, 0}; });
}

bool OdDbPolyline::hasBulges() const {
  return std::any_of(bulges_.begin(), bulges_.end(), [](double bulge) { return !isStraight(bulge); });
}

void OdDbPolyline::setClosed(bool closed) {
  assertWriteEnabled();
  closed_ = closed;
}

void OdDbPolyline::setPlinegen(bool on) {
  assertWriteEnabled();
  plinegen_ = on;
}

// Four vertices give 4 segments if closed and 3 if open; a single vertex gives none even if
// closed.
int OdDbPolyline::segmentCount() const { return closed_ && numVerts() > 1 ? numVerts() : std::max(0, numVerts() - 1); }

PathSegment OdDbPolyline::segment(int index) const {
  // The index is not checked here. The remainder leads the closing segment back to vertex 0.
  return {worldPoint(index), worldPoint((index + 1) % numVerts()), bulges_.empty() ? 0 : bulges_[index], normal_};
}

OdDbPolyline::SegType OdDbPolyline::segType(int index) const {
  if (!has(index)) return kEmpty;
  // The last vertex of an open polyline exists but starts no segment. Testing this first keeps the
  // wrap below for closed polylines.
  if (index >= segmentCount()) return kPoint;
  if (points_[index].isEqualTo(points_[(index + 1) % numVerts()])) return kCoincident;
  return bulges_.empty() || isStraight(bulges_[index]) ? kLine : kArc;
}

OdResult OdDbPolyline::getLineSegAt(int index, OdGeLineSeg3d& line) const {
  if (index < 0 || index >= segmentCount()) return eInvalidIndex;
  // For an arc segment the result is its chord, since the bulge is not looked at.
  const PathSegment chord = segment(index);
  line.set(chord.start, chord.end);
  return eOk;
}

OdResult OdDbPolyline::getArcSegAt(int index, OdGeCircArc3d& arc) const {
  if (index < 0 || index >= segmentCount()) return eInvalidIndex;
  const PathSegment bent = segment(index);
  if (!bent.isArc()) return eInvalidInput;
  const OdGeCircArc3d found = bent.arc();
  const OdGeVector3d reference = normal_.perpVector();
  // Expresses the arc with angles measured from the ECS X axis instead of the arc's own reference.
  // Measuring from the start point to the reference about the opposite normal equals measuring
  // from the reference to the start point about the arc's normal. An arc from 0 to 90 degrees
  // whose start lies at 180 becomes 180 to 270.
  const double start = (bent.start - found.center()).angleTo(reference, -found.normal());
  arc = OdGeCircArc3d(found.center(), found.normal(), reference, found.radius(), start,
                      start + found.endAng() - found.startAng());
  return eOk;
}

// Copies only the vertices of the part: a polyline may be split into as many parts as it has vertices.
std::unique_ptr<OdDbCurve> OdDbPolyline::part(double from, double to) const {
  // Parameters count vertices, so 1.5 to 3.2 needs vertices 1 to 4: first is 1, end is 5, and the
  // piece runs from 0.5 to 2.2 in the copied shape.
  const int first = int(from), end = int(std::ceil(to)) + 1;
  if (end > numVerts()) return PlanarPolyline::part(from, to);  // the part may pass the start vertex
  return withShape(pieceOf(shape(first, end), from - first, to - first));
}

// Copies vertices first to end - 1; the range must lie within the polyline and `end` must not be
// below `first`. The getters fill in values for empty lists, so each vertex gets explicit widths
// and a bulge.
OdGiPolyline OdDbPolyline::shape(int first, int end) const {
  OdGiPolyline shape;
  shape.vertices.resize(size_t(end - first));
  for (int i = first; i < end; ++i) {
    auto& vertex = shape.vertices[size_t(i - first)];
    vertex.point = points_[i];
    getBulgeAt(i, vertex.bulge);
    getWidthsAt(i, vertex.startWidth, vertex.endWidth);
  }
  shape.closed = closed_;
  shape.lineTypeGeneration = plinegen_;
  shape.normal = normal_;
  shape.elevation = elevation_;
  shape.source = this;
  return shape;
}

OdResult OdDbPolyline::setShape(const OdGiPolyline& shape) {
  assertWriteEnabled();
  const auto& vertices = shape.vertices;
  points_.clear();
  bulges_.clear();
  widths_.clear();
  // A guess that the first start width holds for all vertices. If they all have 2, only
  // constantWidth_ = 2 is stored; a single different start or end makes widths_ hold every vertex
  // and resets constantWidth_ to 0.
  constantWidth_ = vertices.empty() ? 0 : vertices.front().startWidth;
  points_.reserve(vertices.size());
  for (const auto& vertex : vertices) points_.push_back(vertex.point);
  if (std::any_of(vertices.begin(), vertices.end(), [](const auto& vertex) { return vertex.bulge != 0; })) {
    bulges_.reserve(vertices.size());
    for (const auto& vertex : vertices) bulges_.push_back(vertex.bulge);
  }
  if (std::any_of(vertices.begin(), vertices.end(), [&](const auto& vertex) {
        return vertex.startWidth != constantWidth_ || vertex.endWidth != constantWidth_;
      })) {
    widths_.reserve(vertices.size());
    for (const auto& vertex : vertices) widths_.push_back({vertex.startWidth, vertex.endWidth});
    constantWidth_ = 0;
  }
  closed_ = shape.closed;
  plinegen_ = shape.lineTypeGeneration;
  normal_ = shape.normal;
  elevation_ = shape.elevation;
  return eOk;
}

std::unique_ptr<PlanarPolyline> OdDbPolyline::withShape(const OdGiPolyline& shape) const {
  auto polyline = std::make_unique<OdDbPolyline>();
  polyline->setShape(shape);
  // A shape carries no thickness, so it is copied separately. Properties such as the layer are
  // left to the caller, as getOffsetCurvesInPlane() does with setPropertiesFrom().
  polyline->thickness_ = thickness_;
  return polyline;
}

OdResult OdDbPolyline::convertFrom(const OdDb2dPolyline& source) {
  // Spline-fitted types come after k2dCurveFitPoly and are refused before this polyline changes.
  if (source.polyType() > OdDb::k2dCurveFitPoly) return eNotApplicable;
  if (OdResult result = setShape(source.shape())) return result;
  thickness_ = source.thickness();
  return setPropertiesFrom(&source);
}

std::unique_ptr<OdDb2dPolyline> OdDbPolyline::convertTo() const {
  auto polyline = std::make_unique<OdDb2dPolyline>();
  polyline->setShape(shape());
  polyline->setThickness(thickness_);
  // A common width also becomes the default width of the new polyline; individual widths exist
  // only in its vertices.
  if (widths_.empty()) {
    polyline->setDefaultStartWidth(constantWidth_);
    polyline->setDefaultEndWidth(constantWidth_);
  }
  polyline->setPropertiesFrom(this);
  return polyline;
}

OdResult convertToLightweight(OdDbObjectId polyline2d) {
  auto old = open<OdDb2dPolyline>(polyline2d, OdDb::kForWrite);
  if (!old) return old.status();
  auto polyline = std::make_unique<OdDbPolyline>();
  if (OdResult result = polyline->convertFrom(*old)) return result;
  // Vertices of a 2D polyline are objects of their own. They are listed before the hand-over and
  // erased one by one only after it has succeeded.
  const OdArray<OdDb2dVertex*> vertices = old->vertices();
  const OdResult result = old->handOverTo(std::move(polyline));
  // eObjectToBeDeleted is the success result of handOverTo() here; any other result is passed on
  // before a vertex is erased.
  if (result != eObjectToBeDeleted) return result;
  for (OdDb2dVertex* vertex : vertices) {
    if (auto left = open<OdDb2dVertex>(vertex->objectId(), OdDb::kForWrite)) left->erase();
  }
  return eOk;
}

OdResult convertTo2dPolyline(OdDbObjectId lightweight) {
  auto old = open<OdDbPolyline>(lightweight, OdDb::kForWrite);
  if (!old) return old.status();
  const OdResult result = old->handOverTo(old->convertTo());
  return result == eObjectToBeDeleted ? eOk : result;
}

OdResult OdDbPolyline::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbCurve::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbPolyline");
  filer.wrInt32(90, numVerts());
  // Bit 1 means closed and bit 128 continuous linetype generation, so both together give 129.
  filer.wrInt16(70, int16_t(closed_ | plinegen_ << 7));
  // Group 43 is written only for a common width; otherwise each vertex has its own 40 and 41.
  if (widths_.empty()) filer.wrDouble(43, constantWidth_);
  filer.wrDouble(38, elevation_, 0);
  filer.wrDouble(39, thickness_, 0);
  for (int i = 0; i < numVerts(); ++i) {
    filer.wrPoint2d(10, points_[i]);
    if (!widths_.empty()) {
      filer.wrDouble(40, widths_[i].start);
      filer.wrDouble(41, widths_[i].end);
    }
    filer.wrDouble(42, bulges_.empty() ? 0 : bulges_[i], 0);
  }
  filer.wrVector3d(210, normal_, OdGeVector3d::kZAxis);
  return eOk;
}

OdResult OdDbPolyline::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbCurve::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbPolyline")) return eBadDxfSequence;
  OdGiPolyline read;
  double constantWidth = 0;
  bool ownWidths = false;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 10:
        // Each group 10 starts a vertex, and the 40, 41 and 42 that follow belong to it. The count
        // in group 90 is not used.
        read.vertices.push_back({filer.rdPoint2d()});
        continue;
      case 70:
        read.closed = filer.rdInt16() & 1;
        read.lineTypeGeneration = filer.rdInt16() & 128;
        continue;
      case 43:
        constantWidth = filer.rdDouble();
        continue;
      case 38:
        read.elevation = filer.rdDouble();
        continue;
      case 39:
        // Goes straight into the member, because setShape() does not touch the thickness.
        thickness_ = filer.rdDouble();
        continue;
      case 210:
        unitNormal(filer.rdVector3d(), read.normal);
        continue;
    }
    // Widths or bulges before the first vertex have nothing to belong to and are skipped.
    if (read.vertices.empty()) continue;
    switch (group) {
      case 40:
        read.vertices.back().startWidth = filer.rdDouble();
        ownWidths = true;
        break;
      case 41:
        read.vertices.back().endWidth = filer.rdDouble();
        ownWidths = true;
        break;
      case 42:
        read.vertices.back().bulge = filer.rdDouble();
        break;
    }
  }
  // Applied after the loop, so group 43 may come before or after the vertices. A single 40 or 41
  // anywhere, even with value 0, makes the constant width ignored for all of them.
  if (!ownWidths) {
    for (auto& vertex : read.vertices) vertex.startWidth = vertex.endWidth = constantWidth;
  }
  return setShape(read);
}
