#include "draw/circle_jigs.h"

#include "editor/coordinates.h"
#include "geometry/arc3d.h"

CKvCircleCmdJig::CKvCircleCmdJig(const OdGePoint3d& center, double radius)
    : radius_(radius), preview_(center, ucsNormalVector(), 0) {
  preview_.setDatabaseDefaults();
}

void CKvCircleCmdJig::show(const OdGePoint3d& center, double radius) {
  radius_ = radius;
  preview_.setCenter(center);
  preview_.setRadius(radius);
}

constexpr int radiusControls = KvEdJig::kKeepLastPoint | KvEdJig::kNoZeroAccepted | KvEdJig::kNoNegativeAccepted |
                               KvEdJig::kNoOrthoInZ | KvEdJig::kBaseElevation | KvEdJig::kAcceptOtherText |
                               KvEdJig::kAcceptEnter;

CKvRadiusCircleCmdJig::CKvRadiusCircleCmdJig(const OdGePoint3d& center, double defaultRadius)
    : CKvCircleCmdJig(center, defaultRadius) {
  setUserInputControls(radiusControls);
}

int CKvRadiusCircleCmdJig::sampler() {
  double radius = 0;
  const int status = acquireDist(radius, center());
  if (status == kNormal) show(center(), radius);
  return status;
}

CKvDiameterCircleCmdJig::CKvDiameterCircleCmdJig(const OdGePoint3d& center, double defaultRadius)
    : CKvCircleCmdJig(center, defaultRadius), default_(defaultRadius) {
  setUserInputControls(defaultRadius ? radiusControls & ~kAcceptOtherText
                                     : radiusControls & ~(kAcceptOtherText | kAcceptEnter));
}

int CKvDiameterCircleCmdJig::sampler() {
  double diameter = 0;
  const int status = acquireDist(diameter, center());
  if (status == kNull) diameter = 2 * default_;
  if (status != kNormal && status != kNull) return status;
  show(center(), diameter / 2);
  return kNormal;
}

CKvCircle2PCmdJig::CKvCircle2PCmdJig(const OdGePoint3d& first) : CKvCircleCmdJig(first, 0), first_(first) {
  setUserInputControls(kFollowOrtho | kBaseElevation);
}

int CKvCircle2PCmdJig::sampler() {
  OdGePoint3d second;
  const int status = acquirePoint(second, first_);
  if (status == kNormal) show(lerp(first_, second, 0.5), first_.distanceTo(second) / 2);
  return status;
}

CKvCircle3PCmdJig::CKvCircle3PCmdJig(const OdGePoint3d& first, const OdGePoint3d& second)
    : CKvCircleCmdJig(first, 0), first_(first), second_(second) {
  setUserInputControls(kBaseElevation);
}

int CKvCircle3PCmdJig::sampler() {
  const int status = acquirePoint(third_, second_);
  OdGeCircArc3d circle;
  if (status == kNormal && circle.set(first_, second_, third_)) show(circle.center(), circle.radius());
  return status;
}

CKvMultipleCircleJig::CKvMultipleCircleJig(const OdDbCircle& pattern)
    : CKvCircleCmdJig(pattern.center(), pattern.radius()), start_(pattern.center()) {
  setUserInputControls(kAccept3dPoints | kKeepLastPoint | kAcceptEnter);
}

int CKvMultipleCircleJig::sampler() {
  OdGePoint3d center;
  const int status = acquirePoint(center, start_);
  if (status == kNormal) show(center, radius_);
  return status;
}
