/*
 * Implements an elliptical arc or full ellipse held as a centre, a unit normal, a major axis
 * vector, a radius ratio and a parameter range. True angles exist just at the interface: they
 * become parameters on the way in and are computed back on the way out. Changes of the range end
 * in setParams(), which brings start and end into one form that isClosed(), the grips and the
 * drawing depend on. Quadrant grips and transformations work out new values and go back through
 * set() or setParametric(), which check them before a member is written.
 */
#include "entities/ellipse.h"

#include "database/filer.h"
#include "entities/facts.h"
#include "entities/plane_image.h"
#include "geometry/ellipse3d.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbEllipse, OdDbCurve, L"ELLIPSE")

namespace {
// Converts a true angle to the ellipse parameter. Both are equal at multiples of 90° and in the same quadrant in
// between.
double paramOfAngle(double angle, double ratio) {
  // Multiples of 90° are returned bit for bit, so that 0 or a full turn picks up no rounding from
  // the trigonometric functions.
  const double quarter = std::round(angle / OdaPI2) * OdaPI2;
  if (quarter == angle) return angle;
  const double param = std::atan2(std::sin(angle), ratio * std::cos(angle));
  // atan2 loses whole turns, so they are added back. With ratio 0.5, 45° becomes 63.43°, and 405°
  // gives the same 63.43° first, then (405 - 63.43) / 360 rounds to 1 and the result is 423.43°.
  return param + std::round((angle - param) / Oda2PI) * Oda2PI;
}
// The inverse conversion is the same formula with the reciprocal ratio. A ratio that is not
// positive returns the parameter as it is, which avoids the division by zero.
double angleOfParam(double param, double ratio) { return ratio > 0 ? paramOfAngle(param, 1 / ratio) : param; }
}  // namespace

OdDbEllipse::OdDbEllipse(const OdGePoint3d& center, const OdGeVector3d& normal, const OdGeVector3d& majorAxis,
                         double radiusRatio, double startAngle, double endAngle) {
  set(center, normal, majorAxis, radiusRatio, startAngle, endAngle);
}

OdResult OdDbEllipse::set(const OdGePoint3d& center, const OdGeVector3d& normal, const OdGeVector3d& majorAxis,
                          double radiusRatio, double startAngle, double endAngle) {
  // The angles are converted with the ratio as passed in, before any exchange of axes, because
  // they are measured from the major axis the caller gave.
  return setParametric(center, normal, majorAxis, radiusRatio, paramOfAngle(startAngle, radiusRatio),
                       paramOfAngle(endAngle, radiusRatio));
}

OdResult OdDbEllipse::setParametric(const OdGePoint3d& center, const OdGeVector3d& normal,
                                    const OdGeVector3d& majorAxis, double radiusRatio, double startParam,
                                    double endParam) {
  OdGeVector3d unit;
  // The negated comparisons also reject NaN. Nothing has been written yet, so a refused call
  // leaves the ellipse as it was.
  if (!unitNormal(normal, unit) || !(radiusRatio > 0) || !(majorAxis.length() > 0)) return eInvalidInput;
  assertWriteEnabled();
  center_ = center;
  normal_ = unit;
  // Removes the component along the normal, so that the major axis lies in the plane of the
  // ellipse.
  majorAxis_ = majorAxis - unit * majorAxis.dotProduct(unit);
  radiusRatio_ = radiusRatio;
  // minorAxis() reads normal_, majorAxis_ and radiusRatio_, so all three must hold the old values
  // until it has been called. With major axis (1,0,0) and ratio 2, the major axis becomes (0,2,0)
  // and the ratio 0.5. The new axis is 90° further on, hence the parameters drop by 90° and still
  // denote the same points.
  if (radiusRatio > 1 + 1e-10) {  // the former minor axis is longer: exchange the axes
    majorAxis_ = minorAxis();
    radiusRatio_ = 1 / radiusRatio;
    startParam -= OdaPI2;
    endParam -= OdaPI2;
  }
  setParams(startParam, endParam);
  return eOk;
}

