// Where drawings made of solids go: into a new block, which the user then places, instead of what a block holds, or
// into a file.
#pragma once
#include "core/text.h"
#include "entities/entity.h"

struct BlockDestination {
  enum Kind { kNewBlock = 0, kReplaceBlock, kFile };
  Kind kind = kNewBlock;
  OdDbObjectId block;  // to be replaced
  OdString file;
};

// Takes the entities. `base` becomes the block's base point, and the origin of a file.
HostStatus putIntoBlock(const BlockDestination& destination, OdDbEntityArray entities, OdGePoint3d base);

// A block that the user picks; null: none. The dialog steps aside meanwhile by itself.
struct BlockQuestion {
  OdString ask, wrongObject;
};
OdDbObjectId askBlockToReplace(const BlockQuestion& question);
