// Lets the user choose a property of objects or layers in a dialog. False: he gave up, and nothing has changed.
// Colours: windows/color_dialog.h.
#pragma once
#include "core/array.h"
#include "core/text.h"
#include "database/id.h"

// byLayerAndBlock: these two may be chosen as well. More linetypes can be loaded from files on the way.
bool kvedLinetypeDialog(OdDbObjectId current, bool byLayerAndBlock, OdString& name, OdDbObjectId& chosen);
bool kvedLineWeightDialog(int current, bool byLayerAndBlock, int& chosen);  // OdDb::LineWeight
// Nothing to choose where the colour decides how things are plotted.
bool kvedPlotstyleDialog(const OdString& current, const OdArray<OdString>& styles, OdString& chosen);
bool getDlgLayerTransparency(const OdString& current, OdString& chosen);  // "0" to "90"
