#include "entities/unbounded_line.h"

#include "database/filer.h"
#include "entities/facts.h"
#include "entities/plane_image.h"
#include "entities/straight.h"

UnboundedLine::UnboundedLine(const OdGePoint3d& basePoint, const OdGeVector3d& direction) : base_(basePoint) {
  unitNormal(direction, direction_);
}

OdResult UnboundedLine::setBasePoint(const OdGePoint3d& point) { return change(base_, point); }

OdResult UnboundedLine::setUnitDir(const OdGeVector3d& direction) {
  assertWriteEnabled();
  return unitNormal(direction, direction_) ? eOk : eInvalidInput;
}

OdGeVector3d UnboundedLine::derivativeAt(double, int order) const {
  return order == 1 ? direction_ : OdGeVector3d::kIdentity;
}

double UnboundedLine::nearestParam(const OdGePoint3d& point, bool extend) const {
  const double t = (point - base_).dotProduct(direction_);
  return extend ? t : std::max(t, range().start);
}

double UnboundedLine::nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const {
  const double t = lineParamNearestAlong(base_, direction_, point, direction);
  return extend ? t : std::max(t, range().start);
}

OdResult UnboundedLine::getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const {
  OdGeVector3d side = direction_.crossProduct(normal);
  if (!unitNormal(side, side)) return eInvalidInput;
  auto copy = cloneOf(*this);
  copy->base_ += side * dist;
  curves.append(std::move(copy));
  return eOk;
}

OdResult UnboundedLine::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane = planeThrough(base_, direction_, OdGeVector3d::kZAxis);
  planarity = OdDb::kLinear;
  return eOk;
}

OdResult UnboundedLine::getGeomExtents(OdGeExtents3d&) const { return eInvalidInput; }

OdResult UnboundedLine::getGripPoints(OdGePoint3dArray& points) const {
  points.append({base_, base_ + direction_});
  return eOk;
}

// The second grip rotates the line about its base point.
OdResult UnboundedLine::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  if (indices.contains(0)) return setBasePoint(base_ + offset);
  return indices.contains(1) ? setUnitDir(direction_ + offset) : eOk;
}

OdResult UnboundedLine::subTransformBy(const OdGeMatrix3d& matrix) {
  OdGeVector3d direction;
  if (!unitNormal(matrix * direction_, direction)) return eInvalidInput;  // projected along its own direction
  base_.transformBy(matrix);
  direction_ = direction;
  return eOk;
}

void UnboundedLine::describe(Facts& facts) const {
  facts.append({L"base point", pointText(base_)});
  facts.append({L"unit direction", vectorText(direction_)});
}

OdResult UnboundedLine::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbCurve::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(subclassMarker());
  filer.wrPoint3d(10, base_);
  filer.wrVector3d(11, direction_);
  return eOk;
}

OdResult UnboundedLine::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbCurve::dxfInFields(filer)) return result;
  // Some programs write rays with the marker of construction lines.
  if (!filer.atSubclassData(subclassMarker()) && !filer.atSubclassData(L"AcDbXline")) return eBadDxfSequence;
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
