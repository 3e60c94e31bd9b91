// Points, vectors, tolerances and scale factors: plain value types.
#pragma once
#include <algorithm>
#include <cmath>

#include "core/array.h"

// The signatures below take matrices and planes only by reference, so declaring the classes is
// enough here.
class OdGeMatrix3d;
class OdGePlane;
struct OdGeVector3d;

// Two absolute limits, one for points and one for vectors, in drawing units and not relative to
// the size of the values compared. The vector tests written out below accept a difference equal to
// the limit, so a tolerance of 0 still lets identical values match.
class OdGeTol {
 public:
  constexpr explicit OdGeTol(double point, double vector) : point_(point), vector_(vector) {}
  // Sets both limits to one value. It is explicit, so a bare number doesn't turn into a tolerance:
  // write isEqualTo(v, OdGeTol(1e-6)), not isEqualTo(v, 1e-6).
  constexpr explicit OdGeTol(double both = 1e-10) : point_(both), vector_(both) {}
  double equalPoint() const { return point_; }
  double equalVector() const { return vector_; }
  // Changes the limit for points only; tests that use equalVector(), such as isZeroLength(), keep
  // their old limit.
  void setEqualPoint(double value) { point_ = value; }

 private:
  double point_, vector_;
};

struct OdGeContext {
  static OdGeTol gTol;  // commands change it temporarily, so read it at each call
};

struct OdGeVector2d {
  double x = 0, y = 0;
  OdGeVector2d() = default;
  constexpr OdGeVector2d(double x, double y) : x(x), y(y) {}

  OdGeVector2d operator+(OdGeVector2d v) const { return {x + v.x, y + v.y}; }
  OdGeVector2d operator-(OdGeVector2d v) const { return {x - v.x, y - v.y}; }
  OdGeVector2d operator-() const { return {-x, -y}; }
  OdGeVector2d operator*(double s) const { return {x * s, y * s}; }
  // Doesn't check the divisor: dividing by 0 gives infinities or NaN, so test the length before
  // dividing by it.
  OdGeVector2d operator/(double s) const { return {x / s, y / s}; }
  OdGeVector2d& operator+=(OdGeVector2d v) { return *this = *this + v; }
  OdGeVector2d& operator-=(OdGeVector2d v) { return *this = *this - v; }
  OdGeVector2d& operator*=(double s) { return *this = *this * s; }
  double dotProduct(OdGeVector2d v) const { return x * v.x + y * v.y; }
  // The z component of the 3D cross product. It is positive if v points counter-clockwise from
  // this vector, as (1, 0) and (0, 1) give 1, and 0 if the two are parallel or one is zero.
  double crossProduct(OdGeVector2d v) const { return x * v.y - y * v.x; }
  // hypot doesn't overflow or underflow in between, whereas the squares in lengthSqrd() do for
  // very large or very small components.
  double length() const { return std::hypot(x, y); }
  double lengthSqrd() const { return x * x + y * y; }
  OdGeVector2d perpVector() const { return {-y, x}; }  // rotated by 90° counter-clockwise
  double angle() const;                                // from the X axis, [0, 2π); 0 for a zero vector
  double angleTo(OdGeVector2d v) const;                // unsigned, 0…π
  // Changes the vector itself. The default argument is evaluated at each call, so it follows a
  // temporary change of gTol.
  OdGeVector2d& normalize(const OdGeTol& tol = OdGeContext::gTol);
  // Normalizes a copy, so this vector keeps its length.
  OdGeVector2d normal() const { return OdGeVector2d(*this).normalize(); }
  OdGeVector2d& rotateBy(double angle);
  // Compares the length of the difference, so the tolerance is the radius of a circle around v and
  // not a limit for each coordinate.
  bool isEqualTo(OdGeVector2d v, const OdGeTol& tol = OdGeContext::gTol) const {
    return (*this - v).length() <= tol.equalVector();
  }
  bool isZeroLength(const OdGeTol& tol = OdGeContext::gTol) const { return length() <= tol.equalVector(); }
  bool isParallelTo(OdGeVector2d v, const OdGeTol& tol = OdGeContext::gTol) const;
  // Equality within gTol isn't transitive: with a limit of 1e-10, x values of 0 and 0.8e-10 are
  // equal, and so are 0.8e-10 and 1.6e-10, but 0 and 1.6e-10 aren't. So don't use it for hashing
  // or as the tie test of a sort.
  bool operator==(OdGeVector2d v) const { return isEqualTo(v); }
};

