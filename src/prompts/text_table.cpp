#include "prompts/text_table.h"

#include "core/text_file.h"

// Chinese, Japanese and Korean characters are two columns wide.
static bool isWide(wchar_t c) {
  constexpr std::pair<wchar_t, wchar_t> wide[] = {{0x1100, 0x115F}, {0x2E80, 0xA4CF},  {0xAC00, 0xD7A3},
                                                  {0xF900, 0xFAFF}, {0xFE30, 0xFE6F},  {0xFF00, 0xFF60},
                                                  {0xFFE0, 0xFFE6}, {0x20000, 0x3FFFD}};
  return std::any_of(std::begin(wide), std::end(wide),
                     [c](const auto& range) { return c >= range.first && c <= range.second; });
}
static size_t widthOf(const OdString& text) { return text.size() + size_t(std::ranges::count_if(text, isWide)); }

static std::vector<OdString> columnNames(const OdString& line) {
  std::vector<OdString> names;
  for (size_t at = line.find_first_not_of(L' '); at != line.npos;) {
    const size_t end = std::min(line.find(L"  ", at), line.size());
    names.emplace_back(line.substr(at, end - at));
    at = line.find_first_not_of(L' ', end);
  }
  return names;
}

static OdString joined(const std::vector<OdString>& row, const std::vector<size_t>& widths) {
  OdString line;
  for (size_t i = 0; i < row.size(); ++i) {
    line += row[i];
    if (i + 1 < row.size()) line.append(widths[i] - widthOf(row[i]) + 2, L' ');
  }
  return line;
}

TextTable::TextTable(const OdString& text, const std::vector<std::vector<OdString>>& rows) {
  std::vector<OdString> above = linesOf(text);
  const auto isRule = [](const OdString& line) { return !line.empty() && line.find_first_not_of(L"- ") == line.npos; };
  above.erase(std::find_if(above.begin(), above.end(), isRule), above.end());
  const std::vector<OdString> names = above.empty() ? above : columnNames(above.back());
  std::vector<size_t> widths;
  for (const OdString& name : names) widths.push_back(widthOf(name));
  for (const auto& row : rows) {
    widths.resize(std::max(widths.size(), row.size()));
    for (size_t i = 0; i < row.size(); ++i) widths[i] = std::max(widths[i], widthOf(row[i]));
  }
  std::vector<OdString> rule;
  for (size_t width : widths) rule.emplace_back(std::wstring(width, L'-'));
  for (size_t i = 0; i + 1 < above.size(); ++i) heading += above[i] + L"\n";
  heading += joined(names, widths) + L"\n" + joined(rule, widths) + L"\n";
  for (const auto& row : rows) lines.push_back(joined(row, widths));
}
