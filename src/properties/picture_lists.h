// Lists of the Properties palette that show what their entries look like: colours, layers, linetypes, lineweights,
// arrowheads, gradients, lamps.
#pragma once
#include "objects/property_line.h"

class CKvUiMRUComboBox;

using MakeList = std::function<std::unique_ptr<CKvUiMRUComboBox>()>;
// Empty where the entries are texts only. ByLayer shows what `layers` have in common. An arrowhead that is a block of
// the user's own goes to `useBlock`.
MakeList pictureListFor(const PropertyLine& line, const OdDbObjectIdArray& layers,
                        const std::function<void(const OdString& block)>& useBlock = {});
MakeList lampList();
