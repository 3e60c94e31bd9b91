// Stores generated geometry in a new block, which the user then inserts, in an existing block, whose contents are
// replaced, or in a drawing file.
#pragma once
#include "core/text.h"
#include "entities/entity.h"

struct BlockDestination {
  enum Kind { kNewBlock = 0, kReplaceBlock, kFile };
  Kind kind = kNewBlock;
  OdDbObjectId block;  // the block to replace
  OdString file;
};

// Takes ownership of the entities. `base` becomes the base point of the block, or the origin of the file.
HostStatus putIntoBlock(const BlockDestination& destination, OdDbEntityArray entities, OdGePoint3d base);

// Lets the user pick a block reference; returns its block, or null if they cancelled. Hides open dialogs during the
// pick.
struct BlockQuestion {
  OdString ask, wrongObject;
};
OdDbObjectId askBlockToReplace(const BlockQuestion& question);
