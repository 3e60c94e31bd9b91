#include "prompts/name_lists.h"

#include "core/path.h"
#include "core/translation.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/layout.h"
#include "database/styles/material.h"
#include "database/symbol_names.h"
#include "database/symbol_tables.h"
#include "editor/document.h"
#include "plot/plot_style_table.h"

// Lists ---------------------------------------------------------------------------------------------------------------

static NamedItems recordsOf(OdDbObjectId (OdDbDatabase::*tableId)() const) {
  NamedItems items;
  const OdDbDatabase* database = workingDatabase();
  const auto table = open<OdDbSymbolTable>(database ? (database->*tableId)() : OdDbObjectId());
  if (!table) return items;
  const auto* layers = castTo<OdDbLayerTable>(table.get());  // the layer iterator skips hidden layers
  for (OdDbObjectId id : layers ? layers->newIterator() : table->newIterator()) {
    if (const auto record = open<OdDbSymbolTableRecord>(id)) items.append({record->getName(), id});
  }
  return items;
}

NamedItems getLayerNameList() { return recordsOf(&OdDbDatabase::getLayerTableId); }
NamedItems getLinetypeNameList() { return recordsOf(&OdDbDatabase::getLinetypeTableId); }
NamedItems getTextStyleNameList() { return recordsOf(&OdDbDatabase::getTextStyleTableId); }

OdString getDrawingFullPath() {
  const OdString folder = textVariable(L"DWGPREFIX"), name = textVariable(L"DWGNAME");
  return joinPath(folder, name);
}

NamedItems getMaterialNameList() {
  NamedItems items;
  const OdDbDatabase* database = workingDatabase();
  if (!database) return items;
  if (const auto dictionary = database->getMaterialDictionary()) {
    for (const auto& [name, id] : dictionary->entries()) {
      if (const auto material = open<OdDbMaterial>(id)) items.append({material->name(), id});
    }
  }
  return items;
}

NamedItems getGroupNameList() {
  NamedItems items;
  const OdDbDatabase* database = workingDatabase();
  if (!database) return items;
  if (const auto dictionary = database->getGroupDictionary()) {
    for (const auto& [name, id] : dictionary->entries()) items.append({name, id});
  }
  return items;
}

// Plot styles ---------------------------------------------------------------------------------------------------------

static constexpr wchar_t normal[] = L"Normal";

OdString getCurrentStyleSheetName() {
  const OdDbDatabase* database = curDatabase();
  const auto layout = open<OdDbLayout>(database ? database->currentLayoutId() : OdDbObjectId());
  return layout ? layout->getCurrentStyleSheet() : OdString();
}

// All names except "Normal": from the layout's plot style table, or those defined in the drawing.
static OdArray<OdString> availablePlotStyles() {
  OdArray<OdString> names;
  const OdDbDatabase* database = workingDatabase();
  if (const OdString sheet = getCurrentStyleSheetName(); !sheet.empty()) {
    readPlotStyleNames(*curDatabase(), sheet, names);
  } else if (const auto dictionary = database ? database->getPlotStyleNameDictionary() : Opened<OdDbDictionary>()) {
    for (const auto& entry : dictionary->entries()) names.append(entry.name);
  }
  std::erase_if(names, [](const OdString& name) { return equalNoCase(name, normal); });
  return names;
}

OdArray<OdString> collectPlotStyleNames() {
  OdArray<OdString> names = availablePlotStyles();
  std::sort(names.begin(), names.end());
  names.insert(names.begin(), getReservedStringCopy(normal));
  return names;
}

OdArray<OdString> collectPlotStyleNamesWithBy(bool withByNames) {
  OdArray<OdString> names = availablePlotStyles();
  if (withByNames || getCurrentStyleSheetName().empty()) {
    for (const wchar_t* name : {L"ByLayer", L"ByBlock"}) {
      if (!names.contains(name)) names.append(name);
    }
    names.append(getReservedStringCopy(normal));
  }
  std::sort(names.begin(), names.end());
  return names;
}

OdDbObjectId plotStyleNamed(const OdString& name) {
  const auto styles = open<OdDbDictionary>(curDatabase()->getPlotStyleNameDictionaryId());
  if (styles && styles->has(name)) return styles->getAt(name);  // getAt returns "Normal" for unknown names
  const OdArray<OdString> known = availablePlotStyles();
  const auto found = std::ranges::find_if(known, [&](const OdString& each) { return equalNoCase(each, name); });
  return found == known.end() ? OdDbObjectId() : addPlotStyle(*found);
}

OdDbObjectId addPlotStyle(const OdString& name) {
  auto styles = open<OdDbDictionary>(curDatabase()->getPlotStyleNameDictionaryId(), OdDb::kForWrite);
  if (!styles) return {};
  if (styles->has(name)) return styles->getAt(name);
  const auto added = styles->setAt(name, std::make_unique<OdDbPlaceHolder>());
  return added ? added->objectId() : OdDbObjectId();
}

// Words ---------------------------------------------------------------------------------------------------------------

OdString getReservedStringCopy(const OdString& text) {
  for (int i = 0; !kvdbGetReservedString(i, false).empty(); ++i) {
    if (kvdbIsReservedString(text, i)) return kvdbGetReservedString(i, true);
  }
  return text;
}

int matchKeywordPrefix(const OdString& text, const OdArray<OdString>& words) {
  if (text == L"_") return -1;
  for (size_t i = 0; i < words.size(); ++i) {
    if (equalNoCase(words[i].substr(0, text.size()), text)) return int(i);
  }
  return -1;
}

OdArray<OdString> splitString(const OdString& text, const OdString& delimiter) {
  OdArray<OdString> pieces;
  size_t from = 0;
  for (size_t at; !delimiter.empty() && (at = text.find(delimiter, from)) != text.npos; from = at + delimiter.size()) {
    pieces.append(text.substr(from, at - from));
  }
  pieces.append(text.substr(from));
  return pieces;
}
