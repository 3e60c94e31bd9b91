#include "leader/leader_drag.h"

#include "annotation/leader.h"
#include "core/translation.h"
#include "editor/coordinates.h"
#include "editor/snap.h"
#include "geometry/measure.h"
#include "geometry/plane.h"

static constexpr Keywords undoOption{L"Undo"}, settingsOption{L"Settings"};
static constexpr Keywords leaderOptions{L"Annotation Format Undo"};

OdDbEntity* CKvLeaderJig::entity() const { return &leader_; }

int CKvLeaderJig::sampler() { return given_ > 0 ? acquirePoint(point_, anchor_) : acquirePoint(point_); }

OdGePoint3d atAngleStep(const OdGePoint3d& anchor, const OdGePoint3d& point, double step) {
  if (step <= 0) return point;
  const OdGePoint3d from = kvdbWcs2Ucs(anchor), to = kvdbWcs2Ucs(point);
  const double angle = kvutAngle(from, to), below = std::floor(angle / step) * step;
  const double nearest = angle - below > step / 2 + 1e-12 ? below + step : below;
  return kvdbUcs2Wcs(kvutPolar(from, nearest, std::hypot(to.x - from.x, to.y - from.y)));
}

bool CKvLeaderJig::update() {
  if (given_ == 0) return true;
  constexpr int degrees[] = {0, 180, 90, 45, 30, 15};
  const OdGePoint3d point = atAngleStep(anchor_, point_, degrees[constraint_] * OdaPI / 180);
  if (hasTemporary_)
    leader_.setVertexAt(leader_.numVertices() - 1, point);
  else
    hasTemporary_ = leader_.appendVertex(point) == eOk;
  return true;
}

void CKvLeaderJig::dropTemporary() {
  if (std::exchange(hasTemporary_, false)) leader_.removeLastVertex();
}

int CKvLeaderJig::dragVertex(bool offersSettings) {
  given_ = leader_.numVertices();
  anchor_ = leader_.lastVertex();
  constexpr int common = kAcceptEnter | kAccept3dPoints | kAcceptOtherText;
  setUserInputControls(given_ == 0 ? common : common | kFollowOrtho | kNoZeroAccepted | kNoOrthoInZ | kBaseElevation);
  if (given_ > 0) setSpecialCursorType(kCrosshair);
  if (undoOnly_)
    setKeywordList(undoOption);
  else if (offersSettings)
    setKeywordList(settingsOption);
  else if (given_ >= 2)
    setKeywordList(leaderOptions);

  const int status = drag();
  if (status != kNormal) {
    dropTemporary();
    return status == kNull && given_ == 1 ? kCancel : status;
  }
  if (given_ == 0) {
    leader_.setPlane(OdGePlane(point_, ucsXDir(), ucsYDir()));
    leader_.appendVertex(point_);
    recordPickedPointRef(picks_, 0);
  } else if (hasTemporary_) {
    const OdGePoint3d last = kvdbWcs2Ucs(leader_.lastVertex()), before = kvdbWcs2Ucs(anchor_);
    if (std::hypot(last.x - before.x, last.y - before.y) < 1e-10) dropTemporary();
  }
  return kNormal;
}
