#include "entities/line.h"

#include "database/filer.h"
#include "entities/facts.h"
#include "entities/plane_image.h"
#include "entities/straight.h"
#include "geometry/linear3d.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbLine, OdDbCurve, L"LINE")

OdResult OdDbLine::setStartPoint(const OdGePoint3d& point) { return change(start_, point); }

OdResult OdDbLine::setEndPoint(const OdGePoint3d& point) { return change(end_, point); }

std::unique_ptr<OdGeCurve3d> OdDbLine::getGeCurve() const { return std::make_unique<OdGeLineSeg3d>(start_, end_); }

OdGePoint3d OdDbLine::pointAt(double param) const {
  const double length = start_.distanceTo(end_);
  if (param == length) return end_;  // start + vector may differ from the end in the last digit
  return start_ + unitDir() * param;
}

OdGeVector3d OdDbLine::derivativeAt(double, int order) const {
  return order == 1 ? unitDir() : OdGeVector3d::kIdentity;
}

double OdDbLine::nearestParam(const OdGePoint3d& point, bool extend) const {
  const double t = (point - start_).dotProduct(unitDir());
  return extend ? t : std::clamp(t, 0.0, range().end);
}

double OdDbLine::nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const {
  const double t = lineParamNearestAlong(start_, unitDir(), point, direction);
  return extend ? t : std::clamp(t, 0.0, range().end);
}

std::unique_ptr<OdDbCurve> OdDbLine::piece(double from, double to) const {
  auto line = std::make_unique<OdDbLine>(pointAt(from), pointAt(to));
  line->normal_ = normal_;
  line->thickness_ = thickness_;
  return line;
}

OdResult OdDbLine::setRange(double start, double end) {
  const OdGePoint3d from = pointAt(start), to = pointAt(end);
  start_ = from;
  end_ = to;
  return eOk;
}

void OdDbLine::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const {
  if (extended) {
    curves.append(std::make_unique<OdGeLine3d>(start_, end_));
  } else {
    curves.append(getGeCurve());
  }
}

OdResult OdDbLine::getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const {
  OdGeVector3d side = unitDir().crossProduct(normal);
  if (!unitNormal(side, side)) return eInvalidInput;
  auto line = cloneOf(*this);
  line->start_ += side * dist;
  line->end_ += side * dist;
  curves.append(std::move(line));
  return eOk;
}

OdResult OdDbLine::reverseCurve() {
  assertWriteEnabled();
  std::swap(start_, end_);
  return eOk;
}

OdResult OdDbLine::getArea(double& area) const {
  area = 0;
  return eOk;
}

OdResult OdDbLine::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane = planeThrough(start_, end_ - start_, normal_);
  planarity = OdDb::kLinear;
  return eOk;
}

OdResult OdDbLine::getGripPoints(OdGePoint3dArray& points) const {
  points.append({start_, end_, lerp(start_, end_, 0.5)});
  return eOk;
}

OdResult OdDbLine::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  return moveStretchPointsAt(indices.contains(2) ? OdArray<int>{0, 1} : indices, offset);
}

OdResult OdDbLine::getStretchPoints(OdGePoint3dArray& points) const {
  points.append({start_, end_});
  return eOk;
}

OdResult OdDbLine::moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  assertWriteEnabled();
  if (indices.contains(0)) start_ += offset;
  if (indices.contains(1)) end_ += offset;
  return eOk;
}

OdResult OdDbLine::subTransformBy(const OdGeMatrix3d& matrix) {
  if (!transformExtrusion(matrix, normal_, thickness_)) return eInvalidInput;
  start_.transformBy(matrix);
  end_.transformBy(matrix);
  return eOk;
}

bool OdDbLine::subWorldDraw(OdGiWorldDraw* draw) const {
  draw->geometry().polyline(std::array{start_, end_}, &normal_);
  return true;
}

void OdDbLine::describe(Facts& facts) const {
  facts.append({L"from point", pointText(start_)});
  facts.append({L"to point", pointText(end_)});
  facts.append({L"length", kvdbRToS(start_.distanceTo(end_))});
  const OdGeVector3d delta = end_ - start_;
  facts.append({L"delta", pointText(delta.asPoint())});
  const double flat = delta.convert2d().length();
  // Rounding error of large coordinates, such as those of a national grid, in a rotated UCS.
  const double noise = 1e-7 * delta.length();
  if (flat > noise) facts.append({L"angle in XY plane", kvdbAngToS(std::atan2(delta.y, delta.x))});
  if (std::abs(delta.z) > noise) facts.append({L"angle from XY plane", kvdbRawAngToS(std::atan2(delta.z, flat))});
}

OdResult OdDbLine::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbCurve::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbLine");
  filer.wrDouble(39, thickness_, 0);
  filer.wrPoint3d(10, start_);
  filer.wrPoint3d(11, end_);
  filer.wrVector3d(210, normal_, OdGeVector3d::kZAxis);
  return eOk;
}

OdResult OdDbLine::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbCurve::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbLine")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 10:
        start_ = filer.rdPoint3d();
        break;
      case 11:
        end_ = filer.rdPoint3d();
        break;
      case 39:
        thickness_ = filer.rdDouble();
        break;
      case 210:
        unitNormal(filer.rdVector3d(), normal_);
        break;
    }
  }
  return eOk;
}
