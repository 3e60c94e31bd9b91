// Creates tools from blocks and selected objects.
#pragma once
#include "database/id.h"
#include "toolpalette/scheme.h"

// Uses the layer of the block's reference in the current drawing if there is exactly one. Returns false if no tool
// could be created.
bool addBlockTool(YbTcPalette& palette, OdDbObjectId block, int index);
// Creates a block tool for each block with selected references, and a command tool for each other selected object.
// Returns false if no tool could be created.
bool addSelectedObjects(YbTcPalette& palette);
// Blocks that the user can insert.
std::vector<OdDbObjectId> blocksOf(const OdDbDatabase& drawing);