// A position, kept apart from the vector type so that the compiler rejects the sum of two points.
// Subtracting two points gives a vector, and adding a vector to a point gives a point.
struct OdGePoint2d {
  double x = 0, y = 0;
  OdGePoint2d() = default;
  constexpr OdGePoint2d(double x, double y) : x(x), y(y) {}
  static const OdGePoint2d kOrigin;

  OdGePoint2d operator+(OdGeVector2d v) const { return {x + v.x, y + v.y}; }
  OdGePoint2d operator-(OdGeVector2d v) const { return {x - v.x, y - v.y}; }
  OdGeVector2d operator-(OdGePoint2d p) const { return {x - p.x, y - p.y}; }
  OdGePoint2d& operator+=(OdGeVector2d v) { return *this = *this + v; }
  OdGePoint2d& operator-=(OdGeVector2d v) { return *this = *this - v; }
  OdGeVector2d asVector() const { return {x, y}; }
  double distanceTo(OdGePoint2d p) const { return (*this - p).length(); }
  bool isEqualTo(OdGePoint2d p, const OdGeTol& tol = OdGeContext::gTol) const;
  bool operator==(OdGePoint2d p) const { return isEqualTo(p); }
};

struct OdGePoint3d;

struct OdGeVector3d {
  double x = 0, y = 0, z = 0;
  OdGeVector3d() = default;
  constexpr OdGeVector3d(double x, double y, double z) : x(x), y(y), z(z) {}
  // Converts implicitly, so a 2D vector can be passed where a 3D one is expected; it then lies in
  // the XY plane.
  constexpr OdGeVector3d(OdGeVector2d v, double z = 0) : x(v.x), y(v.y), z(z) {}
  static const OdGeVector3d kIdentity;  // the zero vector
  static const OdGeVector3d kXAxis, kYAxis, kZAxis;

  OdGeVector3d operator+(const OdGeVector3d& v) const { return {x + v.x, y + v.y, z + v.z}; }
  OdGeVector3d operator-(const OdGeVector3d& v) const { return {x - v.x, y - v.y, z - v.z}; }
  OdGeVector3d operator-() const { return {-x, -y, -z}; }
  OdGeVector3d operator*(double s) const { return {x * s, y * s, z * s}; }
  OdGeVector3d operator/(double s) const { return {x / s, y / s, z / s}; }
  OdGeVector3d& operator+=(const OdGeVector3d& v) { return *this = *this + v; }
  OdGeVector3d& operator-=(const OdGeVector3d& v) { return *this = *this - v; }
  OdGeVector3d& operator*=(double s) { return *this = *this * s; }
  OdGeVector3d& operator/=(double s) { return *this = *this / s; }
  // Reverses the vector in place, unlike the unary minus, which returns a new one.
  OdGeVector3d& negate() { return *this = -*this; }
  double dotProduct(const OdGeVector3d& v) const { return x * v.x + y * v.y + z * v.z; }
  // Right-handed: X cross Y gives Z, and swapping the operands reverses the result. The length is
  // the product of both lengths and the sine of the angle, so parallel vectors give zero and the
  // result needs normalizing before it serves as a unit normal.
  OdGeVector3d crossProduct(const OdGeVector3d& v) const {
    return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
  }
  // Unlike the 2D version this takes the root of the sum of squares, so components beyond about
  // 1e154 give infinity.
  double length() const { return std::sqrt(lengthSqrd()); }
  double lengthSqrd() const { return x * x + y * y + z * z; }
  OdGePoint3d asPoint() const;
  OdGeVector2d convert2d() const { return {x, y}; }

