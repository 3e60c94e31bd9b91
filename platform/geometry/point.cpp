/*
 * Defines the shared constants and the vector, point, scale and box operations that aren't inline.
 * Comparisons of points widen their tolerance with the coordinates, while comparisons of
 * directions divide out the lengths, so that the tolerance acts as an angle. Signed angles pass
 * through reduceAngle() to get one common range. Rotation and projection of points build on
 * vectors from a base point or plane.
 */
#include "geometry/point.h"

#include "geometry/matrix.h"
#include "geometry/plane.h"

// constinit makes these constants ready before any dynamic initialisation, where kYZPlane and
// kZXPlane already need the axes through perpVector().
constinit OdGeTol OdGeContext::gTol{1e-10, 1e-10};
constinit const OdGePoint2d OdGePoint2d::kOrigin{0, 0};
constinit const OdGePoint3d OdGePoint3d::kOrigin{0, 0, 0};
constinit const OdGeVector3d OdGeVector3d::kIdentity{0, 0, 0};
constinit const OdGeVector3d OdGeVector3d::kXAxis{1, 0, 0};
constinit const OdGeVector3d OdGeVector3d::kYAxis{0, 1, 0};
constinit const OdGeVector3d OdGeVector3d::kZAxis{0, 0, 1};

// Widens the tolerance to the rounding error of large coordinates.
static double pointTolerance(double tolerance, double largest) {
  // At coordinates of 1e6, this allows about 1.8e-9 instead of 1e-10.
  return std::max(tolerance, 8 * std::numeric_limits<double>::epsilon() * largest);
}

// Result from 0 up to but not including 2π: −π/2 becomes 3π/2.
double reduceAngle(double angle) {
  angle = std::fmod(angle, Oda2PI);
  if (angle < 0) angle += Oda2PI;
  // A tiny negative angle plus 2π rounds to 2π itself, so values that close to a full turn become
  // 0.
  return Oda2PI - angle <= 1e-15 ? 0 : angle;
}

double OdGeVector2d::angle() const { return x == 0 && y == 0 ? 0 : reduceAngle(std::atan2(y, x)); }
// Unsigned, from 0 to π. atan2 needs no unit vectors and stays precise near 0 and π, where acos
// would lose digits.
double OdGeVector2d::angleTo(OdGeVector2d v) const { return std::atan2(std::abs(crossProduct(v)), dotProduct(v)); }
OdGeVector2d& OdGeVector2d::normalize(const OdGeTol& tol) {
  double l = length();
  // A vector this short stays as it is, so the result isn't sure to have length 1.
  return l <= tol.equalVector() ? *this : *this = *this / l;
}
OdGeVector2d& OdGeVector2d::rotateBy(double a) {
  double c = std::cos(a), s = std::sin(a);
  return *this = {x * c - y * s, x * s + y * c};
}
bool OdGeVector2d::isParallelTo(OdGeVector2d v, const OdGeTol& tol) const {
  double lengths = length() * v.length();
  // |cross product| / lengths is the sine of the angle, so opposite vectors count as parallel too.
  // A zero vector is parallel to none.
  return lengths > 0 && std::abs(crossProduct(v)) <= tol.equalVector() * lengths;
}
bool OdGePoint2d::isEqualTo(OdGePoint2d p, const OdGeTol& tol) const {
  double largest = std::max({std::abs(x), std::abs(y), std::abs(p.x), std::abs(p.y)});
  return distanceTo(p) <= pointTolerance(tol.equalPoint(), largest);
}

