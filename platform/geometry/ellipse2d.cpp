/*
 * Evaluates, measures and edits an elliptic arc held as a centre, two unit axes, two radii and a
 * range of angles. Points are projected onto the axes, which reduces the searches for parameters
 * to an ellipse in standard position, solved by the conic functions. The direction of travel lies
 * in the side on which the minor axis stands, while the end angle is kept after the start.
 */
#include "geometry/ellipse2d.h"

#include "geometry/conic.h"

OdGeEllipArc2d::OdGeEllipArc2d(OdGePoint2d center, OdGeVector2d majorAxis, OdGeVector2d minorAxis, double majorRadius,
                               double minorRadius, double startAng, double endAng)
    : center_(center),
      majorAxis_(majorAxis.normal()),
      minorAxis_(minorAxis.normal()),
      majorRadius_(std::abs(majorRadius)),
      minorRadius_(std::abs(minorRadius)) {
  setAngles(startAng, endAng);
}
OdGeEllipArc2d& OdGeEllipArc2d::setAngles(double startAng, double endAng) {
  startAng_ = startAng;
  endAng_ = conic::endAfter(startAng, endAng);
  return *this;
}

OdGePoint2d OdGeEllipArc2d::evaluate(double t, int order, OdGeVector2d* derivs) const {
  double c = std::cos(t), s = std::sin(t);
  OdGeVector2d out = majorAxis_ * (majorRadius_ * c) + minorAxis_ * (minorRadius_ * s);
  if (derivs && order > 0) derivs[0] = minorAxis_ * (minorRadius_ * c) - majorAxis_ * (majorRadius_ * s);
  // Differentiating cos and sin twice only changes their sign, so the second derivative points
  // back to the centre.
  if (derivs && order > 1) derivs[1] = -out;
  return center_ + out;
}
double OdGeEllipArc2d::paramOf(OdGePoint2d p) const {
  OdGeVector2d out = p - center_;
  double t = conic::closestParam(majorRadius_, minorRadius_, out.dotProduct(majorAxis_), out.dotProduct(minorAxis_));
  double smaller = std::min(majorRadius_, minorRadius_);
  // The tolerance as an angle, measured on the smaller radius: 1e-6 on radius 2 gives 5e-7. The
  // cap keeps it a small angle on tiny ellipses.
  double slack = smaller > 0 ? std::min(OdGeContext::gTol.equalPoint() / smaller, 1e-3) : 0;
  return conic::withinTurn(t, startAng_, slack);
}
double OdGeEllipArc2d::closestParamTo(OdGePoint2d p) const {
  OdGeVector2d out = p - center_;
  return conic::closestParamOnArc(majorRadius_, minorRadius_, out.dotProduct(majorAxis_), out.dotProduct(minorAxis_),
                                  startAng_, endAng_);
}
bool OdGeEllipArc2d::isClosed(const OdGeTol& tol) const {
  // The missing angle becomes a length. The relative term allows for rounding on huge arcs: at
  // radius 1e10 it is 1e-5.
  return (Oda2PI - (endAng_ - startAng_)) * majorRadius_ <= std::max(tol.equalPoint(), 1e-15 * majorRadius_);
}

OdGeEllipArc2d& OdGeEllipArc2d::reverseParam() {
  // Negating both the minor axis and the angles gives the same points in reverse order, as sin(-t)
  // = -sin t. The extent is saved first and added back, because reducing both angles separately
  // would collapse a full turn.
  double extent = endAng_ - startAng_;
  minorAxis_ = -minorAxis_;
  startAng_ = reduceAngle(-endAng_);
  endAng_ = startAng_ + extent;
  return *this;
}
OdGeCurve2dPtr OdGeEllipArc2d::trimmed(double t1, double t2) const {
  auto arc = std::make_unique<OdGeEllipArc2d>(*this);
  arc->setAngles(t1, t2);
  return arc;
}

OdGeBoundBlock2d OdGeEllipArc2d::orthoBoundBlock() const {
  OdGeBoundBlock2d box(evalPoint(startAng_), evalPoint(endAng_));
  OdGeVector2d u = majorAxis_ * majorRadius_, v = minorAxis_ * minorRadius_;
  auto add = [&](double t) { box.addPoint(evalPoint(t)); };
  // Extremes of x, then of y, that lie inside the arc; the ends alone would miss the bulge between
  // them.
  conic::turningPoints(u.x, v.x, startAng_, endAng_, add);
  conic::turningPoints(u.y, v.y, startAng_, endAng_, add);
  return box;
}
bool OdGeEllipArc2d::isEqualTo(const OdGeCurve2d& other, const OdGeTol& tol) const {
  if (other.type() != type()) return false;
  auto& arc = static_cast<const OdGeEllipArc2d&>(other);
  double middle = (startAng_ + endAng_) / 2, otherMiddle = (arc.startAng_ + arc.endAng_) / 2;
  // Compares points, not axes, as the same arc can be described from different axes. The smaller
  // radius is needed for a full turn from 0: its three points all lie on the major axis and don't
  // show the width.
  return center_.isEqualTo(arc.center_, tol) && isClockWise() == arc.isClockWise() &&
         evalPoint(startAng_).isEqualTo(arc.evalPoint(arc.startAng_), tol) &&
         evalPoint(middle).isEqualTo(arc.evalPoint(otherMiddle), tol) &&
         evalPoint(endAng_).isEqualTo(arc.evalPoint(arc.endAng_), tol) &&
         std::abs(std::min(majorRadius_, minorRadius_) - std::min(arc.majorRadius_, arc.minorRadius_)) <=
             tol.equalPoint();
}
double OdGeEllipArc2d::sweptArea(OdGePoint2d from) const {
  // Signed area swept by the line from `from` to the curve, positive if counterclockwise. For a
  // full circle of radius 2 the second term vanishes and 4 · 2π / 2 = 4π remains.
  double turn = majorAxis_.crossProduct(minorAxis_) * majorRadius_ * minorRadius_ * (endAng_ - startAng_);
  return (turn + (center_ - from).crossProduct(evalPoint(endAng_) - evalPoint(startAng_))) / 2;
}
