// Numbers in the attribute values of references: each reference a step further than the one before it.
#pragma once
#include "core/text.h"
#include "database/id.h"

enum class Numbered { kLast, kFirst, kEach };  // the last one may be a letter

struct AttincSettings {
  int step = 1;
  Numbered mode = Numbered::kLast;
  OdArray<OdString> tags;
};

OdString nextValue(const OdString& value, const AttincSettings& settings);
// One after another: the first keeps its values, the others go on from there. Otherwise each gets a step more than it
// has.
void applyAttributeNumbering(const AttincSettings& settings, const OdDbObjectIdArray& references, bool oneAfterAnother);

// From now on the references of the block are numbered in draw order whenever some are added or erased.
void numberAutomatically(OdDbObjectId block, const AttincSettings& settings);
// Where that is on already, it goes on with these settings.
void changeAutomaticNumbering(OdDbObjectId block, const AttincSettings& settings);
