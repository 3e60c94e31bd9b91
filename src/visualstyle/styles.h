// The visual styles of the drawing as users know them.
#pragma once
#include <vector>

#include "core/text.h"
#include "database/id.h"

class OdDbVisualStyle;

struct VisualStyleEntry {
  OdString shownName, name;  // in the user's language, and the key in the drawing
  int type = 4;              // an OdGiVisualStyle::Type
  OdDbObjectId id;
  bool isBuiltIn = false;  // it has a name of the system
};
std::vector<VisualStyleEntry> visualStyles();  // without those for internal use

OdString getVisualStyleDisplayName(int type, const OdString& name);  // empty where the key is shown
OdDbObjectId findVisualStyleByType(int type);                        // the first one
OdDbObjectId findVisualStyleByName(const OdString& name);            // as shown, or the key
OdDbObjectId styleOfCurrentViewport();
// With the way it is drawn. On a locked layer it says so and leaves it.
void setViewportVisualStyleChecked(OdDbObjectId style);
void showStyleInAllViewports(OdDbObjectId style);  // of the Model tab, or of the sheet at work
bool isShownInViewport(OdDbObjectId style);        // anywhere in the drawing
// A style of the user's own, with the values of another one or the usual ones. One of that name changes.
OdDbObjectId storeVisualStyle(const OdString& name, const OdString& description, const OdDbVisualStyle* like = nullptr);
