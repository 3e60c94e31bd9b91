// Selection and editing of existing dimensions.
#pragma once
#include "core/translation.h"
#include "editor/selection.h"

class OdDbDimension;

// Uses the existing selection or prompts for one. Excludes dimensions on locked layers and dimensional constraints.
// False if nothing was selected.
bool selectDimensions(SelectionSet& selection, const OdString& prompt = {}, const wchar_t* moreTypes = L"");
OdResBufList dimensionFilter(const wchar_t* moreTypes = L"");

// Opens each dimension for write; returns their number.
int forEachDimension(const SelectionSet& selection, const std::function<void(OdDbDimension&)>& change);

// Prompts until an editable dimension is selected. Returns RTNORM, RTNONE on Enter, or RTCAN.
HostStatus selectDimension(const OdString& prompt, OdDbObjectId& id);

// Drags the text of a dimension, which is hidden in the dimension meanwhile. Returns the result of the drag.
int dragDimText(OdDbObjectId id, const OdString& prompt, const OdString& keywords, int movement, OdGePoint3d& place);
void moveDimTextTo(OdDbDimension& dimension, const OdGePoint3d& place);
