// Uniform access to the text in objects, for searching, replacing and converting. To support a class, define how its
// texts are read and written:
//
//   static const bool known = addTextHolder(OdDbTable::desc(), {TextHolder::kTable, true, readCells, writeCell});
#pragma once
#include <functional>
#include <vector>

#include "core/text.h"

class OdDbEntity;
class OdRxClass;

struct TextHolder {
  // kNotation: letters represent symbols, so the text is converted, but not searched.
  enum Kind { kText, kDimension, kTable, kNotation };
  Kind kind = kText;
  bool hasCodes = false;  // contains format codes such as \P and \H
  std::function<std::vector<OdString>(const OdDbEntity&)> read;
  // The entity must be open for write. Returns false if it can't take the text.
  std::function<bool(OdDbEntity&, size_t index, const OdString& text)> write;
};

bool addTextHolder(const OdRxClass* type, TextHolder holder);
// Inherited by derived classes; null if the class has no text.
const TextHolder* textHolderOf(const OdDbEntity& entity);
