#include "packages/comma_text.h"

#include <algorithm>

// The one that stands most often in the first line, outside of quotes.
static wchar_t separatorOf(const OdString& text) {
  constexpr wchar_t separators[] = {L',', L';', L'\t'};
  size_t counts[std::size(separators)] = {};
  bool quoted = false;
  for (wchar_t c : text) {
    if (c == L'\n' && !quoted) break;
    if (c == L'"') quoted = !quoted;
    for (size_t i = 0; i < std::size(separators); ++i) counts[i] += !quoted && c == separators[i];
  }
  return separators[std::max_element(std::begin(counts), std::end(counts)) - counts];
}

bool CommaText::read(std::wstring_view path) {
  OdString text;
  if (!readTextFile(path, text, &encoding)) return false;
  separator = separatorOf(text);
  return take(text), true;
}

void CommaText::take(const OdString& text) {
  rows.clear();
  bool quoted = false, atStart = true;  // of a line
  for (size_t i = 0; i < text.size(); ++i) {
    const wchar_t c = text[i];
    if (std::exchange(atStart, false)) rows.emplace_back(1);
    OdString& value = rows.back().back();
    if (quoted) {
      if (c != L'"') {
        value += c;
      } else if (i + 1 < text.size() && text[i + 1] == L'"') {
        value += text[++i];
      } else {
        quoted = false;
      }
    } else if (c == L'"' && value.empty()) {
      quoted = true;
    } else if (c == separator) {
      rows.back().emplace_back();
    } else if (c == L'\n') {
      atStart = true;
    } else {
      value += c;
    }
  }
}

OdString quotedValue(const OdString& value, wchar_t separator) {
  if (value.find_first_of(std::wstring(L"\"\n") + separator) == value.npos) return value;
  OdString text = value;
  text.replace(L"\"", L"\"\"");
  return L"\"" + text + L"\"";
}

OdString exportedValue(const OdString& value) {
  const bool isSigned = value.size() > 1 && std::wstring_view(L"=+-@").find(value[0]) != std::wstring_view::npos;
  const bool isNumber = isSigned && value.find_first_of(L"0123456789") != value.npos &&
                        value.find_first_not_of(L"0123456789.,%", 1) == value.npos &&
                        (value[0] == L'+' || value[0] == L'-');
  return quotedValue(isSigned && !isNumber ? OdString(L"'" + value) : value);
}

bool CommaText::write(std::wstring_view path) const {
  OdString text;
  for (const auto& row : rows) {
    for (size_t i = 0; i < row.size(); ++i)
      text += (i ? OdString(1, separator) : OdString()) + quotedValue(row[i], separator);
    text += L"\n";
  }
  return writeTextFile(path, text, encoding);
}
