// The dimension styles that dialogs offer: those of the drawing, and the current settings where they differ from their
// style.
#pragma once
#include "dimstyle/edited_style.h"

struct ListedStyle {
  OdString name;    // of the style; the current settings have that of theirs
  OdDbObjectId id;  // null: the current settings
  bool isOverride() const { return id.isNull(); }
  bool isReferenced() const;  // comes from an external reference
  bool operator==(const ListedStyle&) const = default;
};

// By name, a parent before its children and the current settings after their style.
std::vector<ListedStyle> listDimStyles(bool withReferences);
OdString labelOf(const ListedStyle& style);
EditedStyle read(const ListedStyle& style);
bool isInUse(const ListedStyle& style);  // current, or the style of some dimension, or such a child has it
