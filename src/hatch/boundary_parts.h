// What the loops of a hatch run along, down to the single objects within references and blocks. These change without
// notice: what they are is noted while the loops fit, and the hatch is led along afterwards.
#pragma once
#include "annotation/hatch.h"

// Kept with the hatch, also in files. Nothing is noted for boundaries that all lie in the drawing itself, nor, unless
// it is wanted, in its own blocks, which don't change while it is closed.
OdDbObjectIdArray noteParts(OdDbHatch& hatch, bool alsoInBlocks);  // all ids that are known
FollowedParts followParts(OdDbHatch& hatch, const HeirsOfParts& heirs);
// When insertions were moved, turned or scaled, and objects beside them, in a command. Nothing: it can't be told how.
std::optional<FollowedParts> followMovedParts(OdDbHatch& hatch);
