// Visual styles of the drawing, with the names that the user sees.
#pragma once
#include "objects/visual_style_names.h"

class OdDbVisualStyle;

using VisualStyleEntry = ShownVisualStyle;
std::vector<VisualStyleEntry> visualStyles();

OdDbObjectId findVisualStyleByType(int type);              // returns the first one
OdDbObjectId findVisualStyleByName(const OdString& name);  // the displayed name, or the key in the drawing
OdDbObjectId styleOfCurrentViewport();
// Sets the visual style and render mode of the current viewport. If the viewport is on a locked layer, reports that and
// changes nothing.
void setViewportVisualStyleChecked(OdDbObjectId style);
void showStyleInAllViewports(OdDbObjectId style);  // of the Model tab or the current layout
bool isShownInViewport(OdDbObjectId style);        // in any viewport of the drawing
// Creates a custom style, or changes the existing one with this name. Copies the values of `like`, or uses defaults.
OdDbObjectId storeVisualStyle(const OdString& name, const OdString& description, const OdDbVisualStyle* like = nullptr);
