// Dialogs to choose a linetype, lineweight, plot style or transparency. They return false, and change nothing, if the
// user cancelled. Colours: windows/color_dialog.h.
#pragma once
#include "core/array.h"
#include "core/text.h"
#include "database/id.h"

// byLayerAndBlock: offer ByLayer and ByBlock too. The dialog can also load linetypes from files.
bool kvedLinetypeDialog(OdDbObjectId current, bool byLayerAndBlock, OdString& name, OdDbObjectId& chosen);
bool kvedLineWeightDialog(int current, bool byLayerAndBlock, int& chosen);  // lineweights as OdDb::LineWeight
// Returns false if plot styles depend on the colour.
bool kvedPlotstyleDialog(const OdString& current, const OdArray<OdString>& styles, OdString& chosen);
bool getDlgLayerTransparency(const OdString& current, OdString& chosen);  // "0" to "90"