  // Arbitrary-axis rule: the X axis (unit vector) of the entity coordinate system with this normal. Entities, texts,
  // blocks and hatches depend on it, so don't compute it anywhere else.
  OdGeVector3d perpVector() const;
  double angleTo(const OdGeVector3d& v) const;                           // unsigned, 0…π
  double angleTo(const OdGeVector3d& v, const OdGeVector3d& ref) const;  // counter-clockwise about ref, [0, 2π)
  double angleOnPlane(const OdGePlane& plane) const;
  bool isParallelTo(const OdGeVector3d& v, const OdGeTol& tol = OdGeContext::gTol) const;  // same or opposite direction
  bool isCodirectionalTo(const OdGeVector3d& v, const OdGeTol& tol = OdGeContext::gTol) const;
  bool isPerpendicularTo(const OdGeVector3d& v, const OdGeTol& tol = OdGeContext::gTol) const;
  bool isEqualTo(const OdGeVector3d& v, const OdGeTol& tol = OdGeContext::gTol) const {
    return (*this - v).length() <= tol.equalVector();
  }
  bool isZeroLength(const OdGeTol& tol = OdGeContext::gTol) const { return length() <= tol.equalVector(); }
  OdGeVector3d& normalize(const OdGeTol& tol = OdGeContext::gTol);  // a zero vector stays zero
  OdGeVector3d normal() const { return OdGeVector3d(*this).normalize(); }
  OdGeVector3d& rotateBy(double angle, const OdGeVector3d& axis);
  OdGeVector3d& transformBy(const OdGeMatrix3d& m);
  OdGeVector3d project(const OdGeVector3d& planeNormal, const OdGeVector3d& direction) const;
  bool operator==(const OdGeVector3d& v) const { return isEqualTo(v); }
};

struct OdGePoint3d {
  double x = 0, y = 0, z = 0;
  OdGePoint3d() = default;
  constexpr OdGePoint3d(double x, double y, double z) : x(x), y(y), z(z) {}
  // Converts implicitly like the vector constructor, placing the point at height 0 unless another
  // z is given.
  constexpr OdGePoint3d(OdGePoint2d p, double z = 0) : x(p.x), y(p.y), z(z) {}
  OdGePoint3d(const OdGePlane& plane, OdGePoint2d p);
  static const OdGePoint3d kOrigin;

  OdGePoint3d operator+(const OdGeVector3d& v) const { return {x + v.x, y + v.y, z + v.z}; }
  OdGePoint3d operator-(const OdGeVector3d& v) const { return {x - v.x, y - v.y, z - v.z}; }
  OdGeVector3d operator-(const OdGePoint3d& p) const { return {x - p.x, y - p.y, z - p.z}; }
  OdGePoint3d& operator+=(const OdGeVector3d& v) { return *this = *this + v; }
  OdGePoint3d& operator-=(const OdGeVector3d& v) { return *this = *this - v; }
  OdGeVector3d asVector() const { return {x, y, z}; }
  OdGePoint2d convert2d() const { return {x, y}; }
  double distanceTo(const OdGePoint3d& p) const { return (*this - p).length(); }
  bool isEqualTo(const OdGePoint3d& p, const OdGeTol& tol = OdGeContext::gTol) const;
  bool operator==(const OdGePoint3d& p) const { return isEqualTo(p); }

  // Projects the point onto the plane along a direction; unchanged if the direction is parallel to the plane.
  OdGePoint3d project(const OdGePlane& plane, const OdGeVector3d& direction) const;
  OdGePoint3d orthoProject(const OdGePlane& plane) const;
  OdGePoint3d& rotateBy(double angle, const OdGeVector3d& axis, const OdGePoint3d& basePoint = kOrigin);
  // Scales the distance from the base point: (3, 0, 0) scaled by 2 about (1, 0, 0) becomes (5, 0,
  // 0). A factor of 0 moves the point onto the base, and a negative one takes it to the opposite
  // side.
  OdGePoint3d& scaleBy(double factor, const OdGePoint3d& basePoint = kOrigin) {
    return *this = basePoint + (*this - basePoint) * factor;
  }
  OdGePoint3d& transformBy(const OdGeMatrix3d& m);
};

// Defined down here because the point type is still incomplete inside the vector struct.
inline OdGePoint3d OdGeVector3d::asPoint() const { return {x, y, z}; }
inline OdGeVector3d operator*(double s, const OdGeVector3d& v) { return v * s; }
inline OdGeVector2d operator*(double s, OdGeVector2d v) { return v * s; }
// Doesn't clamp t, so values outside 0 to 1 extrapolate along the line. At t = 1 rounding may
// leave the result slightly off b; use b itself where the coordinates must match exactly.
inline OdGePoint3d lerp(const OdGePoint3d& a, const OdGePoint3d& b, double t) { return a + (b - a) * t; }
inline OdGePoint2d lerp(OdGePoint2d a, OdGePoint2d b, double t) { return a + (b - a) * t; }

