#include "names/renamable.h"

#include <set>

#include "block/block_names.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/styles/material.h"
#include "database/symbol_names.h"
#include "database/symbol_tables.h"
#include "editor/document.h"
#include "plot/plot_style_table.h"
#include "prompts/name_lists.h"

namespace {

using D = OdDbDatabase;
const RenamableKind kinds[] = {
    {L"Ucs", {0, L"UCS"}, &D::getUCSTableId, {}, 23926, 23925, 23908, 23944, 23956, 23968, 23891},
    {L"Dimstyle", {23876, L"标注样式"}, &D::getDimStyleTableId, {}, 23930, 23929, 23910, 23946, 23958, 23970, 23893},
    {L"Material", {23878, L"材质"}, {}, &D::getMaterialDictionaryId, 23934, 23933, 23912, 23948, 23960, 23972, 23894},
    {L"Plotstyle",
     {23879, L"打印样式"},
     {},
     &D::getPlotStyleNameDictionaryId,
     23938,
     23937,
     23914,
     23950,
     23962,
     23974,
     23897},
    {L"multileadeRstyle",
     {23880, L"多重引线样式"},
     {},
     &D::getMLeaderStyleDictionaryId,
     23936,
     23935,
     23913,
     23949,
     23961,
     23973,
     23895},
    {L"Block", {27447, L"块"}, &D::getBlockTableId, {}, 23916, 23915, 23904, 23939, 23951, 23963, 23886},
    {L"VPort", {23881, L"视口"}, &D::getViewportTableId, {}, 23928, 23927, 23909, 23945, 23957, 23969, 23892},
    {L"VIew", {23882, L"视图"}, &D::getViewTableId, {}, 23924, 23923, 23907, 23943, 23955, 23967, 23890},
    {L"LAyer", {23883, L"图层"}, &D::getLayerTableId, {}, 23918, 23917, 23905, 23940, 23952, 23964, 23887},
    {L"Style", {23884, L"文字样式"}, &D::getTextStyleTableId, {}, 23922, 23921, 23906, 23942, 23954, 23966, 23889},
    {L"LType", {23885, L"线型"}, &D::getLinetypeTableId, {}, 23920, 23919, 23888, 23941, 23953, 23965, 23888},
};

bool isOneOf(const OdString& name, std::initializer_list<const wchar_t*> names) {
  return std::any_of(names.begin(), names.end(), [&](const wchar_t* other) { return equalNoCase(name, other); });
}

// Dynamic blocks keep their name a second time.
void renameInExtendedData(OdDbSymbolTableRecord& record, const OdString& name) {
  constexpr wchar_t application[] = L"AcDbDynamicBlockTrueName";
  OdResBufList data = record.xData(application);
  if (data.size() < 2 || data[1].type != 1000) return;
  data[1] = OdResBuf(1000, name);
  record.setXData(data);
}

}  // namespace

std::span<const RenamableKind> renamableKinds() { return kinds; }

const RenamableKind* renamableKind(std::wstring_view word) {
  for (const RenamableKind& kind : kinds) {
    if (equalNoCase(word, kind.word) || word == std::wstring_view(kind.name)) return &kind;
  }
  return equalNoCase(word, L"textStyle") ? renamableKind(L"Style") : nullptr;
}

bool RenamableKind::isPlotStyle() const { return dictionary == &OdDbDatabase::getPlotStyleNameDictionaryId; }

bool RenamableKind::has(const OdString& which) const {
  const OdDbDatabase& drawing = *curDatabase();
  if (table) return open<OdDbSymbolTable>((drawing.*table)())->has(which);
  return open<OdDbDictionary>((drawing.*dictionary)(true))->has(which);
}

