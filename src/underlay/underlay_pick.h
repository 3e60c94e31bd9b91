// One underlay of a kind: the one that is selected already, or one that the user picks.
#pragma once
#include "database/id.h"
#include "underlay/underlay_kinds.h"

struct UnderlayPickTexts {
  OdString ask, otherKind, nothing, several;
  OdString isLocked{};  // for one on a locked layer; nothing: it is taken
};
// RTNORM, RTCAN on Esc, RTNONE on Enter. Afterwards nothing is selected.
HostStatus pickUnderlay(const UnderlayKind& kind, const UnderlayPickTexts& texts, OdDbObjectId& id);
