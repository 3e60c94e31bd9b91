// Returns the preselected underlay of a type, or lets the user pick one.
#pragma once
#include "database/id.h"
#include "underlay/underlay_kinds.h"

struct UnderlayPickTexts {
  OdString ask, otherKind, nothing, several;
  OdString isLocked{};  // message for underlays on locked layers; if empty, these are accepted
};
// Returns RTNORM, RTCAN on Esc, or RTNONE on Enter. Clears the selection.
HostStatus pickUnderlay(const UnderlayKind& kind, const UnderlayPickTexts& texts, OdDbObjectId& id);