bool RenamableKind::mayRename(const OdString& which) const {
  if (which.empty() || (table && which.find(L'|') != OdString::npos)) return false;
  if (table == &OdDbDatabase::getBlockTableId) return which.front() != L'*';
  if (table == &OdDbDatabase::getLayerTableId) return !symbol::isLayerZeroName(which);
  if (table == &OdDbDatabase::getLinetypeTableId) return !isOneOf(which, {L"ByBlock", L"ByLayer", L"Continuous"});
  if (table == &OdDbDatabase::getViewportTableId) return !equalNoCase(which, L"*Active");
  if (dictionary == &OdDbDatabase::getMaterialDictionaryId) return !isOneOf(which, {L"ByBlock", L"ByLayer", L"Global"});
  if (dictionary == &OdDbDatabase::getMLeaderStyleDictionaryId) return !equalNoCase(which, L"Standard");
  return !isPlotStyle() || !isOneOf(which, {L"Normal", L"ByBlock", L"ByLayer"});
}

bool RenamableKind::isValidName(const OdString& which) const {
  if (!table) return isValidBlockName(which) && !OdString(which).trim().empty();
  const bool isTaken = table == &OdDbDatabase::getLinetypeTableId && isOneOf(which, {L"b", L"ByBlock", L"ByLayer"});
  return validateBlockName(which) && !isTaken;
}

OdArray<OdString> RenamableKind::names() const {
  OdArray<OdString> names;
  std::set<OdString, LessNoCase> known;  // viewports share theirs
  const OdDbDatabase& drawing = *curDatabase();
  auto add = [&](const OdString& which) {
    if (mayRename(which) && known.insert(which).second) names.append(which);
  };
  if (table) {
    for (OdDbObjectId id : open<OdDbSymbolTable>((drawing.*table)())->newIterator()) {
      if (const auto record = open<OdDbSymbolTableRecord>(id)) add(record->getName());
    }
  } else {
    for (const auto& entry : open<OdDbDictionary>((drawing.*dictionary)(true))->entries()) add(entry.name);
  }
  return names;
}

OdResult RenamableKind::rename(const OdString& from, const OdString& to, OdDbObjectId* renamed) const {
  const OdDbDatabase& drawing = *curDatabase();
  if (!table) {
    const auto names = open<OdDbDictionary>((drawing.*dictionary)(true), OdDb::kForWrite);
    const OdDbObjectId id = names->getAt(from);
    if (renamed) *renamed = id;
    if (auto material = open<OdDbMaterial>(id, OdDb::kForWrite)) return material->setName(to);
    return names->setName(from, to);
  }
  const auto records = open<OdDbSymbolTable>((drawing.*table)());
  OdDbObjectIdArray ids{records->getAt(from)};
  if (ids.first().isNull()) return eKeyNotFound;
  if (table == &OdDbDatabase::getViewportTableId) {  // those of a configuration share its name
    ids.clear();
    for (OdDbObjectId id : records->newIterator()) {
      if (equalNoCase(open<OdDbSymbolTableRecord>(id)->getName(), from)) ids.append(id);
    }
  }
  if (renamed) *renamed = ids.first();
  for (OdDbObjectId id : ids) {
    auto record = open<OdDbSymbolTableRecord>(id, OdDb::kForWrite);
    if (!record) return record.status();
    const auto* block = castTo<OdDbBlockTableRecord>(record.get());
    const bool isReference = block && block->isFromExternalReference();
    if (OdResult result = isReference ? OdDbXRefMan::rename(id, to) : record->setName(to)) return result;
    if (block) renameInExtendedData(*record, to);
  }
  return eOk;
}

std::optional<OdArray<OdString>> freePlotStyleNames() {
  const RenamableKind& kind = *renamableKind(L"Plotstyle");
  const OdString sheet = getCurrentStyleSheetName();
  OdArray<OdString> names;
  if (sheet.empty() || !readPlotStyleNames(sheet, names)) return {};
  std::erase_if(names, [&](const OdString& name) { return !kind.mayRename(name) || kind.has(name); });
  return names;
}

void applyExtnamesCase(OdString& name) {
  if (shortVariable(L"EXTNAMES", 1) == 0) name.makeUpper();
}
