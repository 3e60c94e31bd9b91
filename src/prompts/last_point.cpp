#include "prompts/last_point.h"

#include "app/remembered.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/point_tracking.h"
#include "editor/selection_set.h"

namespace {
constexpr Remembered<OdGePoint3d> lastEnd{L"LAST_ENTITY_POINT"};
constexpr Remembered<OdGeVector3d> lastDirection{L"LAST_ENTITY_DIR"};
constexpr int none = -1;
constexpr Remembered<int> lastType{L"LAST_ENTITY_TYPE", none};
}  // namespace

void setLastEntityPoint(const OdGePoint3d& end, const OdGeVector3d& direction, LastDrawn type, bool setVariables) {
  lastEnd.set(end);
  lastDirection.set(direction);
  lastType.set(int(type));
  storeLastSegment(end, direction);
  if (!setVariables) return;
  lmutads::setVar(L"LASTPOINT", kvdbWcs2Ucs(end));
  double angle = ucsXDir().angleTo(direction, ucsNormalVector());
  if (angle > OdaPI) angle -= Oda2PI;
  lmutads::setVar(L"LASTANGLE", angle, true);
}

HostStatus getLastEntityPoint(OdGePoint3d& end, OdGeVector3d& direction, LastDrawn& type) {
  if (lastType.get() == none) return RTNONE;
  end = lastEnd.get();
  direction = lastDirection.get();
  type = LastDrawn(lastType.get());
  lmutads::setVar(L"LASTPOINT", kvdbWcs2Ucs(end));
  return RTNORM;
}

void setLastPointFromPick(const SelectionSet& selection) {
  if (!selection.isEmpty() && selection[0].by == SelectedBy::kPick) {
    lmutads::setVar(L"LASTPOINT", kvdbWcs2Ucs(selection[0].point));
  }
}
