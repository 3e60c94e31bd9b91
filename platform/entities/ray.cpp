#include "entities/ray.h"

#include "database/filer.h"
#include "entities/facts.h"
#include "entities/line.h"
#include "entities/plane_image.h"
#include "entities/straight.h"
#include "geometry/linear3d.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbRay, OdDbCurve, L"RAY")

OdDbRay::OdDbRay(const OdGePoint3d& basePoint, const OdGeVector3d& direction) : base_(basePoint) {
  unitNormal(direction, direction_);
}

OdResult OdDbRay::setBasePoint(const OdGePoint3d& point) {
  assertWriteEnabled();
  base_ = point;
  return eOk;
}

OdResult OdDbRay::setUnitDir(const OdGeVector3d& direction) {
  assertWriteEnabled();
  return unitNormal(direction, direction_) ? eOk : eInvalidInput;
}

std::unique_ptr<OdGeCurve3d> OdDbRay::getGeCurve() const { return std::make_unique<OdGeRay3d>(base_, direction_); }

OdDbCurve::Range OdDbRay::range() const { return {0, INFINITY}; }

OdGeVector3d OdDbRay::derivativeAt(double, int order) const {
  return order == 1 ? direction_ : OdGeVector3d::kIdentity;
}

double OdDbRay::nearestParam(const OdGePoint3d& point, bool extend) const {
  const double t = (point - base_).dotProduct(direction_);
  return extend ? t : std::max(t, 0.0);
}

double OdDbRay::nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const {
  const double t = lineParamNearestAlong(base_, direction_, point, direction);
  return extend ? t : std::max(t, 0.0);
}

std::unique_ptr<OdDbCurve> OdDbRay::piece(double from, double to) const {
  if (std::isinf(to)) return std::make_unique<OdDbRay>(pointAt(from), direction_);
  return std::make_unique<OdDbLine>(pointAt(from), pointAt(to));
}

OdResult OdDbRay::setRange(double start, double) {
  base_ = pointAt(start);
  return eOk;
}

void OdDbRay::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const {
  if (extended) {
    curves.append(std::make_unique<OdGeLine3d>(base_, direction_));
  } else {
    curves.append(getGeCurve());
  }
}

OdResult OdDbRay::getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const {
  OdGeVector3d side = direction_.crossProduct(normal);
  if (!unitNormal(side, side)) return eInvalidInput;
  auto copy = cloneOf(*this);
  copy->base_ += side * dist;
  curves.append(std::move(copy));
  return eOk;
}

OdResult OdDbRay::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane = planeThrough(base_, direction_, OdGeVector3d::kZAxis);
  planarity = OdDb::kLinear;
  return eOk;
}

OdResult OdDbRay::getGeomExtents(OdGeExtents3d&) const { return eInvalidInput; }

OdResult OdDbRay::getGripPoints(OdGePoint3dArray& points) const {
  points.append({base_, base_ + direction_});
  return eOk;
}

// The second point turns the line about its base point.
OdResult OdDbRay::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  if (indices.contains(0)) return setBasePoint(base_ + offset);
  return indices.contains(1) ? setUnitDir(direction_ + offset) : eOk;
}

OdResult OdDbRay::subTransformBy(const OdGeMatrix3d& matrix) {
  OdGeVector3d direction;
  if (!unitNormal(matrix * direction_, direction)) return eInvalidInput;  // seen end-on
  base_.transformBy(matrix);
  direction_ = direction;
  return eOk;
}

bool OdDbRay::subWorldDraw(OdGiWorldDraw* draw) const {
  draw->geometry().ray(base_, base_ + direction_);
  return true;
}

void OdDbRay::describe(Facts& facts) const {
  facts.append({L"base point", pointText(base_)});
  facts.append({L"unit direction", vectorText(direction_)});
}

OdResult OdDbRay::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbCurve::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbRay");
  filer.wrPoint3d(10, base_);
  filer.wrVector3d(11, direction_);
  return eOk;
}

OdResult OdDbRay::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbCurve::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbRay") && !filer.atSubclassData(L"AcDbXline")) return eBadDxfSequence;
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
