// Fields go on to change when words beside them are replaced or typed.
#pragma once
#include <functional>
#include <optional>

#include "tables/field_text.h"

// Where a part of the old text stands in the new one; nothing when that can't be told.
struct PartOfText {
  size_t begin, end;
  bool isTyped = false;  // there is another one now, whatever it says: the field goes
};
using PlaceOfPart = std::function<std::optional<PartOfText>(size_t begin, size_t end)>;

// The field with what was replaced beside its codes; empty when some of what they show was replaced, and not by what
// they come to now.
FieldText fieldAfterReplacing(const FieldText& field, const OdDbDatabase* drawing, const OdString& before,
                              const OdString& now, const PlaceOfPart& placeOfPart);
// What somebody sees who types into the text: codes that showed nothing are left out, and a line says so. They would
// show themselves in his text later.
FieldText visibleField(const FieldText& field, const OdDbDatabase* drawing);
// As fieldAfterReplacing, for a text that somebody has typed anew: what is left of the old one tells itself.
FieldText fieldAfterTyping(const FieldText& field, const OdDbDatabase* drawing, const OdString& before,
                           const OdString& now);
