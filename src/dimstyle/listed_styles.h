// Dimension styles for lists in dialogs: the styles of the drawing, and the current overrides if there are any.
#pragma once
#include "dimstyle/edited_style.h"

struct ListedStyle {
  OdString name;    // for overrides, the name of the current style
  OdDbObjectId id;  // null for overrides
  bool isOverride() const { return id.isNull(); }
  bool isReferenced() const;  // belongs to an external reference
  bool operator==(const ListedStyle&) const = default;
};

// Sorted by name. Child styles follow their parent, overrides follow the current style.
std::vector<ListedStyle> listDimStyles(bool withReferences);
OdString labelOf(const ListedStyle& style);
EditedStyle read(const ListedStyle& style);
bool isInUse(const ListedStyle& style);  // whether it, or one of its child styles, is current or used by a dimension
