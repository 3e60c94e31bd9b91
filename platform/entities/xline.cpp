#include "entities/xline.h"

#include "database/filer.h"
#include "entities/facts.h"
#include "entities/line.h"
#include "entities/plane_image.h"
#include "entities/ray.h"
#include "entities/straight.h"
#include "geometry/linear3d.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbXline, OdDbCurve, L"XLINE")

OdDbXline::OdDbXline(const OdGePoint3d& basePoint, const OdGeVector3d& direction) : base_(basePoint) {
  unitNormal(direction, direction_);
}

OdResult OdDbXline::setBasePoint(const OdGePoint3d& point) {
  assertWriteEnabled();
  base_ = point;
  return eOk;
}

OdResult OdDbXline::setUnitDir(const OdGeVector3d& direction) {
  assertWriteEnabled();
  return unitNormal(direction, direction_) ? eOk : eInvalidInput;
}

std::unique_ptr<OdGeCurve3d> OdDbXline::getGeCurve() const { return std::make_unique<OdGeLine3d>(base_, direction_); }

OdDbCurve::Range OdDbXline::range() const { return {-INFINITY, INFINITY}; }

OdGeVector3d OdDbXline::derivativeAt(double, int order) const {
  return order == 1 ? direction_ : OdGeVector3d::kIdentity;
}

double OdDbXline::nearestParam(const OdGePoint3d& point, bool) const { return (point - base_).dotProduct(direction_); }

double OdDbXline::nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool) const {
  return lineParamNearestAlong(base_, direction_, point, direction);
}

// A ray leads away from the cut.
std::unique_ptr<OdDbCurve> OdDbXline::piece(double from, double to) const {
  if (std::isinf(from) && std::isinf(to)) return std::make_unique<OdDbXline>(base_, direction_);
  if (std::isinf(from)) return std::make_unique<OdDbRay>(pointAt(to), -direction_);
  if (std::isinf(to)) return std::make_unique<OdDbRay>(pointAt(from), direction_);
  return std::make_unique<OdDbLine>(pointAt(from), pointAt(to));
}

OdResult OdDbXline::getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const {
  OdGeVector3d side = direction_.crossProduct(normal);
  if (!unitNormal(side, side)) return eInvalidInput;
  auto copy = cloneOf(*this);
  copy->base_ += side * dist;
  curves.append(std::move(copy));
  return eOk;
}

OdResult OdDbXline::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane = planeThrough(base_, direction_, OdGeVector3d::kZAxis);
  planarity = OdDb::kLinear;
  return eOk;
}

OdResult OdDbXline::getGeomExtents(OdGeExtents3d&) const { return eInvalidInput; }

OdResult OdDbXline::getGripPoints(OdGePoint3dArray& points) const {
  points.append({base_, base_ + direction_});
  return eOk;
}

// The second point turns the line about its base point.
OdResult OdDbXline::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  if (indices.contains(0)) return setBasePoint(base_ + offset);
  return indices.contains(1) ? setUnitDir(direction_ + offset) : eOk;
}

OdResult OdDbXline::subTransformBy(const OdGeMatrix3d& matrix) {
  OdGeVector3d direction;
  if (!unitNormal(matrix * direction_, direction)) return eInvalidInput;  // seen end-on
  base_.transformBy(matrix);
  direction_ = direction;
  return eOk;
}

bool OdDbXline::subWorldDraw(OdGiWorldDraw* draw) const {
  draw->geometry().xline(base_, base_ + direction_);
  return true;
}

void OdDbXline::describe(Facts& facts) const {
  facts.append({L"base point", pointText(base_)});
  facts.append({L"unit direction", vectorText(direction_)});
}

OdResult OdDbXline::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbCurve::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbXline");
  filer.wrPoint3d(10, base_);
  filer.wrVector3d(11, direction_);
  return eOk;
}

OdResult OdDbXline::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbCurve::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbXline")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 10:
        base_ = filer.rdPoint3d();
        break;
      case 11:
        unitNormal(filer.rdVector3d(), direction_);
        break;
    }
  }
  return eOk;
}
