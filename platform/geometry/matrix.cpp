/*
 * Builds, combines, inverts and tests 4 by 4 transformations of space. The first three columns
 * hold the images of the axes and the fourth the translation, so a transformation is made by
 * working out where the axes go and passing them to coordSystem(). Those that keep a point in
 * place go through about(), which adds the translation needed for that. Points are affected by the
 * translation, vectors are not.
 */
#include "geometry/matrix.h"

#include "geometry/plane.h"

constinit const OdGeMatrix3d OdGeMatrix3d::kIdentity{};

// The right-hand matrix acts first: (a * b) * p equals a * (b * p).
OdGeMatrix3d OdGeMatrix3d::operator*(const OdGeMatrix3d& m) const {
  OdGeMatrix3d out;
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < 4; ++j) {
      double sum = 0;
      for (int k = 0; k < 4; ++k) sum += entry[i][k] * m.entry[k][j];
      out.entry[i][j] = sum;
    }
  }
  return out;
}
OdGePoint3d OdGeMatrix3d::operator*(const OdGePoint3d& p) const {
  // The last matrix row is not used, so there is no perspective division.
  auto row = [&](int i) { return entry[i][0] * p.x + entry[i][1] * p.y + entry[i][2] * p.z + entry[i][3]; };
  return {row(0), row(1), row(2)};
}
OdGeVector3d OdGeMatrix3d::operator*(const OdGeVector3d& v) const {
  auto row = [&](int i) { return entry[i][0] * v.x + entry[i][1] * v.y + entry[i][2] * v.z; };
  return {row(0), row(1), row(2)};
}

// A linear transformation about a centre, which stays in place.
static OdGeMatrix3d about(const OdGePoint3d& center, const OdGeVector3d& x, const OdGeVector3d& y,
                          const OdGeVector3d& z) {
  OdGeMatrix3d m = OdGeMatrix3d::coordSystem(OdGePoint3d::kOrigin, x, y, z);
  // The product is taken while m has no translation yet. Scaling by 2 about (1,0,0) sends the
  // centre to (2,0,0), so the translation becomes (-1,0,0) and brings it back.
  return m.setTranslation(center - m * center);
}

OdGeMatrix3d OdGeMatrix3d::translation(const OdGeVector3d& v) { return OdGeMatrix3d().setTranslation(v); }
OdGeMatrix3d OdGeMatrix3d::rotation(double angle, const OdGeVector3d& axis, const OdGePoint3d& center) {
  auto turned = [&](OdGeVector3d v) { return v.rotateBy(angle, axis); };
  return about(center, turned(OdGeVector3d::kXAxis), turned(OdGeVector3d::kYAxis), turned(OdGeVector3d::kZAxis));
}
OdGeMatrix3d OdGeMatrix3d::scaling(double factor, const OdGePoint3d& center) {
  return scaling(OdGeScale3d(factor), center);
}
OdGeMatrix3d OdGeMatrix3d::scaling(const OdGeScale3d& f, const OdGePoint3d& center) {
  return about(center, {f.sx, 0, 0}, {0, f.sy, 0}, {0, 0, f.sz});
}
OdGeMatrix3d OdGeMatrix3d::mirroring(const OdGePlane& plane) {
  // Takes away twice the part of v along the normal, which needs a normal of unit length.
  auto mirrored = [&](const OdGeVector3d& v) { return v - plane.normal() * (2 * v.dotProduct(plane.normal())); };
  return about(plane.pointOnPlane(), mirrored(OdGeVector3d::kXAxis), mirrored(OdGeVector3d::kYAxis),
               mirrored(OdGeVector3d::kZAxis));
}
OdGeMatrix3d OdGeMatrix3d::mirroring(const OdGePoint3d& point) { return scaling(-1, point); }
OdGeMatrix3d OdGeMatrix3d::projection(const OdGePlane& plane, const OdGeVector3d& direction) {
  // Flattening the axes into the plane leaves a matrix without an inverse.
  auto flat = [&](const OdGeVector3d& v) { return v.project(plane.normal(), direction); };
  return about(plane.pointOnPlane(), flat(OdGeVector3d::kXAxis), flat(OdGeVector3d::kYAxis),
               flat(OdGeVector3d::kZAxis));
}
OdGeMatrix3d OdGeMatrix3d::coordSystem(const OdGePoint3d& o, const OdGeVector3d& x, const OdGeVector3d& y,
                                       const OdGeVector3d& z) {
  OdGeMatrix3d m;
  const double rows[3][4] = {{x.x, y.x, z.x, o.x}, {x.y, y.y, z.y, o.y}, {x.z, y.z, z.z, o.z}};
  // Fills the upper three rows, stored row by row, and leaves the last row as the default
  // constructor set it.
  std::copy(&rows[0][0], &rows[0][0] + 12, &m.entry[0][0]);
  return m;
}
OdGeMatrix3d OdGeMatrix3d::alignCoordSys(const OdGePoint3d& fromOrigin, const OdGeVector3d& fromX,
                                         const OdGeVector3d& fromY, const OdGeVector3d& fromZ,
                                         const OdGePoint3d& toOrigin, const OdGeVector3d& toX, const OdGeVector3d& toY,
                                         const OdGeVector3d& toZ) {
  // The inverse turns a point into coordinates of the source frame, and the target frame places
  // those coordinates in space. The source axes must therefore be linearly independent.
  return coordSystem(toOrigin, toX, toY, toZ) * coordSystem(fromOrigin, fromX, fromY, fromZ).inverse();
}
OdGeMatrix3d OdGeMatrix3d::planeToWorld(const OdGeVector3d& normal) {
  // The order z cross x makes the axes right-handed.
  OdGeVector3d z = normal.normal(), x = z.perpVector();
  return coordSystem(OdGePoint3d::kOrigin, x, z.crossProduct(x), z);
}
OdGeMatrix3d OdGeMatrix3d::worldToPlane(const OdGeVector3d& normal) {
  OdGeVector3d z = normal.normal(), x = z.perpVector(), y = z.crossProduct(x);
  // Passes the axes as rows instead of columns. For perpendicular unit axes this transpose is the
  // inverse of planeToWorld().
  return coordSystem(OdGePoint3d::kOrigin, {x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z});
}

