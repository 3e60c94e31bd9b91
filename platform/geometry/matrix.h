// Transformation matrices for column vectors: entry[row][column]; A * B applies B first.
#pragma once
#include "geometry/point.h"

class OdGeMatrix3d {
 public:
  double entry[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
  static const OdGeMatrix3d kIdentity;

  double* operator[](int row) { return entry[row]; }
  const double* operator[](int row) const { return entry[row]; }
  OdGeMatrix3d operator*(const OdGeMatrix3d& m) const;
  OdGePoint3d operator*(const OdGePoint3d& p) const;
  OdGeVector3d operator*(const OdGeVector3d& v) const;
  OdGeMatrix3d& preMultBy(const OdGeMatrix3d& m) { return *this = m * *this; }

  static OdGeMatrix3d translation(const OdGeVector3d& v);
  static OdGeMatrix3d rotation(double angle, const OdGeVector3d& axis,
                               const OdGePoint3d& center = OdGePoint3d::kOrigin);
  static OdGeMatrix3d scaling(double factor, const OdGePoint3d& center = OdGePoint3d::kOrigin);
  static OdGeMatrix3d scaling(const OdGeScale3d& factors, const OdGePoint3d& center = OdGePoint3d::kOrigin);
  static OdGeMatrix3d mirroring(const OdGePlane& plane);
  static OdGeMatrix3d mirroring(const OdGePoint3d& point);
  static OdGeMatrix3d projection(const OdGePlane& plane, const OdGeVector3d& direction);  // a singular matrix
  static OdGeMatrix3d coordSystem(const OdGePoint3d& origin, const OdGeVector3d& x, const OdGeVector3d& y,
                                  const OdGeVector3d& z);
  static OdGeMatrix3d alignCoordSys(const OdGePoint3d& fromOrigin, const OdGeVector3d& fromX, const OdGeVector3d& fromY,
                                    const OdGeVector3d& fromZ, const OdGePoint3d& toOrigin, const OdGeVector3d& toX,
                                    const OdGeVector3d& toY, const OdGeVector3d& toZ);
  // Coordinate system of a plane through the world origin with this normal. Its axes follow the arbitrary-axis rule.
  static OdGeMatrix3d planeToWorld(const OdGeVector3d& normal);
  static OdGeMatrix3d worldToPlane(const OdGeVector3d& normal);

  OdGeMatrix3d& setToRotation(double angle, const OdGeVector3d& axis,
                              const OdGePoint3d& center = OdGePoint3d::kOrigin) {
    return *this = rotation(angle, axis, center);
  }
  OdGeMatrix3d& setToScaling(const OdGeScale3d& factors, const OdGePoint3d& center = OdGePoint3d::kOrigin) {
    return *this = scaling(factors, center);
  }
  OdGeMatrix3d& setCoordSystem(const OdGePoint3d& origin, const OdGeVector3d& x, const OdGeVector3d& y,
                               const OdGeVector3d& z) {
    return *this = coordSystem(origin, x, y, z);
  }
  void getCoordSystem(OdGePoint3d& origin, OdGeVector3d& x, OdGeVector3d& y,
                      OdGeVector3d& z) const;  // the columns, not normalised
  OdGeVector3d column(int i) const { return {entry[0][i], entry[1][i], entry[2][i]}; }
  OdGePoint3d origin() const { return {entry[0][3], entry[1][3], entry[2][3]}; }
  OdGeVector3d translation() const { return column(3); }
  OdGeMatrix3d& setTranslation(const OdGeVector3d& v);

  double det() const;  // determinant of the upper-left 3×3 part
  bool isSingular(const OdGeTol& tol = OdGeContext::gTol) const;
  OdGeMatrix3d inverse(const OdGeTol& tol = OdGeContext::gTol) const;  // a singular matrix is returned unchanged
  OdGeMatrix3d& invert() { return *this = inverse(); }
  double scale() const { return column(0).length(); }
  bool isUniScaledOrtho(const OdGeTol& tol = OdGeContext::gTol) const;  // also true for mirrored coordinate systems
  bool isEqualTo(const OdGeMatrix3d& m, const OdGeTol& tol = OdGeContext::gTol) const;
  bool operator==(const OdGeMatrix3d& m) const { return isEqualTo(m); }
};

// A projective transformation of the plane.
class OdGeMatrix2d {
 public:
  double entry[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
};
