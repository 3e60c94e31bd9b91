// Tools made of the blocks of drawings.
#pragma once
#include "database/id.h"
#include "toolpalette/scheme.h"

// With the layer of its reference in the current drawing, when there is just one. False: none can be made.
bool addBlockTool(YbTcPalette& palette, OdDbObjectId block, int index);
// Of every object that is selected now: references give their blocks, each once, others the command that draws them.
// False when no tool can be made.
bool addSelectedObjects(YbTcPalette& palette);
// Those that a user can insert.
std::vector<OdDbObjectId> blocksOf(const OdDbDatabase& drawing);
