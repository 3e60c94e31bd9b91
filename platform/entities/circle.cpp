#include "entities/circle.h"

#include "database/filer.h"
#include "entities/arc.h"
#include "entities/facts.h"
#include "entities/plane_image.h"
#include "entities/round_groups.h"
#include "geometry/arc3d.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbCircle, OdDbCurve, L"CIRCLE")

OdDbCircle::OdDbCircle(const OdGePoint3d& center, const OdGeVector3d& normal, double radius)
    : center_(center), radius_(radius) {
  unitNormal(normal, normal_);
}

OdResult OdDbCircle::setCenter(const OdGePoint3d& center) { return change(center_, center); }

OdResult OdDbCircle::setRadius(double radius) {
  if (!(radius >= 0)) return eInvalidInput;
  return change(radius_, radius);
}

std::unique_ptr<OdGeCurve3d> OdDbCircle::getGeCurve() const {
  return std::make_unique<OdGeCircArc3d>(center_, normal_, radius_);
}

OdGePoint3d OdDbCircle::pointAt(double param) const { return center_ + ecsDirection(param, normal_) * radius_; }

OdGeVector3d OdDbCircle::derivativeAt(double param, int order) const {
  return ecsDirection(param + order * OdaPI2, normal_) * radius_;
}

double OdDbCircle::nearestParam(const OdGePoint3d& point, bool) const { return ecsAngle(point - center_, normal_); }

std::unique_ptr<OdDbCurve> OdDbCircle::piece(double from, double to) const {
  auto arc = std::make_unique<OdDbArc>(center_, normal_, radius_, from, to);
  arc->setThickness(thickness_);
  return arc;
}

OdResult OdDbCircle::getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const {
  if (!normal.isParallelTo(normal_)) return eInvalidInput;
  const double radius = radius_ + (normal.dotProduct(normal_) > 0 ? dist : -dist);
  if (radius <= OdGeContext::gTol.equalPoint()) return eInvalidInput;
  auto circle = cloneOf(*this);
  circle->radius_ = radius;
  curves.append(std::move(circle));
  return eOk;
}

OdResult OdDbCircle::getGripPoints(OdGePoint3dArray& points) const {
  points.append(center_);
  for (int quadrant = 0; quadrant < 4; ++quadrant) points.append(pointAt(quadrant * OdaPI2));
  return eOk;
}

OdResult OdDbCircle::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  if (indices.contains(0) || indices.size() > 1) return transformBy(OdGeMatrix3d::translation(offset));
  if (indices.isEmpty()) return eOk;
  const OdGeVector3d arm = pointAt((indices.first() - 1) * OdaPI2) + offset - center_;
  return setRadius((arm - normal_ * arm.dotProduct(normal_)).length());
}

OdResult OdDbCircle::subTransformBy(const OdGeMatrix3d& matrix) {
  const PlaneImage image = imageOfPlane(matrix, normal_);
  if (image.isDegenerate() || !image.keepsCircles) return eCannotScaleNonUniformly;
  center_.transformBy(matrix);
  normal_ = image.normal;
  radius_ *= image.scale;
  thickness_ *= image.heightScale;
  return eOk;
}

bool OdDbCircle::subWorldDraw(OdGiWorldDraw* draw) const {
  if (radius_ > 0) draw->geometry().circle(center_, radius_, normal_);
  return true;
}

void OdDbCircle::describe(Facts& facts) const {
  facts.append({L"center point", pointText(center_)});
  facts.append({L"radius", kvdbRToS(radius_)});
  facts.append({L"circumference", kvdbRToS(Oda2PI * radius_)});
  facts.append({L"area", kvdbRToS(OdaPI * radius_ * radius_, kDecimal)});
}

OdResult OdDbCircle::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbCurve::dxfOutFields(filer)) return result;
  writeRound(filer, center_, radius_, thickness_, normal_);
  return eOk;
}

OdResult OdDbCircle::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbCurve::dxfInFields(filer)) return result;
  if (!readRound(filer, center_, radius_, thickness_, normal_)) return eBadDxfSequence;
  return eOk;
}
