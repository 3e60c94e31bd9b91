// Visual styles with their names in the user interface.
#pragma once
#include <vector>

#include "core/text.h"
#include "database/database.h"

struct ShownVisualStyle {
  OdString shownName, name;  // translated name, and key in the drawing
  int type = 4;              // an OdGiVisualStyle::Type
  OdDbObjectId id;
  bool isBuiltIn = false;  // shownName is a translated system name
};
std::vector<ShownVisualStyle> shownVisualStyles(const OdDbDatabase& drawing);  // without internal ones

OdString getVisualStyleDisplayName(int type, const OdString& name);  // empty if the key is shown instead