// Normalises the parameters so that the end is within one turn after the start. Equal parameters mean a full ellipse.
void OdDbEllipse::setParams(double start, double end) {
  constexpr double rounding = 2e-5;  // files may contain 6.28318 or 6.2832 for a full turn
  double sweep = end - start;
  // An end before the start is taken as lying in the next turn: 270° to 90° has a sweep of -180°,
  // which is reduced to 180° and stored as 270° to 450°.
  if (!(sweep > 0 && sweep <= Oda2PI + rounding)) sweep = reduceAngle(sweep);
  // A sweep of nearly zero or nearly a full turn becomes exactly 2π, so 0 to 6.28318 is stored as
  // closed.
  if (sweep <= 1e-12 || sweep >= Oda2PI - rounding) sweep = Oda2PI;
  startParam_ = reduceAngle(start);
  // Keeps the given end if nothing had to be adjusted, since start + (end - start) may differ from
  // it in the last bits.
  endParam_ = startParam_ == start && sweep == end - start ? end : startParam_ + sweep;
}

OdResult OdDbEllipse::setCenter(const OdGePoint3d& center) { return change(center_, center); }

OdResult OdDbEllipse::setRadiusRatio(double ratio) {
  // Unlike set(), a ratio above 1 is refused here instead of exchanging the axes. The parameters
  // stay, so the true angles of an arc may change with the ratio.
  if (!(ratio > 0 && ratio <= 1)) return eInvalidInput;
  return change(radiusRatio_, ratio);
}

double OdDbEllipse::startAngle() const { return angleOfParam(startParam_, radiusRatio_); }
double OdDbEllipse::endAngle() const { return angleOfParam(endParam_, radiusRatio_); }
OdResult OdDbEllipse::setStartAngle(double angle) { return setStartParam(paramOfAngle(angle, radiusRatio_)); }
OdResult OdDbEllipse::setEndAngle(double angle) { return setEndParam(paramOfAngle(angle, radiusRatio_)); }

OdResult OdDbEllipse::setStartParam(double param) {
  assertWriteEnabled();
  // The kept end may move by a whole turn. For a range of 0° to 90°, a new start of 180° gives
  // 180° to 450°. A start equal to the end gives a full ellipse.
  setParams(param, endParam_);
  return eOk;
}

OdResult OdDbEllipse::setEndParam(double param) {
  assertWriteEnabled();
  setParams(startParam_, param);
  return eOk;
}

OdResult OdDbEllipse::setNormal(const OdGeVector3d& normal) {
  OdGeVector3d unit;
  if (!unitNormal(normal, unit)) return eInvalidInput;
  assertWriteEnabled();
  // Length and angle must be taken before normal_ changes, because the angle is measured in the
  // plane of the old normal and then applied in the plane of the new one.
  const double length = majorAxis_.length(), angle = ecsAngle(majorAxis_, normal_);
  normal_ = unit;
  majorAxis_ = ecsDirection(angle, normal_) * length;
  return eOk;
}

// The tolerance absorbs the rounding of startParam_ + 2π, whose difference from startParam_ can
// fall just short of a full turn.
bool OdDbEllipse::isClosed() const { return endParam_ - startParam_ >= Oda2PI - 1e-12; }

std::unique_ptr<OdGeCurve3d> OdDbEllipse::getGeCurve() const {
  return std::make_unique<OdGeEllipArc3d>(center_, majorAxis_, normal_.crossProduct(majorAxis_), majorRadius(),
                                          minorRadius(), startParam_, endParam_);
}

OdGePoint3d OdDbEllipse::pointAt(double param) const {
  return center_ + majorAxis_ * std::cos(param) + minorAxis() * std::sin(param);
}

OdGeVector3d OdDbEllipse::derivativeAt(double param, int order) const {
  // Each differentiation of sine and cosine is a shift by 90°: for order 1 this yields -sin t
  // times the major axis plus cos t times the minor axis.
  const double t = param + order * OdaPI2;
  return majorAxis_ * std::cos(t) + minorAxis() * std::sin(t);
}

double OdDbEllipse::nearestParam(const OdGePoint3d& point, bool extend) const {
  if (!extend) return getGeCurve()->closestParamTo(point);
  const OdGeEllipArc3d whole(center_, majorAxis_, minorAxis(), majorRadius(), minorRadius());
  // Shifts the result into the turn that begins at the start parameter. With a start of 270°, a
  // nearest parameter of 10° is returned as 370°.
  return startParam_ + reduceAngle(whole.closestParamTo(point) - startParam_);
}

// Distances longer than the circumference are split into full turns and a remainder.
double OdDbEllipse::paramAtDistance(double dist) const {
  const OdGeEllipArc3d turn(center_, majorAxis_, minorAxis(), majorRadius(), minorRadius(), startParam_,
                            startParam_ + Oda2PI);
  // With a circumference of 10, a distance of 25 is two turns and a remainder of 5. Rounding down
  // also covers negative distances: -3 becomes minus one turn and a remainder of 7.
  const double around = turn.length(), turns = std::floor(dist / around);
  return turn.paramAtLength(startParam_, dist - turns * around) + turns * Oda2PI;
}

