// What the commands that move and erase objects owe to dimensions.
#pragma once
#include "database/id.h"

class SelectionSet;

// Each dimension style knows its dimensions. Many that are to be erased leave their styles together.
void detachDimensionsFromStyles(const SelectionSet& selection);
