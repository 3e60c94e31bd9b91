// Visual styles as users know them.
#pragma once
#include <vector>

#include "core/text.h"
#include "database/database.h"

struct ShownVisualStyle {
  OdString shownName, name;  // in the user's language, and the key in the drawing
  int type = 4;              // an OdGiVisualStyle::Type
  OdDbObjectId id;
  bool isBuiltIn = false;  // it has a name of the system
};
std::vector<ShownVisualStyle> shownVisualStyles(const OdDbDatabase& drawing);  // without those for internal use

OdString getVisualStyleDisplayName(int type, const OdString& name);  // empty where the key is shown
