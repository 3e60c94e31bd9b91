#include "leader/tolerance_text.h"

static constexpr std::wstring_view characteristics = L"jrifbagceudkht", conditions = L"mls", separator = L"%%v";
static constexpr size_t codeLength = 9;

// Format code for a symbol in the font for geometric tolerances.
static OdString code(wchar_t letter) { return formatText(L"{\\Fgdt;%c}", letter); }
static OdString code(std::wstring_view letters, int position) {
  return position >= 0 && size_t(position) < letters.size() ? code(letters[size_t(position)]) : OdString();
}

static std::vector<OdString> split(const OdString& text, std::wstring_view at) {
  std::vector<OdString> parts;
  size_t from = 0;
  for (size_t end; (end = text.find(at, from)) != text.npos; from = end + at.size())
    parts.push_back(text.substr(from, end - from));
  parts.push_back(text.substr(from));
  return parts;
}

// ---- Writing ----

OdString ToleranceText::Row::text() const {
  OdString text = code(characteristics, characteristic);
  for (const Limit& limit : limits) {
    text += separator;
    if (limit.isDiameter) text += code(L'n');
    text += limit.value + code(conditions, limit.condition);
  }
  for (const Datum& datum : datums) text += OdString(separator) + datum.value + code(conditions, datum.condition);
  return text;
}

OdString ToleranceText::text() const {
  OdString text;
  const auto add = [&](const OdString& line) {
    if (line.empty()) return;
    if (!text.empty()) text += L"\n";
    text += line;
  };
  for (const Row& row : rows) {
    const OdString line = row.text();
    if (line.size() > separator.size() * 5) add(line);
  }
  add(height + (isProjected ? code(L'p') : OdString()));
  add(identifier);
  return text;
}

// ---- Reading ----

// Removes the material condition from the end of a value and returns its index.
static int takeCondition(OdString& value) {
  for (size_t i = 0; i < conditions.size(); ++i) {
    const size_t at = value.find(code(conditions[i]));
    if (at == value.npos) continue;
    value.erase(at);
    return int(i);
  }
  return ToleranceText::kNone;
}

static ToleranceText::Row readRow(std::vector<OdString>& fields) {
  ToleranceText::Row row;
  if (fields[0].size() == codeLength) {
    const size_t at = characteristics.find(fields[0][codeLength - 2]);
    if (at != characteristics.npos) row.characteristic = int(at);
  }
  for (size_t i = 0; i < std::size(row.limits); ++i) {
    OdString& field = fields[1 + i];
    row.limits[i].isDiameter = field.starts_with(code(L'n'));
    if (row.limits[i].isDiameter) field.erase(0, codeLength);
    row.limits[i].condition = takeCondition(field);
    row.limits[i].value = field;
  }
  for (size_t i = 0; i < std::size(row.datums); ++i) {
    row.datums[i].condition = takeCondition(fields[3 + i]);
    row.datums[i].value = fields[3 + i];
  }
  return row;
}

ToleranceText ToleranceText::read(const OdString& text) {
  ToleranceText read;
  int rows = 0;
  for (const OdString& line : split(text, L"\n")) {
    std::vector<OdString> fields = split(line, separator);
    const size_t projected = line.find(code(L'p'));
    if (fields.size() == 6)
      read.rows[std::min(rows++, 1)] = readRow(fields);
    else if (projected != line.npos) {
      read.isProjected = true;
      read.height = line.substr(0, projected);
    } else {
      // Text after the rows can be a height without its symbol or an identifier: if another line follows, the first was
      // the height.
      if (!read.identifier.empty() && !line.empty() && !read.isProjected) read.height = read.identifier;
      read.identifier = line;
    }
  }
  return read;
}