void OdGeMatrix3d::getCoordSystem(OdGePoint3d& o, OdGeVector3d& x, OdGeVector3d& y, OdGeVector3d& z) const {
  o = origin();
  x = column(0);
  y = column(1);
  z = column(2);
}
OdGeMatrix3d& OdGeMatrix3d::setTranslation(const OdGeVector3d& v) {
  entry[0][3] = v.x;
  entry[1][3] = v.y;
  entry[2][3] = v.z;
  return *this;
}

double OdGeMatrix3d::det() const { return column(0).dotProduct(column(1).crossProduct(column(2))); }
bool OdGeMatrix3d::isSingular(const OdGeTol& tol) const {
  // Measures the determinant against the column lengths, so a small scale is not mistaken for a
  // collapse: scaling by 0.001 gives 1e-9 on both sides before the tolerance. A zero column counts
  // as singular.
  return std::abs(det()) <= tol.equalVector() * column(0).length() * column(1).length() * column(2).length();
}
OdGeMatrix3d OdGeMatrix3d::inverse(const OdGeTol& tol) const {
  // A singular matrix comes back unchanged, with no other signal; callers that must know can ask
  // isSingular() first.
  if (isSingular(tol)) return *this;
  OdGeVector3d x = column(0), y = column(1), z = column(2);
  double d = det();
  // The cross products divided by the determinant are the rows of the inverse. For scaling by 2
  // with translation (4,0,0), r0 is (4,0,0) / 8 = (0.5,0,0) and the new translation is -2 in x, so
  // 1 goes to 6 and back to 3 - 2 = 1.
  OdGeVector3d r0 = y.crossProduct(z) / d, r1 = z.crossProduct(x) / d, r2 = x.crossProduct(y) / d, t = translation();
  return coordSystem({-r0.dotProduct(t), -r1.dotProduct(t), -r2.dotProduct(t)}, {r0.x, r1.x, r2.x}, {r0.y, r1.y, r2.y},
                     {r0.z, r1.z, r2.z});
}
bool OdGeMatrix3d::isUniScaledOrtho(const OdGeTol& tol) const {
  OdGeVector3d x = column(0), y = column(1), z = column(2);
  // The allowed difference grows with the scale once that exceeds 1. The sign of the determinant
  // is not examined, so mirrorings pass too.
  double l = x.length(), near = tol.equalVector() * std::max(1.0, l);
  return l > 0 && std::abs(y.length() - l) <= near && std::abs(z.length() - l) <= near && x.isPerpendicularTo(y, tol) &&
         x.isPerpendicularTo(z, tol) && y.isPerpendicularTo(z, tol);
}
bool OdGeMatrix3d::isEqualTo(const OdGeMatrix3d& m, const OdGeTol& tol) const {
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < 4; ++j) {
      // Translation entries are held to the same absolute vector tolerance as the axes.
      if (std::abs(entry[i][j] - m.entry[i][j]) > tol.equalVector()) return false;
    }
  }
  return true;
}
