// What the commands that move and erase objects owe to dimensions.
#pragma once
#include "database/id.h"

class SelectionSet;

// A mirrored arc runs the other way: what was attached to its start holds on to its end now, and back.
void swapArcDimAssocEnds(const OdDbObjectIdArray& mirrored);

// Each dimension style knows its dimensions. Many that are to be erased leave their styles together.
void detachDimensionsFromStyles(const SelectionSet& selection);
