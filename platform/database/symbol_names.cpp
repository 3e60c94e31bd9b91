#include "database/symbol_names.h"

#include <map>
#include <ranges>

#include "core/equivalent_names.h"
#include "core/short_name.h"
#include "core/variables.h"
#include "core/without_controls.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/named_tables.h"
#include "database/objects_of_class.h"
#include "database/symbol_tables.h"

bool hasBadLetters(std::wstring_view name, std::wstring_view more) {
  return name.find_first_of(L"\\<>/?\":;*|,=`") != name.npos || name.find_first_of(more) != name.npos;
}

bool isValidSymbolName(std::wstring_view name) { return !name.empty() && name.size() <= 255 && !hasBadLetters(name); }

OdString validSymbolName(OdString text) {
  for (wchar_t& letter : text)
    if (!isValidSymbolName({&letter, 1})) letter = L'_';
  return text;
}

bool keepsExactNames = false;

static void writeOutEnds(OdString& name, bool usualBlanks) {
  const size_t begin = name.find_first_not_of(blanks), end = name.find_last_not_of(blanks);
  if (begin == 0 && end + 1 == name.size()) return;
  OdString written;
  for (size_t i = 0; i < name.size(); ++i) {
    const bool isWrittenOut = (i < begin || i > end) && (name[i] == L' ') == usualBlanks;
    written += isWrittenOut ? formatText(L"_%04X", int(name[i])) : OdString(1, name[i]);
  }
  name = written;
}

OdString normalisedName(OdString name) {
  writeOutEnds(name, false);
  return keepsExactNames ? name : visibleForm(name, true);
}

static bool isReference(OdDbObjectId id) {
  const auto block = open<OdDbBlockTableRecord>(id);
  return block && block->isFromExternalReference();
}
void makeVisibleNamesUnique(const OdDbDatabase& drawing) {
  // References first, as their symbols are renamed with them.
  for (const NamedTable& table : std::views::reverse(namedTables())) {
    // Last number used for each name: a file may contain thousands that look alike.
    std::map<OdString, int> last;
    const auto records = open<OdDbSymbolTable>((drawing.*table.id)());
    for (OdDbObjectId id : records->newIterator()) {
      const OdString name = open<OdDbSymbolTableRecord>(id)->getName(), seen = normalisedName(name);
      // Hebrew and Arabic names may contain invisible characters that have a meaning.
      const bool isAlike = seen == name && visibleForm(name) != name && records->getAt(visibleForm(name)) != id;
      if (seen == name && !isAlike) continue;
      const auto rename = [id](const OdString& free) {
        return isReference(id) ? OdDbXRefMan::rename(id, free)
                               : open<OdDbSymbolTableRecord>(id, OdDb::kForWrite)->setName(free);
      };
      OdString free = isAlike ? OdString() : seen;
      while (free.empty() || rename(free) == eDuplicateKey) free = formatText(L"%s_%d", seen, 2 + last[seen]++);
    }
  }
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbDictionary::desc()))
    if (isLikeTable(*open<OdDbDictionary>(id))) open<OdDbDictionary>(id, OdDb::kForWrite)->makeKeysUnique();
}

OdString storedName(OdString name) {
  for (wchar_t& c : name)
    if (c == L'?' || c < L' ') c = L'_';
  name = normalisedName(name);
  writeOutEnds(name, true);
  // "*" alone would match all names as a wildcard. Other asterisks are kept: "*D1" is an anonymous block, and "a*b"
  // must not become equal to "a_b". AUDIT renames such records.
  if (name == L"*" || name.ends_with(L"|*")) name.back() = L'_';
  return shortName(name);
}

HostStatus kvdbSNValid(const wchar_t* name, int /*flags*/) {
  if (!name || !isValidSymbolName(name)) return RTERROR;
  const bool isLong = std::wcslen(name) > 31;
  return isLong && !shortVariable(L"EXTNAMES") ? RTERROR : RTNORM;
}

namespace symbol {
bool isByLayerName(std::wstring_view name) { return equalNoCase(name, L"ByLayer"); }
bool isByBlockName(std::wstring_view name) { return equalNoCase(name, L"ByBlock"); }
bool isContinuousName(std::wstring_view name) { return equalNoCase(name, L"Continuous"); }
bool isLayerZeroName(std::wstring_view name) { return name == L"0"; }
bool isModelSpaceName(std::wstring_view name) { return equalNoCase(name, L"*Model_Space"); }
bool isLayoutBlockName(std::wstring_view name) {
  constexpr std::wstring_view paper = L"*Paper_Space";
  return isModelSpaceName(name) || equalNoCase(name.substr(0, paper.size()), paper);
}
}  // namespace symbol

// Reserved names aren't translated, so both forms are equal.
OdString kvdbGetReservedString(int i, bool /*localized*/) {
  constexpr const wchar_t* names[] = {L"ByLayer", L"ByBlock",    L"Normal",  L"Standard", L"Model",
                                      L"Global",  L"Continuous", L"Default", L"None",     L"ByColor"};
  return i >= 0 && i < int(std::size(names)) ? names[i] : L"";
}

bool kvdbIsReservedString(std::wstring_view text, int i) {
  return !text.empty() && equalNoCase(text, kvdbGetReservedString(i, false));
}

HostStatus kvdbRegApp(const OdString& name) {
  if (!workingDatabase() || !isValidSymbolName(name)) return RTERROR;
  registerApplication(workingDatabase(), name);
  return RTNORM;
}
