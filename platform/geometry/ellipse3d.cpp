/*
 * Handles elliptic arcs in space by working in the plane of their two axes: a point is reduced to
 * its two coordinates along them, and the conic functions find parameters there. Transforming is
 * the involved case, since a matrix can skew the axes or flatten the ellipse to a segment.
 * Elsewhere the axes are kept as perpendicular unit vectors and the end angle after the start.
 */
#include "geometry/ellipse3d.h"

#include "geometry/conic.h"

OdGeEllipArc3d::OdGeEllipArc3d(const OdGePoint3d& center, const OdGeVector3d& majorAxis, const OdGeVector3d& minorAxis,
                               double majorRadius, double minorRadius, double startAng, double endAng)
    : center_(center),
      majorAxis_(majorAxis.normal()),
      minorAxis_(minorAxis.normal()),
      majorRadius_(std::abs(majorRadius)),
      minorRadius_(std::abs(minorRadius)) {
  setAngles(startAng, endAng);
}
OdGeEllipArc3d::OdGeEllipArc3d(const OdGeCircArc3d& arc)
    : center_(arc.center()),
      majorAxis_(arc.refVec()),
      minorAxis_(arc.normal().crossProduct(arc.refVec())),
      majorRadius_(arc.radius()),
      minorRadius_(arc.radius()),
      startAng_(arc.startAng()),
      endAng_(arc.endAng()) {}

OdGeEllipArc3d& OdGeEllipArc3d::setAngles(double startAng, double endAng) {
  startAng_ = startAng;
  endAng_ = conic::endAfter(startAng, endAng);
  return *this;
}
bool OdGeEllipArc3d::isCircular(const OdGeTol& tol) const {
  return std::abs(majorRadius_ - minorRadius_) <= tol.equalPoint();
}

bool OdGeEllipArc3d::isInside(const OdGePoint3d& p, const OdGeTol& tol) const {
  OdGeVector3d out = p - center_;
  // Only the coordinates along the axes count; the height above the plane is ignored.
  double x = out.dotProduct(majorAxis_), y = out.dotProduct(minorAxis_);
  if (std::hypot(x / majorRadius_, y / minorRadius_) >= 1) return false;
  double t = conic::closestParam(majorRadius_, minorRadius_, x, y);
  // Points within the tolerance of the curve count as on it, not inside. The distance is taken to
  // the nearest point of the curve, because the ratio tested above isn't a length.
  return std::hypot(x - majorRadius_ * std::cos(t), y - minorRadius_ * std::sin(t)) > tol.equalPoint();
}

OdGePoint3d OdGeEllipArc3d::evaluate(double t, int order, OdGeVector3d* derivs) const {
  double c = std::cos(t), s = std::sin(t);
  OdGeVector3d out = majorAxis_ * (majorRadius_ * c) + minorAxis_ * (minorRadius_ * s);
  if (derivs && order > 0) derivs[0] = minorAxis_ * (minorRadius_ * c) - majorAxis_ * (majorRadius_ * s);
  if (derivs && order > 1) derivs[1] = -out;
  return center_ + out;
}
double OdGeEllipArc3d::paramOf(const OdGePoint3d& p, const OdGeTol& tol) const {
  OdGeVector3d out = p - center_;
  double t = conic::closestParam(majorRadius_, minorRadius_, out.dotProduct(majorAxis_), out.dotProduct(minorAxis_));
  double smaller = std::min(majorRadius_, minorRadius_);
  // As an angle, the tolerance is largest on the smaller radius; at zero radius the division is
  // avoided.
  return conic::withinTurn(t, startAng_, smaller > 0 ? std::min(tol.equalPoint() / smaller, 1e-3) : 0);
}
double OdGeEllipArc3d::closestParamTo(const OdGePoint3d& p) const {
  OdGeVector3d out = p - center_;
  return conic::closestParamOnArc(majorRadius_, minorRadius_, out.dotProduct(majorAxis_), out.dotProduct(minorAxis_),
                                  startAng_, endAng_);
}
bool OdGeEllipArc3d::isClosed(const OdGeTol& tol) const {
  return (Oda2PI - (endAng_ - startAng_)) * majorRadius_ <= std::max(tol.equalPoint(), 1e-15 * majorRadius_);
}

OdGeEllipArc3d& OdGeEllipArc3d::reverseParam() {
  double extent = endAng_ - startAng_;
  // Turning the minor axis round also flips normal().
  minorAxis_.negate();
  startAng_ = reduceAngle(-endAng_);
  endAng_ = startAng_ + extent;
  return *this;
}

OdGeCurve3dPtr OdGeEllipArc3d::transformed(const OdGeMatrix3d& m) const {
  OdGeVector3d u = m * (majorAxis_ * majorRadius_), v = m * (minorAxis_ * minorRadius_);
  // The images of the axes needn't be perpendicular. principalAxes replaces them with
  // perpendicular ones and returns how far the parameter moved, so a and b must be measured after
  // it, as the order of the declarators ensures.
  double shift = conic::principalAxes(u, v), a = u.length(), b = v.length();
  OdGePoint3d center = m * center_;
  // Everything fell onto one point, so there is no curve to return; callers must expect null.
  if (a == 0) return nullptr;
  if (b <= 1e-12 * a) {  // edge-on: the longest segment between its extrema and ends
    double start = startAng_ - shift, end = endAng_ - shift, lo = std::cos(start), hi = lo;
    // Keeps the direction of travel from the first end to the last. With angles 0 to π the cosine
    // falls from 1 to -1, so the segment runs from +u to -u.
    bool forward = std::cos(end) >= lo;
    auto reach = [&](double t) {
      lo = std::min(lo, std::cos(t));
      hi = std::max(hi, std::cos(t));
    };
    reach(end);
    // Along u the position is just cos t, so its turning points inside the arc can reach beyond
    // both ends.
    conic::turningPoints(1, 0, start, end, reach);
    if (forward) return std::make_unique<OdGeLineSeg3d>(center + u * lo, center + u * hi);
    return std::make_unique<OdGeLineSeg3d>(center + u * hi, center + u * lo);
  }
  // Unmoved axes keep their start angle exactly, so parameters stay valid. The extent is added to
  // the start to preserve a full turn.
  double start = shift == 0 ? startAng_ : reduceAngle(startAng_ - shift);
  return std::make_unique<OdGeEllipArc3d>(center, u / a, v / b, a, b, start, start + (endAng_ - startAng_));
}
OdGeCurve3dPtr OdGeEllipArc3d::trimmed(double t1, double t2) const {
  auto arc = std::make_unique<OdGeEllipArc3d>(*this);
  arc->setAngles(t1, t2);
  return arc;
}

OdGeExtents3d OdGeEllipArc3d::extents() const {
  OdGeExtents3d box;
  OdGeVector3d u = majorAxis_ * majorRadius_, v = minorAxis_ * minorRadius_;
  auto add = [&](double t) { box.addPoint(evalPoint(t)); };
  add(startAng_);
  add(endAng_);
  // Each coordinate is a cosine wave of t with its own turning points, so x, y and z are searched
  // separately.
  conic::turningPoints(u.x, v.x, startAng_, endAng_, add);
  conic::turningPoints(u.y, v.y, startAng_, endAng_, add);
  conic::turningPoints(u.z, v.z, startAng_, endAng_, add);
  return box;
}
bool OdGeEllipArc3d::isPlanar(OdGePlane& plane, const OdGeTol&) const {
  // The two axes define the plane, so no tolerance is needed and the answer is yes even for a very
  // narrow arc.
  plane = this->plane();
  return true;
}
