// Keeps the fields in a text when the user edits the words around them.
#pragma once
#include <functional>
#include <optional>

#include "tables/field_text.h"

// Range in the new text that corresponds to a range in the old one; nothing if unknown.
struct PartOfText {
  size_t begin, end;
  bool isTyped = false;  // the range was typed over: the field is removed even if the text is the same
};
using PlaceOfPart = std::function<std::optional<PartOfText>(size_t begin, size_t end)>;

// The field with the text around its codes replaced. Empty if a part that its codes show was replaced with anything but
// their current result.
FieldText fieldAfterReplacing(const FieldText& field, const OdDbDatabase* drawing, const OdString& before,
                              const OdString& now, const PlaceOfPart& placeOfPart);
// The field as a user sees it while editing: codes with an empty result are left out, with a message, since they might
// show something in the edited text later.
FieldText visibleField(const FieldText& field, const OdDbDatabase* drawing);
// Like fieldAfterReplacing(), for a text that was typed: the unchanged parts are found by comparing both texts.
FieldText fieldAfterTyping(const FieldText& field, const OdDbDatabase* drawing, const OdString& before,
                           const OdString& now);