std::unique_ptr<OdDbCurve> OdDbEllipse::piece(double from, double to) const {
  auto arc = std::make_unique<OdDbEllipse>();
  arc->center_ = center_;
  arc->normal_ = normal_;
  arc->majorAxis_ = majorAxis_;
  arc->radiusRatio_ = radiusRatio_;
  // Members are copied directly to avoid a detour through angles. Equal limits would yield a full
  // ellipse, as everywhere in setParams().
  arc->setParams(from, to);
  return arc;
}

OdResult OdDbEllipse::setRange(double start, double end) {
  // Passes both ends together, so that neither is normalised against the old value of the other.
  setParams(start, end);
  return eOk;
}

void OdDbEllipse::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const {
  if (extended) {
    curves.append(std::make_unique<OdGeEllipArc3d>(center_, majorAxis_, minorAxis(), majorRadius(), minorRadius()));
  } else {
    curves.append(getGeCurve());
  }
}

OdResult OdDbEllipse::getGripPoints(OdGePoint3dArray& points) const {
  // moveGripPointsAt() depends on this order: 0 is the centre, an arc has its start at 1 and its
  // end at 2, and the quadrant points follow.
  points.append(center_);
  if (!isClosed()) points.append({pointAt(startParam_), pointAt(endParam_)});
  constexpr double apart = 1e-9;  // grips in one place would be dragged together
  for (int quadrant = 0; quadrant < 4; ++quadrant) {
    const double t = quadrant * OdaPI2, fromStart = reduceAngle(t - startParam_);
    // Quadrant points of an arc count if they lie strictly inside it. For 45° to 200° these are
    // 90° and 180°.
    if (isClosed() || (fromStart > apart && startParam_ + fromStart < endParam_ - apart)) points.append(pointAt(t));
  }
  return eOk;
}

OdResult OdDbEllipse::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  if (indices.contains(0) || indices.size() > 1) return transformBy(OdGeMatrix3d::translation(offset));
  if (indices.isEmpty()) return eOk;
  OdGePoint3dArray points;
  getGripPoints(points);
  const int index = indices.first();
  const OdGePoint3d target = points[index] + offset;
  if (!isClosed() && index <= 2) {  // an end point moves along the ellipse
    // The search covers the whole ellipse, so an end can be dragged beyond the present arc.
    const double t = nearestParam(target, true);
    return index == 1 ? setStartParam(t) : setEndParam(t);
  }
  // A quadrant grip changes the length of its axis.
  const OdGeVector3d arm = points[index] - center_;
  // The part of the movement along the axis counts. A grip pulled to the centre or past it is
  // refused below.
  const double length = (target - center_).dotProduct(arm.normal());
  if (!(length > 0)) return eInvalidInput;
  const bool major = arm.isParallelTo(majorAxis_);
  const OdGeVector3d axis = major ? majorAxis_.normal() * length : majorAxis_;
  // The other radius is kept. If a major radius of 10 is dragged to 2 while the minor radius is 4,
  // the ratio becomes 2 and set() exchanges the axes.
  const double ratio = major ? minorRadius() / length : length / majorRadius();
  // set() expects angles and converts them back with the same new ratio, so the parameters of the
  // arc are preserved.
  return set(center_, normal_, axis, ratio, angleOfParam(startParam_, ratio), angleOfParam(endParam_, ratio));
}

OdResult OdDbEllipse::getStretchPoints(OdGePoint3dArray& points) const {
  if (isClosed())
    points.append(center_);
  else
    points.append({pointAt(startParam_), pointAt(endParam_)});
  return eOk;
}

OdResult OdDbEllipse::moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  if (indices.isEmpty()) return eOk;
  if (isClosed() || indices.size() > 1) return transformBy(OdGeMatrix3d::translation(offset));
  // Rotate and scale about the end that stays.
  const bool movesStart = indices.first() == 0;
  const OdGePoint3d fixed = pointAt(movesStart ? endParam_ : startParam_);
  const OdGeVector3d from = pointAt(movesStart ? startParam_ : endParam_) - fixed;
  // Without its component along the normal, the movement stays in the plane and a rotation about
  // the normal can reproduce it.
  const OdGeVector3d to = from + offset - normal_ * offset.dotProduct(normal_);
  if (from.isZeroLength() || to.isZeroLength()) return eInvalidInput;
  // Moving an end from (2,0,0) relative to the fixed end by (0,2,0) scales by 1.414 and rotates by
  // 45°. The scale is uniform, so the radius ratio survives.
  return transformBy(OdGeMatrix3d::scaling(to.length() / from.length(), fixed) *
                     OdGeMatrix3d::rotation(from.angleTo(to, normal_), normal_, fixed));
}

