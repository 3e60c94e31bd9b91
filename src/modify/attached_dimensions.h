// Updates dimensions for commands that move or erase objects.
#pragma once
#include "database/id.h"

class SelectionSet;

// Every dimension is a reactor of its style. Removes many dimensions from their styles together before they are erased,
// because removing them one by one is slow.
void detachDimensionsFromStyles(const SelectionSet& selection);