// Switches the helper axis near ±z, so that the cross product has at least length 1/64 before it
// is normalised. For the normal z, y × z gives x; for the normal x, z × x gives y.
OdGeVector3d OdGeVector3d::perpVector() const {
  OdGeVector3d n = normal();
  OdGeVector3d side = std::abs(n.x) < 1.0 / 64 && std::abs(n.y) < 1.0 / 64 ? kYAxis : kZAxis;
  return side.crossProduct(n).normalize();
}
double OdGeVector3d::angleTo(const OdGeVector3d& v) const {
  return std::atan2(crossProduct(v).length(), dotProduct(v));
}
// Counter-clockwise as seen from the tip of ref: from x to y it is π/2 with ref z, but 3π/2 with
// ref −z.
double OdGeVector3d::angleTo(const OdGeVector3d& v, const OdGeVector3d& ref) const {
  double angle = angleTo(v);
  return reduceAngle(crossProduct(v).dotProduct(ref) < 0 ? Oda2PI - angle : angle);
}
double OdGeVector3d::angleOnPlane(const OdGePlane& plane) const {
  OdGePoint3d origin;
  OdGeVector3d u, v;
  plane.get(origin, u, v);
  // The part along the normal has no effect. A vector with no part in the plane gives 0.
  return OdGeVector2d(dotProduct(u), dotProduct(v)).angle();
}
bool OdGeVector3d::isParallelTo(const OdGeVector3d& v, const OdGeTol& tol) const {
  double lengths = length() * v.length();
  return lengths > 0 && crossProduct(v).length() <= tol.equalVector() * lengths;
}
bool OdGeVector3d::isCodirectionalTo(const OdGeVector3d& v, const OdGeTol& tol) const {
  return dotProduct(v) > 0 && isParallelTo(v, tol);
}
bool OdGeVector3d::isPerpendicularTo(const OdGeVector3d& v, const OdGeTol& tol) const {
  double lengths = length() * v.length();
  // Here the quotient is the cosine of the angle. A zero vector is perpendicular to none.
  return lengths > 0 && std::abs(dotProduct(v)) <= tol.equalVector() * lengths;
}
OdGeVector3d& OdGeVector3d::normalize(const OdGeTol& tol) {
  double l = length();
  return l <= tol.equalVector() ? *this : *this = *this / l;
}
OdGeVector3d& OdGeVector3d::rotateBy(double angle, const OdGeVector3d& axis) {
  // The axis may be a product of short vectors, so a zero test with a tolerance would fail.
  double length = axis.length();
  OdGeVector3d k = length > 0 ? axis / length : axis;
  double c = std::cos(angle), s = std::sin(angle);
  // Rodrigues' formula, counter-clockwise about the axis. The part along k is kept: its factor c
  // is filled up by 1 − c.
  return *this = *this * c + k.crossProduct(*this) * s + k * (k.dotProduct(*this) * (1 - c));
}
OdGeVector3d& OdGeVector3d::transformBy(const OdGeMatrix3d& m) { return *this = m * *this; }
// Moves along `direction` into the plane through the origin; the lengths of both arguments cancel
// out. (1, 2, 3) with normal z and direction (1, 0, 1) gives (−2, 2, 0). A direction within the
// plane leaves the vector unchanged.
OdGeVector3d OdGeVector3d::project(const OdGeVector3d& planeNormal, const OdGeVector3d& direction) const {
  double along = planeNormal.dotProduct(direction);
  return along == 0 ? *this : *this - direction * (planeNormal.dotProduct(*this) / along);
}

OdGePoint3d::OdGePoint3d(const OdGePlane& plane, OdGePoint2d p) { *this = plane.evalPoint(p); }
bool OdGePoint3d::isEqualTo(const OdGePoint3d& p, const OdGeTol& tol) const {
  double largest = std::max({std::abs(x), std::abs(y), std::abs(z), std::abs(p.x), std::abs(p.y), std::abs(p.z)});
  return distanceTo(p) <= pointTolerance(tol.equalPoint(), largest);
}
OdGePoint3d OdGePoint3d::project(const OdGePlane& plane, const OdGeVector3d& direction) const {
  double along = plane.normal().dotProduct(direction);
  // The limit is relative to the direction's length, so short directions work. A direction
  // parallel to the plane, or of length zero, returns the point unchanged.
  if (std::abs(along) <= 1e-14 * direction.length()) return *this;
  return *this - direction * (plane.signedDistanceTo(*this) / along);
}
OdGePoint3d OdGePoint3d::orthoProject(const OdGePlane& plane) const { return plane.closestPointTo(*this); }
OdGePoint3d& OdGePoint3d::rotateBy(double angle, const OdGeVector3d& axis, const OdGePoint3d& basePoint) {
  return *this = basePoint + (*this - basePoint).rotateBy(angle, axis);
}
OdGePoint3d& OdGePoint3d::transformBy(const OdGeMatrix3d& m) { return *this = m * *this; }

// Ignores signs, so a mirroring scale such as (2, −2, 2) counts as proportional.
bool OdGeScale3d::isProportional(const OdGeTol& tol) const {
  return std::abs(std::abs(sx) - std::abs(sy)) <= tol.equalVector() &&
         std::abs(std::abs(sx) - std::abs(sz)) <= tol.equalVector();
}

void OdGeExtents3d::transformBy(const OdGeMatrix3d& m) {
  // An empty box has no corners to transform and stays empty.
  if (!isValid()) return;
  OdGeExtents3d box;
  for (int i = 0; i < 8; ++i) {
    // The bits of i choose between minimum and maximum: 5 takes maximum x, minimum y and maximum
    // z. All eight are needed because a rotation can make any corner the outermost. The new box
    // may be larger than its contents need: a unit square turned by 45° gets sides of √2.
    box.addPoint(m * OdGePoint3d(i & 1 ? maxPoint.x : minPoint.x, i & 2 ? maxPoint.y : minPoint.y,
                                 i & 4 ? maxPoint.z : minPoint.z));
  }
  *this = box;
}
