// Increments numbers in attribute values, from one block reference to the next.
#pragma once
#include <optional>

#include "core/text.h"
#include "database/id.h"

enum class Numbered { kLast, kFirst, kEach };  // kLast also increments a last letter

struct AttincSettings {
  int step = 1;
  Numbered mode = Numbered::kLast;
  OdArray<OdString> tags;
};

OdString nextValue(const OdString& value, const AttincSettings& settings);
// With `oneAfterAnother`, the first reference keeps its values and each further one continues from the one before it.
// Otherwise each reference's own values are incremented by one step.
void applyAttributeNumbering(const AttincSettings& settings, const OdDbObjectIdArray& references, bool oneAfterAnother);

// The block's references on layouts, in draw order. Symbols in tables and other blocks aren't numbered.
OdDbObjectIdArray referencesToNumber(OdDbObjectId block);
// From now on, renumbers these references whenever some are added or erased. Without settings, this ends.
void numberAutomatically(OdDbObjectId block, const std::optional<AttincSettings>& settings);
