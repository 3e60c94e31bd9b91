// Increments numbers in attribute values, from one block reference to the next.
#pragma once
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

// From now on, renumbers the references of the block in draw order whenever some are added or erased.
void numberAutomatically(OdDbObjectId block, const AttincSettings& settings);
// Changes the settings of a block that is already numbered automatically.
void changeAutomaticNumbering(OdDbObjectId block, const AttincSettings& settings);
