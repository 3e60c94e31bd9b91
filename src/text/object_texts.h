// The texts that objects hold, one way for all who search, replace or convert them. A class that is to be found by them
// says how its texts are read and written:
//
//   static const bool known = addTextHolder(OdDbTable::desc(), {TextHolder::kTable, true, readCells, writeCell});
#pragma once
#include <functional>
#include <vector>

#include "core/text.h"

class OdDbEntity;
class OdRxClass;

struct TextHolder {
  // The letters of notations are signs: they are converted, but not searched.
  enum Kind { kText, kDimension, kTable, kNotation };
  Kind kind = kText;
  bool hasCodes = false;  // \P, \H and the like are formats, no letters
  std::function<std::vector<OdString>(const OdDbEntity&)> read;
  // The entity is open for write. False: it can't take the text.
  std::function<bool(OdDbEntity&, size_t index, const OdString& text)> write;
};

bool addTextHolder(const OdRxClass* type, TextHolder holder);
const TextHolder* textHolderOf(const OdDbEntity& entity);  // of the nearest class; null: it has no text
