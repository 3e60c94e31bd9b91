#include "drag/size_drag.h"

#include "core/units.h"
#include "core/variables.h"
#include "editor/views.h"
#include "prompts/number_text.h"

double heightFromPick(const OdGePoint3d& base, const OdGePoint3d& pick, const OdGeVector3d& up) {
  const OdGeVector3d view = lmutads::getCurViewDirection();
  if (view.isParallelTo(up)) return pick.distanceTo(base);
  const double direct = (pick - base).dotProduct(up);
  const bool isInPlane =
      up.isParallelTo(ucsNormalVector()) && std::abs(kvdbWcs2Ucs(pick).z - realVariable(L"ELEVATION")) < 1e-9;
  if (!isInPlane && std::abs(direct) > 1e-9) return direct;
  // A point picked in the base plane means the point above the base that is on the same line of sight.
  const OdGeVector3d sight = directionToViewer(pick), across = up.crossProduct(sight), facing = across.crossProduct(up);
  return (pick - base).project(facing, sight).dotProduct(up);
}

OdString withOffer(const OdString& prompt, double offered, bool hasZeros) {
  if (std::abs(offered) < 1e-5) return prompt + L": ";
  const int unit = std::abs(offered) >= 1e11 ? int(kScientific) : -1;
  return prompt + L" <" + (hasZeros ? formatDistanceDimzin1(offered, unit) : kvdbRToS(offered, unit)) + L">: ";
}

int SizeDrag::ask(Asked asked, const OdString& prompt, const OdGePoint3d& base, double offered, bool mayBeZero) {
  asked_ = asked;
  base_ = point_ = base;
  size_ = shownSize_ = 0;
  how_ = kPicked;
  setDispPrompt(prompt);
  const int plane = asked == kHeight ? 0 : kNoOrthoInZ | kBaseElevation;
  setUserInputControls(kAccept3dPoints | plane | (offered || mayBeZero ? kAcceptEnter : 0) |
                       (followsOrtho ? kFollowOrtho : 0));
  const int status = drag();
  if (status != kNull) return status;
  size_ = offered;
  how_ = kOffered;
  return kNormal;
}

int SizeDrag::askPoint(const OdString& prompt, const OdGePoint3d& base) { return ask(kPoint, prompt, base, 0); }
int SizeDrag::askDistance(const OdString& prompt, const OdGePoint3d& base, double offered, bool mayBeZero) {
  return ask(kDistance, prompt, base, offered, mayBeZero);
}
int SizeDrag::askHeight(const OdString& prompt, const OdGePoint3d& base, double offered, const OdGeVector3d& up) {
  up_ = up;
  return ask(kHeight, prompt, base, offered);
}

int SizeDrag::sampler() {
  if (asked_ == kPoint) return acquirePoint(point_, base_);
  bool picked = true;
  const int status = acquireDistEx(size_, base_, point_, picked);
  if (status != kNormal) return status;
  how_ = picked ? kPicked : kTyped;
  if (picked && isMouseMoved()) shownSize_ = size_;
  return status;
}

double SizeDrag::pickedDistance(const OdGePoint3d& base, const OdGePoint3d& pick) const {
  return asked_ == kHeight ? heightFromPick(base, pick, up_) : KvEdJig::pickedDistance(base, pick);
}

bool SizeDrag::update() {
  if (auto next = show_(*this)) shown_ = std::move(next);
  return shown_ != nullptr;
}
