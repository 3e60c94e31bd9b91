#include "entities/mirrored_text.h"

#include "database/current_ucs.h"
#include "entities/entity.h"
#include "entities/plane_image.h"

// In the current UCS, from -180 to 180 degrees.
static double readingAngle(const OdDbEntity& text, const OdGeVector3d& direction, const OdGeVector3d& normal) {
  const OdDbDatabase* drawing = text.database() ? text.database() : workingDatabase();
  const OdGeMatrix3d toUcs = drawing ? currentUcs(*drawing).inverse() : OdGeMatrix3d();
  return std::remainder(ecsAngle(toUcs * direction, toUcs * normal), Oda2PI);
}

bool isUpright(const OdDbEntity& text, const OdGeVector3d& direction, const OdGeVector3d& normal) {
  // Nearly vertical texts, as along a surveyed wall, are read from the right side of the sheet.
  constexpr double nearlyVertical = 5 * OdaPI / 180;
  const double angle = readingAngle(text, direction, normal);
  return angle > nearlyVertical - OdaPI2 && angle < nearlyVertical + OdaPI2;
}

MirroredText::MirroredText(const OdDbEntity& text, const OdGeMatrix3d& mirror, const OdGePoint3d& boxCenter,
                           const OdGeVector3d& oldDirection, const OdGeVector3d& oldNormal)
    : oldCenter_(boxCenter), center_(mirror * boxCenter), oldX_(oldDirection), oldY_(oldNormal.crossProduct(oldX_)) {
  direction = mirror * oldX_;
  const OdGeVector3d up = mirror * oldY_;
  scale = direction.length();
  rise = direction.crossProduct(up).length() / scale;
  normal = direction.normal().crossProduct(up.normal()).normal();
  if (normal.dotProduct(oldNormal) < 0) normal = -normal;
  direction.normalize();
  if (isUpright(text, direction, normal) != isUpright(text, oldDirection, oldNormal)) direction = -direction;
}

OdGePoint3d MirroredText::moved(const OdGePoint3d& point) const {
  OdGeVector3d fromCenter = point - oldCenter_, y = normal.crossProduct(direction);
  return center_ + direction * fromCenter.dotProduct(oldX_) * scale + y * fromCenter.dotProduct(oldY_) * rise;
}
