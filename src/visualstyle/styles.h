// The visual styles of the drawing as users know them.
#pragma once
#include "objects/visual_style_names.h"

class OdDbVisualStyle;

using VisualStyleEntry = ShownVisualStyle;
std::vector<VisualStyleEntry> visualStyles();

OdDbObjectId findVisualStyleByType(int type);              // the first one
OdDbObjectId findVisualStyleByName(const OdString& name);  // as shown, or the key
OdDbObjectId styleOfCurrentViewport();
// With the way it is drawn. On a locked layer it says so and leaves it.
void setViewportVisualStyleChecked(OdDbObjectId style);
void showStyleInAllViewports(OdDbObjectId style);  // of the Model tab, or of the sheet at work
bool isShownInViewport(OdDbObjectId style);        // anywhere in the drawing
// A style of the user's own, with the values of another one or the usual ones. One of that name changes.
OdDbObjectId storeVisualStyle(const OdString& name, const OdString& description, const OdDbVisualStyle* like = nullptr);
