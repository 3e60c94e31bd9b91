// File format: each filter has two sections, ":ai_lisp|NAME" with its conditions as dotted pairs, and ":ai_str|NAME"
// with the displayed texts.
#include "select/named_filters.h"

#include "app/remembered.h"
#include "core/path.h"
#include "core/text_file.h"
#include "core/writing_failed.h"
#include "editor/output.h"
#include "services/folders.h"

namespace {

constexpr Text header{2575, L"Named filters\n"};
constexpr std::wstring_view conditionMark = L":ai_lisp|", textMark = L":ai_str|";
constexpr Remembered<OdString> unnamedContents{L"UNNAMEDFILTERCONTENTS"};
constexpr int material = 347;  // group code; negative in the file

OdString filePath() {
  const OdString path = findSettingsFile(L"filter.nfl");
  return path.empty() ? joinPath(kvutGetAppDataDir(), L"Support\\filter.nfl") : path;
}

OdString conditionText(const STRUCT_ELEMENT& line) {
  const OdGePoint3d& p = line.ptValue;
  switch (line.nCode) {
    case -3:
      return formatText(L"( -3 (\"%s\"))", line.strValue);
    case material:
      return formatText(L"(%d . \"%s\")", -material, line.strValue);
    case 10:
    case 11:
    case 210:
      return formatText(L"(%d %0.15f %0.15f %0.15f)", line.nCode, p.x, p.y, p.z);
    case 62:
      return formatText(L"(%d . %d)", line.nCode, line.nValue);
    case -4:
    case 0:
    case 1:
    case 2:
    case 3:
    case 6:
    case 7:
    case 8:
    case 440:
      return formatText(L"(%d . \"%s\")", line.nCode, line.strValue);
    default:
      return formatText(L"(%d . %0.15f)", line.nCode, line.dValue);
  }
}

OdString conditionsOf(const FilterList& list) {
  OdString text;
  for (const STRUCT_ELEMENT& line : list) {
    if (line.nOperatorCode == -4) text += formatText(L"(-4 . \"%s\")\n", line.strOperator);
    text += asLine(conditionText(line)) + L"\n";
  }
  return text;
}
OdString shownLinesOf(const FilterList& list) {
  OdString text;
  for (const STRUCT_ELEMENT& line : list) text += asLine(line.strText) + L"\n";
  return text;
}

OdString quotedPart(const OdString& text) {
  const size_t first = text.find(L'"'), last = text.rfind(L'"');
  return first < last && last != text.npos ? OdString(text.substr(first + 1, last - first - 1)) : OdString();
}

// Parses a condition into `line`. Returns true for an operator, whose value is in the next condition.
bool readCondition(const OdString& text, STRUCT_ELEMENT& line) {
  size_t at = text.find(L'(');
  if (at == text.npos) return false;
  const wchar_t* start = text.c_str() + at + 1;
  wchar_t* end = nullptr;
  const int code =
      std::abs(int(std::wcstol(start, &end, 10))) == material ? material : int(std::wcstol(start, &end, 10));
  if (end == start) return false;
  if (code == -4) {
    const OdString word = quotedPart(text);
    const bool groups = std::ranges::any_of(filterItems(), [&](const FilterItem& i) {
      return i.kind == FilterItem::kGrouping && equalNoCase(i.value, word);
    });
    if (!groups) {
      line.strOperator = word;
      line.nOperatorCode = -4;
      return true;
    }
    line.strValue = word;
  } else if (code == 10 || code == 11 || code == 210) {
    for (double OdGePoint3d::*axis : {&OdGePoint3d::x, &OdGePoint3d::y, &OdGePoint3d::z}) {
      line.ptValue.*axis = std::wcstod(end, &end);
    }
  } else if (text.find(L'"') != text.npos) {
    line.strValue = quotedPart(text);
  } else {
    const size_t dot = text.find(L'.', at);
    const double value = dot == text.npos ? 0 : std::wcstod(text.c_str() + dot + 1, nullptr);
    if (code == 62)
      line.nValue = int(value);
    else
      line.dValue = value;
  }
  line.nCode = code;
  return false;
}

// The sections of a filter may be in any order; their lines are matched by position.
class FilterReader {
 public:
  FilterReader(NamedFilters& filters, const OdString& name = {}) : filters_(filters) {
    if (!name.empty()) begin(kConditions, name);
  }
  void read(const std::vector<OdString>& lines) {
    for (const OdString& raw : lines) {
      const OdString line = OdString(raw).trim();
      if (line.empty()) continue;
      if (line[0] == L':') {
        if (line.starts_with(conditionMark)) begin(kConditions, OdString(line.substr(conditionMark.size())).trim());
        if (line.starts_with(textMark)) begin(kTexts, OdString(line.substr(textMark.size())).trim());
      } else if (section_ == kTexts) {
        next().strText = raw;
      } else if (section_ == kConditions && !readCondition(line, pending_)) {
        STRUCT_ELEMENT& place = next();
        pending_.strText = place.strText;
        place = std::exchange(pending_, {});
      }
    }
  }

 private:
  enum Section { kNone, kConditions, kTexts };
  void begin(Section section, const OdString& name) {
    section_ = section;
    list_ = &filters_[name];
    place_ = 0;
    pending_ = {};
  }
  STRUCT_ELEMENT& next() {
    if (place_ == list_->size()) list_->emplace_back();
    return (*list_)[place_++];
  }
  NamedFilters& filters_;
  Section section_ = kNone;
  FilterList* list_ = nullptr;
  size_t place_ = 0;
  STRUCT_ELEMENT pending_;
};

}  // namespace

static bool isAllKnown = false;  // false if the existing file couldn't be read; then it must not be overwritten

NamedFilters readNamedFilters() {
  NamedFilters filters;
  FilterReader(filters, unnamedFilter).read(linesOf(unnamedContents.get()));
  OdString text;
  isAllKnown = !pathExists(filePath()) || readTextFile(filePath(), text);  // no size limit, since values may be long
  FilterReader(filters).read(linesOf(text));
  return filters;
}

bool writeNamedFilters(const NamedFilters& filters) {
  const OdString unnamed = unnamedFilter;
  OdString text = header;
  for (const auto& [name, list] : filters) {
    if (equalNoCase(name, unnamed)) {
      unnamedContents.set(conditionsOf(list) + OdString(textMark) + unnamed + L"\n" + shownLinesOf(list));
      continue;
    }
    text += OdString(conditionMark) + name + L"\n" + conditionsOf(list);
    text += OdString(textMark) + name + L"\n" + shownLinesOf(list);
  }
  const OdString path = filePath();
  createFolder(folderOf(path));
  if (isAllKnown && writeTextFile(path, text, TextEncoding::kUtf16, LineEnds::kLf)) return true;
  kvedAlert(writingFailed(path));
  return false;
}
