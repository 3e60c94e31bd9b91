#include "editor/selection_mode.h"

#include <algorithm>

static SelectBy methodFor(const OdString& name, OdString& options) {
  static constexpr struct {
    const wchar_t* name;
    SelectBy by;
  } methods[] = {{L"I", SelectBy::kPickfirst},
                 {L"P", SelectBy::kPrevious},
                 {L"L", SelectBy::kLast},
                 {L"A", SelectBy::kAll},
                 {L"ALL", SelectBy::kAll},
                 {L"X", SelectBy::kWholeDrawing},
                 {L"W", SelectBy::kWindow},
                 {L"C", SelectBy::kCrossing},
                 {L"F", SelectBy::kFence},
                 {L"WP", SelectBy::kWindowPolygon},
                 {L"CP", SelectBy::kCrossingPolygon}};
  for (const auto& method : methods) {
    if (equalNoCase(method.name, name)) return method.by;
  }
  options += name.upper();
  return SelectBy::kPrompt;
}

SelectionMode::SelectionMode(std::wstring_view text) {
  OdString method;
  for (size_t i = 0; i < text.size();) {
    const wchar_t sign = text[i];
    const bool marked = sign == L':' || sign == L'-' || sign == L'+';
    const size_t start = marked || sign == L'_' ? i + 1 : i;
    i = std::min(text.find_first_of(L":-+_", start), text.size());
    const OdString letters = OdString(text.substr(start, i - start)).upper();
    if (sign == L':') options += letters;
    if (sign == L'-' && !letters.empty()) excluded.push_back(letters);
    if (sign == L'+' && !letters.empty()) only.push_back(letters);
    if (!marked) method += letters;
  }
  if (!method.empty()) by = methodFor(method, options);
  // "_L:I" and ":ILCP": the pickfirst set, filtered by the other options.
  if (has(L'I')) {
    if (by == SelectBy::kLast) options += L'L';
    by = SelectBy::kPickfirst;
  }
}

static bool names(const std::vector<OdString>& list, std::wstring_view method) {
  return std::any_of(list.begin(), list.end(), [&](const OdString& name) { return equalNoCase(name, method); });
}

bool SelectionMode::offers(std::wstring_view method) const {
  const bool restricted = std::any_of(only.begin(), only.end(), [](const OdString& name) { return name != L"."; });
  return !names(excluded, method) && (!restricted || names(only, method));
}

bool SelectionMode::opensWindow() const {
  return !names(excluded, L".") && !names(only, L".") && offers(L"W") && offers(L"C");
}
