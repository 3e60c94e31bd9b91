#include "text/kept_fields.h"

FieldText fieldAfterReplacing(const FieldText& field, const OdDbDatabase* drawing, const OdString& before,
                              const OdString& now, const PlaceOfPart& placeOfPart) {
  FieldText changed{{}, field.objects};
  OdString codes;
  size_t shownFrom = 0, copied = 0;
  const auto takeCodes = [&](size_t shownTo) {  // they show this part of the text
    if (codes.empty()) return true;
    const std::optional<size_t> place = placeOfPart(shownFrom, shownTo);
    if (!place) return false;
    changed.code += now.substr(copied, *place - copied) + codes;
    copied = *place + (shownTo - shownFrom);
    return codes.clear(), true;
  };
  for (const FieldPart& part : evaluateField(field, nullptr, drawing).parts) {
    if (!part.code.empty()) {
      codes += part.code;
      continue;
    }
    const size_t at = before.find(part.text, shownFrom);
    if (at == before.npos || !takeCodes(at)) return {};
    shownFrom = at + part.text.size();
  }
  if (!takeCodes(before.size())) return {};
  changed.code += now.substr(copied);
  return changed;
}
