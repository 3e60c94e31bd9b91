// Hatches whose boundaries lie in blocks and external references: what these show changes without notice.
#pragma once
#include <optional>

#include "annotation/hatch.h"
#include "database/id_set.h"

// Whatever hangs on an insertion of these blocks or of one around them.
OdDbObjectIdArray followersOn(OdDbObjectIdArray blocks);

// Before the contents of the blocks change. What the hatches run along; nothing: there are none.
std::optional<IdSet> noteHatches(const OdDbObjectIdArray& blocks);
// Before a drawing is saved: its references may change while it is closed.
void noteHatches(OdDbDatabase& drawing);

struct FollowedHatches {
  int followed = 0, lost = 0;  // those stay as they are from now on
};
FollowedHatches followHatches(const OdDbObjectIdArray& blocks, const HeirsOfParts& heirs = {});
