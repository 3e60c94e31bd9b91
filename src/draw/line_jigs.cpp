#include "draw/line_jigs.h"

#include "core/variables.h"
#include "editor/coordinates.h"

double counterClockwise(double angle) { return shortVariable(L"ANGDIR") == 1 ? -angle : angle; }

KvLineJig::KvLineJig(const OdGePoint3d& base, const OdGeVector3d& direction)
    : base_(base), direction_(direction.normal()), preview_(base, base) {
  setSpecialCursorType(kRubberBand);
  setUserInputControls(kBaseElevation);
}

KvLinelengthJig::KvLinelengthJig(const OdGePoint3d& base, double length)
    : base_(base), direction_(ucsXDir()), length_(length), preview_(base, base) {
  setSpecialCursorType(kRubberBand);
  setUserInputControls(kFollowOrtho | kAcceptEnter);
}

void KvLinelengthJig::setReference(const OdGeVector3d& direction, bool included) {
  direction_ = direction;
  relative_ = true;
  included_ = included;
  turn_ = 0;
}

int KvLinelengthJig::sampler() {
  double angle = 0;
  const int status = acquireAngle(angle, base_);
  if (status == kNull) turn_ = 0;  // the default at the prompt
  if (status != kNormal) return status == kNull ? int(kNormal) : status;
  turn_ = counterClockwise(angle);
  if (included_) turn_ = OdaPI - turn_;
  if (!relative_) turn_ += realVariable(L"ANGBASE");
  return kNormal;
}

OdGePoint3d KvLinelengthJig::endPoint() const {
  const OdGeVector3d normal = ucsNormalVector();
  const double start = ucsXDir().angleTo(direction_, normal);
  return base_ + ucsXDir().rotateBy(start + turn_, normal) * length_;
}
