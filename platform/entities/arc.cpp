#include "entities/arc.h"

#include "database/filer.h"
#include "entities/facts.h"
#include "entities/plane_image.h"
#include "entities/round_groups.h"
#include "geometry/arc3d.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbArc, OdDbCurve, L"ARC")

OdDbArc::OdDbArc(const OdGePoint3d& center, const OdGeVector3d& normal, double radius, double startAngle,
                 double endAngle)
    : center_(center), radius_(radius) {
  unitNormal(normal, normal_);
  setAngles(startAngle, endAngle);
}

// Normalises the angles so that the end is within one turn after the start. Equal angles mean a full circle.
void OdDbArc::setAngles(double start, double end) {
  double sweep = end - start;
  if (!(sweep > 0 && sweep <= Oda2PI + 2e-5)) sweep = reduceAngle(sweep);
  if (sweep < 1e-12 || sweep > Oda2PI) sweep = Oda2PI;  // tolerates full circles that a file has rounded
  startAngle_ = reduceAngle(start);
  endAngle_ = startAngle_ == start && sweep == end - start ? end : startAngle_ + sweep;
}

OdResult OdDbArc::setCenter(const OdGePoint3d& center) { return change(center_, center); }

OdResult OdDbArc::setRadius(double radius) {
  if (!(radius >= 0)) return eInvalidInput;
  return change(radius_, radius);
}

OdResult OdDbArc::setStartAngle(double angle) {
  assertWriteEnabled();
  setAngles(angle, endAngle_);
  return eOk;
}

OdResult OdDbArc::setEndAngle(double angle) {
  assertWriteEnabled();
  setAngles(startAngle_, angle);
  return eOk;
}

std::unique_ptr<OdGeCurve3d> OdDbArc::getGeCurve() const {
  return std::make_unique<OdGeCircArc3d>(center_, normal_, normal_.perpVector(), radius_, startAngle_, endAngle_);
}

OdGePoint3d OdDbArc::pointAt(double param) const { return center_ + ecsDirection(param, normal_) * radius_; }

OdGeVector3d OdDbArc::derivativeAt(double param, int order) const {
  return ecsDirection(param + order * OdaPI2, normal_) * radius_;
}

double OdDbArc::nearestParam(const OdGePoint3d& point, bool extend) const {
  double angle = startAngle_ + reduceAngle(ecsAngle(point - center_, normal_) - startAngle_);
  if (extend || angle <= endAngle_) return angle;
  return point.distanceTo(pointAt(startAngle_)) <= point.distanceTo(pointAt(endAngle_)) ? startAngle_ : endAngle_;
}

std::unique_ptr<OdDbCurve> OdDbArc::piece(double from, double to) const {
  auto arc = std::make_unique<OdDbArc>(center_, normal_, radius_, from, to);
  arc->thickness_ = thickness_;
  return arc;
}

OdResult OdDbArc::setRange(double start, double end) {
  setAngles(start, end);
  return eOk;
}

void OdDbArc::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const {
  if (extended) {
    curves.append(std::make_unique<OdGeCircArc3d>(center_, normal_, radius_));
  } else {
    curves.append(getGeCurve());
  }
}

OdResult OdDbArc::getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const {
  if (!normal.isParallelTo(normal_)) return eInvalidInput;
  const double radius = radius_ + (normal.dotProduct(normal_) > 0 ? dist : -dist);
  if (radius <= OdGeContext::gTol.equalPoint()) return eInvalidInput;
  auto arc = cloneOf(*this);
  arc->radius_ = radius;
  curves.append(std::move(arc));
  return eOk;
}

OdResult OdDbArc::getGripPoints(OdGePoint3dArray& points) const {
  points.append({center_, pointAt(startAngle_), pointAt(endAngle_), pointAt((startAngle_ + endAngle_) / 2)});
  return eOk;
}

