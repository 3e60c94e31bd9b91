#include "entities/mirrored_text.h"

MirroredText::MirroredText(const OdGeMatrix3d& mirror, const OdGePoint3d& boxCenter, const OdGeVector3d& oldDirection,
                           const OdGeVector3d& oldNormal)
    : oldCenter_(boxCenter), center_(mirror * boxCenter), oldX_(oldDirection), oldY_(oldNormal.crossProduct(oldX_)) {
  direction = mirror * oldX_;
  const OdGeVector3d up = mirror * oldY_;
  scale = direction.length();
  rise = direction.crossProduct(up).length() / scale;
  normal = direction.normal().crossProduct(up.normal()).normal();
  if (normal.dotProduct(oldNormal) < 0) normal = -normal;
  direction.normalize();
  double turn = direction.dotProduct(oldX_);
  if (std::abs(turn) < 1e-9) turn = direction.dotProduct(normal.crossProduct(normal.perpVector()));
  if (turn < 0) direction = -direction;
}

OdGePoint3d MirroredText::moved(const OdGePoint3d& point) const {
  OdGeVector3d fromCenter = point - oldCenter_, y = normal.crossProduct(direction);
  return center_ + direction * fromCenter.dotProduct(oldX_) * scale + y * fromCenter.dotProduct(oldY_) * rise;
}
