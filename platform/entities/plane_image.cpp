/*
 * Works out what a matrix does to a plane by transforming two perpendicular unit vectors in it and
 * comparing their images. The cross product of the images gives the new normal, and their lengths
 * and angle tell whether circles survive. The remaining functions convert extrusions, angles and
 * normals with the same X axis, normal.perpVector().
 */
#include "entities/plane_image.h"

PlaneImage imageOfPlane(const OdGeMatrix3d& matrix, const OdGeVector3d& normal) {
  PlaneImage image;
  const OdGeVector3d x = normal.perpVector(), y = normal.crossProduct(x);
  const OdGeVector3d u = matrix * x, v = matrix * y, height = matrix * normal;
  const OdGeVector3d across = u.crossProduct(v);
  const double size = std::max(u.length(), v.length());
  // Relative to the size, so that a tiny uniform scale is not mistaken for a collapse.
  if (across.length() <= 1e-10 * size * size) return image;
  image.normal = across / across.length();
  // Choose the side of the plane on which the thickness is positive; after a projection there is none.
  image.heightScale = height.dotProduct(image.normal);
  // Mirroring z for a plane with normal (0, 0, 1) gives heightScale -1; the normal becomes (0, 0,
  // -1), heightScale 1 and `reversed` true.
  if (image.heightScale < -1e-12 * size) {
    image.normal.negate();
    image.heightScale = -image.heightScale;
    image.reversed = true;
  }
  image.scale = u.length();
  image.keepsCircles =
      std::abs(u.length() - v.length()) <= 1e-9 * size && std::abs(u.dotProduct(v)) <= 1e-9 * size * size;
  return image;
}

PlaneImage imageOfWrittenPlane(const OdGeMatrix3d& matrix, const OdGeVector3d& normal) {
  PlaneImage image = imageOfPlane(matrix, normal);
  if (image.reversed && image.normal.dotProduct(normal) < -1e-9) {
    image.normal.negate();
    image.reversed = false;
  }
  return image;
}

bool transformExtrusion(const OdGeMatrix3d& matrix, OdGeVector3d& normal, double& thickness) {
  const OdGeVector3d moved = matrix * normal;
  const double scale = moved.length();
  if (!std::isfinite(scale)) return false;
  thickness *= scale;
  // If the extrusion collapses, the thickness goes to about zero and the old unit normal stays.
  if (scale > 1e-10) normal = moved / scale;
  return true;
}

double ecsAngle(const OdGeVector3d& vector, const OdGeVector3d& normal) {
  const OdGeVector3d x = normal.perpVector(), y = normal.crossProduct(x);
  return reduceAngle(std::atan2(vector.dotProduct(y), vector.dotProduct(x)));
}

OdGeVector3d ecsDirection(double angle, const OdGeVector3d& normal) {
  const OdGeVector3d x = normal.perpVector();
  return x * std::cos(angle) + normal.crossProduct(x) * std::sin(angle);
}

bool unitNormal(const OdGeVector3d& vector, OdGeVector3d& unit) {
  const double length = vector.length();
  // Written as a negation so that NaN is refused too.
  if (!(length > 1e-300) || !std::isfinite(length)) return false;
  constexpr double rounding = 8 * std::numeric_limits<double>::epsilon();
  // A unit vector stays as it is: dividing again would change its last digits with every save.
  unit = std::abs(length - 1) < rounding ? vector : vector / length;
  return true;
}