OdResult OdDbEllipse::subTransformBy(const OdGeMatrix3d& matrix) {
  const auto moved = getGeCurve()->transformed(matrix);
  if (!moved || moved->type() != OdGeType::ellipArc) return eCannotScaleNonUniformly;
  const auto& ellipse = static_cast<const OdGeEllipArc3d&>(*moved);
  const PlaneImage image = imageOfPlane(matrix, normal_);
  if (image.isDegenerate() || !(ellipse.minorRadius() > 0)) return eCannotScaleNonUniformly;
  // Mirrored, the ellipse runs clockwise: exchange start and end.
  const bool turned = ellipse.normal().dotProduct(image.normal) < 0;
  // Seen from the other side, parameter t becomes -t: 30° to 90° turns into -90° to -30°, which
  // setParams() stores as 270° to 330°.
  double start = turned ? -ellipse.endAng() : ellipse.startAng(), end = turned ? -ellipse.startAng() : ellipse.endAng();
  if (isClosed()) {  // a full ellipse always starts at the major axis
    start = 0;
    end = Oda2PI;
  }
  // The curve supplies axis direction and radius separately, while majorAxis_ carries the radius
  // as its length.
  return setParametric(ellipse.center(), image.normal, ellipse.majorAxis() * ellipse.majorRadius(),
                       ellipse.minorRadius() / ellipse.majorRadius(), start, end);
}

bool OdDbEllipse::subWorldDraw(OdGiWorldDraw* draw) const {
  draw->geometry().ellipArc(static_cast<const OdGeEllipArc3d&>(*getGeCurve()), &normal_);
  return true;
}

void OdDbEllipse::describe(Facts& facts) const {
  facts.append({L"center", pointText(center_)});
  facts.append({L"major axis", pointText(majorAxis_.asPoint())});
  facts.append({L"minor axis", pointText(minorAxis().asPoint())});
  facts.append({L"radius ratio", kvdbRToS(radiusRatio_, kDecimal)});
  // A full ellipse reports its area and returns here, since start and end angles say nothing about
  // it.
  if (isClosed()) {
    facts.append({L"area", kvdbRToS(OdaPI * majorRadius() * minorRadius(), kDecimal)});
    return;
  }
  facts.append({L"start angle", kvdbAngToS(startAngle())});
  facts.append({L"end angle", kvdbAngToS(endAngle())});
}

OdResult OdDbEllipse::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbCurve::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbEllipse");
  filer.wrPoint3d(10, center_);
  filer.wrVector3d(11, majorAxis_);
  filer.wrVector3d(210, normal_, OdGeVector3d::kZAxis);
  filer.wrDouble(40, radiusRatio_);
  // Groups 41 and 42 hold parameters in radians, not true angles.
  filer.wrDouble(41, startParam_);
  filer.wrDouble(42, endParam_);
  return eOk;
}

OdResult OdDbEllipse::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbCurve::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbEllipse")) return eBadDxfSequence;
  // Both limits wait in local variables, because the sign of the ratio and the normalisation
  // concern them as a pair and groups may come in any order.
  double start = 0, end = Oda2PI;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 10:
        center_ = filer.rdPoint3d();
        break;
      case 11:
        majorAxis_ = filer.rdVector3d();
        break;
      case 40:
        radiusRatio_ = filer.rdDouble();
        break;
      case 41:
        start = filer.rdDouble();
        break;
      case 42:
        end = filer.rdDouble();
        break;
      case 210:
        unitNormal(filer.rdVector3d(), normal_);
        break;
    }
  }
  if (radiusRatio_ < 0) {  // some programs write a negative ratio for mirrored ellipses
    radiusRatio_ = -radiusRatio_;
    // Reversing the minor axis equals negating the parameter, so 30° to 90° becomes -90° to -30°.
    // The exchange stores the negated start in end and hands back the old end.
    start = -std::exchange(end, -start);
  }
  if (!(radiusRatio_ > 0) || !(majorAxis_.length() > 0)) return eInvalidInput;
  setParams(start, end);
  return eOk;
}
