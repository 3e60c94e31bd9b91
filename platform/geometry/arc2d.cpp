#include "geometry/arc2d.h"

#include "geometry/bulge.h"
#include "geometry/conic.h"
#include "geometry/linear2d.h"

OdGeCircArc2d::OdGeCircArc2d(OdGePoint2d center, double radius, double startAng, double endAng, OdGeVector2d refVec,
                             bool clockwise)
    : center_(center), radius_(std::abs(radius)), refVec_(refVec.normal()), clockwise_(clockwise) {
  setAngles(startAng, endAng);
}

// Measures the angles from the X axis, so that equal arcs have equal angles however they were constructed.
static double startAngle(OdGeVector2d out, bool clockwise) {
  return reduceAngle(clockwise ? -std::atan2(out.y, out.x) : std::atan2(out.y, out.x));
}
OdGeCircArc2d::OdGeCircArc2d(OdGePoint2d p, OdGePoint2d q, double bulge) : clockwise_(bulge < 0) {
  OdGeVector2d chord = q - p;
  center_ = lerp(p, q, 0.5) + chord.perpVector() * ((1 - bulge) * (1 + bulge) / (4 * bulge));
  radius_ = chord.length() * (1 + bulge * bulge) / (4 * std::abs(bulge));
  double start = startAngle(p - center_, clockwise_);
  setAngles(start, start + 4 * std::atan(std::abs(bulge)));
}
bool OdGeCircArc2d::set(OdGePoint2d start, OdGePoint2d onArc, OdGePoint2d end) {
  OdGeVector2d a = onArc - start, b = end - start;
  double turn = a.crossProduct(b);
  if (start == onArc || start == end || onArc == end || a.isParallelTo(b)) return false;
  OdGeVector2d toCenter = (b.perpVector() * a.lengthSqrd() - a.perpVector() * b.lengthSqrd()) / (-2 * turn);
  center_ = start + toCenter;
  radius_ = toCenter.length();
  refVec_ = {1, 0};
  clockwise_ = turn < 0;
  setAngles(startAngle(start - center_, clockwise_), startAngle(end - center_, clockwise_));
  return true;
}

double OdGeCircArc2d::bulge() const {
  double value = std::tan((endAng_ - startAng_) / 4);
  return clockwise_ ? -value : value;
}
OdGeCircArc2d& OdGeCircArc2d::setAngles(double startAng, double endAng) {
  startAng_ = startAng;
  endAng_ = conic::endAfter(startAng, endAng);
  return *this;
}

OdGePoint2d OdGeCircArc2d::evaluate(double t, int order, OdGeVector2d* derivs) const {
  double c = radius_ * std::cos(t), s = radius_ * std::sin(t);
  OdGeVector2d side = clockwise_ ? -refVec_.perpVector() : refVec_.perpVector(), out = refVec_ * c + side * s;
  if (derivs && order > 0) derivs[0] = side * c - refVec_ * s;
  if (derivs && order > 1) derivs[1] = -out;
  return center_ + out;
}
double OdGeCircArc2d::paramOf(OdGePoint2d p) const {
  OdGeVector2d out = p - center_;
  double angle = std::atan2(refVec_.crossProduct(out), refVec_.dotProduct(out));
  double slack = radius_ > 0 ? std::min(OdGeContext::gTol.equalPoint() / radius_, 1e-3) : 0;
  return conic::withinTurn(clockwise_ ? -angle : angle, startAng_, slack);
}
double OdGeCircArc2d::closestParamTo(OdGePoint2d p) const { return conic::clampToArc(paramOf(p), startAng_, endAng_); }
bool OdGeCircArc2d::isClosed(const OdGeTol& tol) const {
  return (Oda2PI - (endAng_ - startAng_)) * radius_ <= std::max(tol.equalPoint(), 1e-15 * radius_);
}
double OdGeCircArc2d::length(double t1, double t2) const { return std::abs(t2 - t1) * radius_; }

OdGeCircArc2d& OdGeCircArc2d::reverseParam() {
  double extent = endAng_ - startAng_;
  clockwise_ = !clockwise_;
  startAng_ = reduceAngle(-endAng_);
  endAng_ = startAng_ + extent;
  return *this;
}
OdGeCurve2dPtr OdGeCircArc2d::trimmed(double t1, double t2) const {
  auto arc = std::make_unique<OdGeCircArc2d>(*this);
  arc->setAngles(t1, t2);
  return arc;
}

OdGeBoundBlock2d OdGeCircArc2d::orthoBoundBlock() const {
  OdGeBoundBlock2d box(startPoint(), endPoint());
  OdGeVector2d side = clockwise_ ? -refVec_.perpVector() : refVec_.perpVector();
  auto add = [&](double t) { box.addPoint(evalPoint(t)); };
  conic::turningPoints(refVec_.x, side.x, startAng_, endAng_, add);
  conic::turningPoints(refVec_.y, side.y, startAng_, endAng_, add);
  return box;
}
bool OdGeCircArc2d::isEqualTo(const OdGeCurve2d& other, const OdGeTol& tol) const {
  if (other.type() != type()) return false;
  auto& arc = static_cast<const OdGeCircArc2d&>(other);
  return center_.isEqualTo(arc.center_, tol) && clockwise_ == arc.clockwise_ &&
         startPoint().isEqualTo(arc.startPoint(), tol) && endPoint().isEqualTo(arc.endPoint(), tol) &&
         std::abs((endAng_ - startAng_) - (arc.endAng_ - arc.startAng_)) < OdaPI;
}
double OdGeCircArc2d::sweptArea(OdGePoint2d from) const {
  double turn = clockwise_ ? startAng_ - endAng_ : endAng_ - startAng_;
  return (radius_ * radius_ * turn + (center_ - from).crossProduct(endPoint() - startPoint())) / 2;
}

OdGeCurve2dPtr pieceOfPolyline(OdGePoint2d from, OdGePoint2d to, double bulge) {
  if (isStraight(bulge) || from == to) return std::make_unique<OdGeLineSeg2d>(from, to);
  return std::make_unique<OdGeCircArc2d>(from, to, bulge);
}