struct OdGeScale3d {
  double sx = 1, sy = 1, sz = 1;
  OdGeScale3d() = default;
  constexpr OdGeScale3d(double sx, double sy, double sz) : sx(sx), sy(sy), sz(sz) {}
  constexpr explicit OdGeScale3d(double all) : sx(all), sy(all), sz(all) {}
  bool isProportional(const OdGeTol& tol = OdGeContext::gTol) const;  // whether the absolute values are equal
  // Compares the signed factors, so a mirrored scale (1, 1, -1) differs from (1, 1, 1). The limit
  // is that for vectors, not for points.
  bool operator==(const OdGeScale3d& s) const { return OdGeVector3d(sx - s.sx, sy - s.sy, sz - s.sz).isZeroLength(); }
};

// Axis-aligned bounding box; empty until a point is added.
struct OdGeExtents3d {
  // The corners start inverted, which marks the box as empty and lets the first point replace
  // both. This works for coordinates within ±1e20.
  OdGePoint3d minPoint{1e20, 1e20, 1e20}, maxPoint{-1e20, -1e20, -1e20};
  OdGeExtents3d() = default;
  // Takes the corners as given without sorting them; if one minimum exceeds its maximum, the box
  // counts as empty.
  OdGeExtents3d(const OdGePoint3d& min, const OdGePoint3d& max) : minPoint(min), maxPoint(max) {}
  // Equal limits count as valid, so a single point or a flat drawing has a valid box of zero
  // thickness.
  bool isValid() const { return minPoint.x <= maxPoint.x && minPoint.y <= maxPoint.y && minPoint.z <= maxPoint.z; }
  void addPoint(const OdGePoint3d& p) {
    minPoint = {std::min(minPoint.x, p.x), std::min(minPoint.y, p.y), std::min(minPoint.z, p.z)};
    maxPoint = {std::max(maxPoint.x, p.x), std::max(maxPoint.y, p.y), std::max(maxPoint.z, p.z)};
  }
  void addExt(const OdGeExtents3d& e) {
    // Without this check the inverted corners of an empty box would stretch this one to ±1e20.
    if (e.isValid()) {
      addPoint(e.minPoint);
      addPoint(e.maxPoint);
    }
  }
  void transformBy(const OdGeMatrix3d& m);  // bounding box of the eight transformed corners
  // An empty box gives the origin, as 1e20 and -1e20 cancel out, so check isValid() first if that
  // matters.
  OdGePoint3d center() const { return lerp(minPoint, maxPoint, 0.5); }
};

// The 2D counterpart, with the same inverted start: after adding (2, 5) alone, both corners are
// (2, 5).
struct OdGeExtents2d {
  OdGePoint2d minPoint{1e20, 1e20}, maxPoint{-1e20, -1e20};
  bool isValid() const { return minPoint.x <= maxPoint.x && minPoint.y <= maxPoint.y; }
  void addPoint(OdGePoint2d p) {
    minPoint = {std::min(minPoint.x, p.x), std::min(minPoint.y, p.y)};
    maxPoint = {std::max(maxPoint.x, p.x), std::max(maxPoint.y, p.y)};
  }
  void addExt(const OdGeExtents2d& e) {
    // Skips an empty box for the same reason as in 3D.
    if (e.isValid()) {
      addPoint(e.minPoint);
      addPoint(e.maxPoint);
    }
  }
};

using OdGePoint2dArray = OdArray<OdGePoint2d>;
using OdGePoint3dArray = OdArray<OdGePoint3d>;
using OdGeVector3dArray = OdArray<OdGeVector3d>;
using OdGeDoubleArray = OdArray<double>;

constexpr double OdaPI = 3.14159265358979323846, OdaPI2 = OdaPI / 2, Oda2PI = OdaPI * 2;
double reduceAngle(double angle);  // into [0, 2π); values within 1e-15 of 2π become 0