// Moves the start, end or middle point while the other two stay where they are.
OdResult OdDbArc::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  if (indices.contains(0) || indices.size() > 1) return transformBy(OdGeMatrix3d::translation(offset));
  if (indices.isEmpty()) return eOk;
  OdGePoint3dArray points;
  getGripPoints(points);
  const OdGeVector3d inPlane = offset - normal_ * offset.dotProduct(normal_);
  points[indices.first()] += inPlane;
  OdGeCircArc3d arc;
  if (!arc.set(points[1], points[3], points[2])) return eInvalidInput;
  assertWriteEnabled();
  center_ = OdGePlane(center_, normal_).closestPointTo(arc.center());
  radius_ = arc.radius();
  const double first = ecsAngle(points[1] - center_, normal_), last = ecsAngle(points[2] - center_, normal_);
  if (arc.normal().dotProduct(normal_) > 0) {
    setAngles(first, last);
  } else {
    setAngles(last, first);
  }
  return eOk;
}

OdResult OdDbArc::getStretchPoints(OdGePoint3dArray& points) const {
  points.append({pointAt(startAngle_), pointAt(endAngle_)});
  return eOk;
}

OdResult OdDbArc::moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  if (indices.contains(0) && indices.contains(1)) return transformBy(OdGeMatrix3d::translation(offset));
  if (indices.isEmpty()) return eOk;
  const OdGeVector3d inPlane = offset - normal_ * offset.dotProduct(normal_);
  OdGePoint3d start = pointAt(startAngle_), end = pointAt(endAngle_);
  (indices.contains(0) ? start : end) += inPlane;
  if (start.isEqualTo(end)) return eInvalidInput;
  assertWriteEnabled();
  const OdGeCircArc3d arc = OdGeCircArc3d::fromBulge(start, end, std::tan((endAngle_ - startAngle_) / 4), normal_);
  center_ = OdGePlane(center_, normal_).closestPointTo(arc.center());
  radius_ = arc.radius();
  const double sweep = endAngle_ - startAngle_, first = ecsAngle(start - center_, normal_);
  setAngles(first, first + sweep);
  return eOk;
}

OdResult OdDbArc::subTransformBy(const OdGeMatrix3d& matrix) {
  const PlaneImage image = imageOfPlane(matrix, normal_);
  if (image.isDegenerate() || !image.keepsCircles) return eCannotScaleNonUniformly;
  const double sweep = endAngle_ - startAngle_;
  const OdGeVector3d start = matrix * ecsDirection(image.reversed ? endAngle_ : startAngle_, normal_);
  center_.transformBy(matrix);
  normal_ = image.normal;
  radius_ *= image.scale;
  thickness_ *= image.heightScale;
  const double angle = ecsAngle(start, normal_);
  setAngles(angle, angle + sweep);
  return eOk;
}

bool OdDbArc::subWorldDraw(OdGiWorldDraw* draw) const {
  if (radius_ > 0) {
    draw->geometry().circularArc(center_, radius_, normal_, ecsDirection(startAngle_, normal_),
                                 endAngle_ - startAngle_);
  }
  return true;
}

void OdDbArc::describe(Facts& facts) const {
  facts.append({L"center point", pointText(center_)});
  facts.append({L"radius", kvdbRToS(radius_)});
  facts.append({L"start angle", kvdbAngToS(startAngle_)});
  facts.append({L"end angle", kvdbAngToS(endAngle_)});
  facts.append({L"length", kvdbRToS(distanceAt(endAngle_))});
}

OdResult OdDbArc::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbCurve::dxfOutFields(filer)) return result;
  writeRound(filer, center_, radius_, thickness_, normal_);
  filer.wrSubclassMarker(L"AcDbArc");
  filer.wrAngle(50, startAngle_);
  filer.wrAngle(51, reduceAngle(endAngle_));
  return eOk;
}

OdResult OdDbArc::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbCurve::dxfInFields(filer)) return result;
  if (!readRound(filer, center_, radius_, thickness_, normal_)) return eBadDxfSequence;
  if (!filer.atSubclassData(L"AcDbArc")) return eBadDxfSequence;
  double start = 0, end = Oda2PI;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 50:
        start = filer.rdAngle();
        break;
      case 51:
        end = filer.rdAngle();
        break;
    }
  }
  setAngles(start, end);
  return eOk;
}
