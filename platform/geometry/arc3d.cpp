/*
 * Represents a circular arc in space by its centre, unit normal, reference vector and an angle
 * range counted from that vector. The constructors, fromBulge() and the three-point set() reduce
 * their input to these fields, and evaluate() turns an angle back into a point. setAngles() puts a
 * range in order; reverseParam() writes it directly, keeping the extent. Intersections are passed
 * on to OdGeCurveCurveInt3d, extents and distorting transforms to OdGeEllipArc3d.
 */
#include "geometry/arc3d.h"

#include "geometry/conic.h"
#include "geometry/ellipse3d.h"
#include "geometry/intersect3d.h"

OdGeCircArc3d::OdGeCircArc3d(const OdGePoint3d& center, const OdGeVector3d& normal, double radius)
    : center_(center), normal_(normal.normal()), refVec_(normal.perpVector()), radius_(std::abs(radius)) {}

OdGeCircArc3d::OdGeCircArc3d(const OdGePoint3d& center, const OdGeVector3d& normal, const OdGeVector3d& refVec,
                             double radius, double startAng, double endAng)
    : center_(center), normal_(normal.normal()), radius_(std::abs(radius)) {
  // Removes the part along the normal, so that a tilted reference vector still gives angle zero a
  // direction in the arc's plane.
  refVec_ = refVec.project(normal_, normal_).normal();
  setAngles(startAng, endAng);
}

OdGeCircArc3d OdGeCircArc3d::fromBulge(const OdGePoint3d& start, const OdGePoint3d& end, double bulge,
                                       const OdGeVector3d& normal) {
  OdGeVector3d chord = end - start, up = normal.normal(), x = up.perpVector();
  OdGeCircArc3d arc;
  // A chord of 4 with bulge 0.5 puts the centre 4 * 0.75 / 2 = 1.5 from the chord's midpoint, with
  // radius 4 * 1.25 / 2 = 2.5. At bulge 1 the offset is zero: half a circle.
  arc.center_ = lerp(start, end, 0.5) + up.crossProduct(chord) * ((1 - bulge) * (1 + bulge) / (4 * bulge));
  arc.radius_ = chord.length() * (1 + bulge * bulge) / (4 * std::abs(bulge));
  arc.normal_ = bulge < 0 ? -up : up;
  arc.refVec_ = x;
  // Measured about the arc's own normal, so centre and normal have to be set first.
  double startAng = x.angleTo(start - arc.center_, arc.normal_);
  return arc.setAngles(startAng, startAng + 4 * std::atan(std::abs(bulge)));
}

bool OdGeCircArc3d::set(const OdGePoint3d& p1, const OdGePoint3d& p2, const OdGePoint3d& p3) {
  OdGeVector3d a = p2 - p1, b = p3 - p1, up = a.crossProduct(b);
  if (p1 == p2 || p1 == p3 || p2 == p3 || a.isParallelTo(b)) return false;
  // Far from the origin, points on one line seem slightly off it because coordinates have fewer decimals there.
  if (p1.isEqualTo(p1 + up / std::max({a.length(), b.length(), p2.distanceTo(p3)}))) return false;
  OdGeVector3d toCenter =
      (up.crossProduct(a) * b.lengthSqrd() + b.crossProduct(up) * a.lengthSqrd()) / (2 * up.lengthSqrd());
  radius_ = toCenter.length();
  center_ = p1 + toCenter;
  normal_ = up / up.length();
  // Puts p1 at angle zero. As the normal follows a x b, the way about it from p1 to p3 passes p2.
  refVec_ = -toCenter / radius_;
  setAngles(0, refVec_.angleTo(p3 - center_, normal_));
  return true;
}

OdGeCircArc3d& OdGeCircArc3d::setAngles(double startAng, double endAng) {
  startAng_ = startAng;
  endAng_ = conic::endAfter(startAng, endAng);
  return *this;
}

bool OdGeCircArc3d::isInside(const OdGePoint3d& p, const OdGeTol& tol) const {
  return (p - center_).project(normal_, normal_).length() < radius_ - tol.equalPoint();
}
bool OdGeCircArc3d::tangent(const OdGePoint3d& p, OdGeLine3d& line, const OdGeTol& tol) const {
  if (!isOn(p, tol)) return false;
  line.set(p, firstDeriv(paramOf(p, tol)).normal());
  return true;
}

static bool firstTwo(const OdGeCurveCurveInt3d& found, int& count, OdGePoint3d& p1, OdGePoint3d& p2) {
  count = std::min(found.numIntPoints(), 2);
  if (count > 0) p1 = found.intPoint(0);
  if (count > 1) p2 = found.intPoint(1);
  return count > 0;
}
bool OdGeCircArc3d::intersectWith(const OdGeLinearEnt3d& line, int& count, OdGePoint3d& p1, OdGePoint3d& p2,
                                  const OdGeTol& tol) const {
  return firstTwo(OdGeCurveCurveInt3d(*this, line, OdGeVector3d::kIdentity, tol), count, p1, p2);
}
bool OdGeCircArc3d::intersectWith(const OdGeCircArc3d& arc, int& count, OdGePoint3d& p1, OdGePoint3d& p2,
                                  const OdGeTol& tol) const {
  return firstTwo(OdGeCurveCurveInt3d(*this, arc, OdGeVector3d::kIdentity, tol), count, p1, p2);
}
bool OdGeEllipArc3d::intersectWith(const OdGeLinearEnt3d& line, int& count, OdGePoint3d& p1, OdGePoint3d& p2,
                                   const OdGeTol& tol) const {
  return firstTwo(OdGeCurveCurveInt3d(*this, line, OdGeVector3d::kIdentity, tol), count, p1, p2);
}

