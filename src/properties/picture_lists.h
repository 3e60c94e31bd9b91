// Lists with graphical entries for the Properties palette: colours, layers, linetypes, lineweights, arrowheads,
// gradients and lamps.
#pragma once
#include "objects/property_line.h"

class CKvUiMRUComboBox;

using MakeList = std::function<std::unique_ptr<CKvUiMRUComboBox>()>;
// Returns an empty function if the entries are plain text. `layers` determine how ByLayer is displayed. `useBlock` is
// called with the name of a custom arrowhead block.
MakeList pictureListFor(const PropertyLine& line, const OdDbObjectIdArray& layers,
                        const std::function<void(const OdString& block)>& useBlock = {});
MakeList plotStyleList(const OdDbObjectIdArray& layers, const std::vector<OdString>& names);
MakeList lampList();
