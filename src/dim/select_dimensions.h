// Selecting dimensions to be changed.
#pragma once
#include "core/translation.h"
#include "editor/selection.h"

class OdDbDimension;

// Those selected before the command, else the user is asked; none on locked layers. The dimensions that stand for
// constraints are left out. False: nothing was selected.
bool selectDimensions(SelectionSet& selection, const OdString& prompt = {}, const wchar_t* moreTypes = L"");
OdResBufList dimensionFilter(const wchar_t* moreTypes = L"");

// Opened for write one after the other; how many there were.
int forEachDimension(const SelectionSet& selection, const std::function<void(OdDbDimension&)>& change);

// One dimension that can be changed, asked until there is one. RTNORM, RTNONE on Enter, RTCAN.
HostStatus selectDimension(const OdString& prompt, OdDbObjectId& id);

// The text of a dimension follows the cursor, which the dimension itself doesn't show meanwhile. The answer of the
// drag.
int dragDimText(OdDbObjectId id, const OdString& prompt, const OdString& keywords, int movement, OdGePoint3d& place);
void moveDimTextTo(OdDbDimension& dimension, const OdGePoint3d& place);
