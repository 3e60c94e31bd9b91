#include "prompts/block_names.h"

#include <algorithm>

#include "core/guid.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/styles/dimension_settings.h"
#include "database/symbol_names.h"
#include "editor/document.h"
#include "prompts/prompts.h"

const wchar_t* const predefBlocks[6] = {L"_DetailCallout", L"_TagBox",  L"_TagCircle",
                                        L"_TagHexagon",    L"_TagSlot", L"_TagTriangle"};

bool isNotReservedBlockName(std::wstring_view name) {
  const auto isName = [&](const wchar_t* reserved) { return *reserved && equalNoCase(name, reserved); };
  return std::ranges::none_of(arrowheadBlocks, isName) && std::ranges::none_of(predefBlocks, isName);
}

BlockNameFault checkBlockName(const OdString& typed) {
  const OdString name = OdString(typed).trim();
  if (name.empty()) return BlockNameFault::kEmpty;
  const bool hasLongNames = shortVariable(L"EXTNAMES") != 0;
  if (name.length() > (hasLongNames ? 255 : 32)) return BlockNameFault::kTooLong;
  return hasBadLetters(name, hasLongNames ? L"" : L"()^~#%&+@") ? BlockNameFault::kInvalidCharacters
                                                                : BlockNameFault::kNone;
}

bool isValidBlockName(std::wstring_view name) { return !name.empty() && !hasBadLetters(name); }

OdDbObjectId findBlockRecordId(std::wstring_view name) {
  const OdDbDatabase* drawing = curDatabase();
  return drawing && !name.empty() ? drawing->getBlockTable()->getAt(name) : OdDbObjectId();
}

bool isExternalReferenceBlockName(std::wstring_view name) {
  const auto block = open<OdDbBlockTableRecord>(findBlockRecordId(name));
  return block && belongsToReference(*block);
}

void refuseBlock(const OdString& name, const Text& unknown) {
  if (isExternalReferenceBlockName(name))
    refuseAnswer(dependentBlock);
  else
    refuseAnswer(unknown, name);
}

int countBlockReferences(OdDbObjectId id) {
  const auto block = open<OdDbBlockTableRecord>(id);
  return block ? block->getBlockReferenceIds().length() : 0;
}

OdArray<OdString> collectOrdinaryBlockNames() {
  OdArray<OdString> names;
  const OdDbDatabase* drawing = curDatabase();
  if (!drawing) return names;
  for (OdDbObjectId id : drawing->getBlockTable()->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(id);
    if (block->isOrdinary()) names.append(block->getName());
  }
  std::ranges::stable_partition(names, isNotReservedBlockName);  // list the user's own blocks first
  return names;
}

OdString getInsName() {
  const OdString name = textVariable(L"INSNAME");
  return name;
}

void setInsName(const OdString& name, bool exploded) {
  if (isValidBlockName(name)) lmutads::setVar(L"INSNAME", exploded ? OdString(L"*" + name) : name);
}
void setInsFile(const OdString& path) { lmutads::setVar(L"INSNAME", OdString(L"*" + path)); }

OdString makeGuidBlockName() { return newGuid(); }