OdGePoint3d OdGeCircArc3d::evaluate(double t, int order, OdGeVector3d* derivs) const {
  OdGeVector3d x = refVec_ * (radius_ * std::cos(t)), side = normal_.crossProduct(refVec_);
  OdGeVector3d y = side * (radius_ * std::sin(t));
  if (derivs && order > 0) derivs[0] = side * (radius_ * std::cos(t)) - refVec_ * (radius_ * std::sin(t));
  if (derivs && order > 1) derivs[1] = -x - y;
  return center_ + (x + y);
}
double OdGeCircArc3d::paramOf(const OdGePoint3d& p, const OdGeTol& tol) const {
  OdGeVector3d out = p - center_;
  double angle = std::atan2(out.dotProduct(normal_.crossProduct(refVec_)), out.dotProduct(refVec_));
  // The tolerance is a length; divided by the radius it becomes an angle, capped at 1e-3 for radii
  // under 1000 tolerances. A zero radius passes 0 instead of dividing.
  return conic::withinTurn(angle, startAng_, radius_ > 0 ? std::min(tol.equalPoint() / radius_, 1e-3) : 0);
}
double OdGeCircArc3d::closestParamTo(const OdGePoint3d& p) const {
  return conic::clampToArc(paramOf(p, OdGeTol(0.0)), startAng_, endAng_);
}
bool OdGeCircArc3d::isClosed(const OdGeTol& tol) const {
  // Compares the length of the missing piece, not its angle. The term with the radius allows for
  // rounding in the angles when the tolerance is zero.
  return (Oda2PI - (endAng_ - startAng_)) * radius_ <= std::max(tol.equalPoint(), 1e-15 * radius_);
}
double OdGeCircArc3d::length(double t1, double t2, const OdGeTol&) const { return std::abs(t2 - t1) * radius_; }
double OdGeCircArc3d::paramAtLength(double t, double distance, const OdGeTol&) const {
  return radius_ > 0 ? getInterval().clamp(t + distance / radius_) : t;
}

OdGeCircArc3d& OdGeCircArc3d::reverseParam() {
  double extent = endAng_ - startAng_;
  normal_.negate();
  // About the reversed normal the point at angle t lies at -t, so the old end becomes the start: 0
  // to 90 degrees turns into -90 to 0, give or take whole turns.
  startAng_ = reduceAngle(-endAng_);
  endAng_ = startAng_ + extent;
  return *this;
}

OdGeCurve3dPtr OdGeCircArc3d::transformed(const OdGeMatrix3d& m) const {
  OdGeVector3d u = m * (refVec_ * radius_), v = m * (normal_.crossProduct(refVec_) * radius_);
  double size = std::max(u.length(), v.length());
  // The image is a circle only if both radius vectors stay equally long and perpendicular. The
  // limits are relative to the size, so they suit tiny and huge arcs alike.
  if (std::abs(u.length() - v.length()) > 1e-12 * size || std::abs(u.dotProduct(v)) > 1e-12 * size * size) {
    return OdGeEllipArc3d(*this).transformed(m);
  }
  auto arc = std::make_unique<OdGeCircArc3d>(*this);
  arc->center_ = m * center_;
  arc->radius_ = u.length();
  if (size > 0) {
    arc->refVec_ = u / u.length();
    // The cross product of the images turns the normal over for a mirroring matrix, so the old
    // angles stay valid.
    arc->normal_ = u.crossProduct(v) / (u.length() * v.length());
  }
  return arc;
}
OdGeCurve3dPtr OdGeCircArc3d::trimmed(double t1, double t2) const {
  auto arc = std::make_unique<OdGeCircArc3d>(*this);
  arc->setAngles(t1, t2);
  return arc;
}
OdGeExtents3d OdGeCircArc3d::extents() const { return OdGeEllipArc3d(*this).extents(); }
bool OdGeCircArc3d::isPlanar(OdGePlane& plane, const OdGeTol&) const {
  plane = this->plane();
  return true;
}
bool OdGeCircArc3d::getTrimmedOffset(double distance, const OdGeVector3d& normal, OdArray<OdGeCurve3dPtr>& curves,
                                     OdGeOffsetCorner, const OdGeTol& tol) const {
  if (!normal.isParallelTo(normal_, tol)) return false;
  // With a normal on the arc's side a positive distance shrinks the circle: radius 5 and distance
  // 2 give 3, or 7 for the opposite normal.
  double radius = normal.dotProduct(normal_) > 0 ? radius_ - distance : radius_ + distance;
  if (radius <= tol.equalPoint()) return false;
  auto arc = std::make_unique<OdGeCircArc3d>(*this);
  arc->radius_ = radius;
  curves.append(std::move(arc));
  return true;
}
