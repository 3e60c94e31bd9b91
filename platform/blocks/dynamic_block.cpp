#include "blocks/dynamic_block.h"

#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/followed_files.h"

static constexpr wchar_t parameters[] = L"ACAD_ENHANCEDBLOCK";

bool isDynamic(const OdDbBlockTableRecord& block) {
  auto extension = open<OdDbDictionary>(block.extensionDictionary());
  return extension && extension->has(parameters);
}

// The anonymous block of a changed reference refers to its definition. Blocks with names are definitions themselves,
// whatever data they have.
static OdDbObjectId definitionShownBy(const OdDbBlockTableRecord& block) {
  if (!block.isAnonymous()) return {};
  const OdResBufList mark = block.xData(L"AcDbBlockRepBTag");
  if (mark.empty() || mark.back().type != 1005) return {};
  const OdDbObjectId definition = block.database()->getOdDbObjectId(OdDbHandle(mark.back().text()));
  const auto original = open<OdDbBlockTableRecord>(definition);
  return original && isDynamic(*original) ? definition : OdDbObjectId();
}

OdDbDynBlockReference::OdDbDynBlockReference(const OdDbBlockReference* reference) {
  if (!reference) return;
  auto block = open<OdDbBlockTableRecord>(reference->blockTableRecord());
  if (!block) return;
  if (isDynamic(*block)) {
    definition_ = block->objectId();
    return;
  }
  definition_ = definitionShownBy(*block);
  if (definition_) anonymous_ = block->objectId();
}

OdDbDynBlockReference::OdDbDynBlockReference(OdDbObjectId reference)
    : OdDbDynBlockReference(open<OdDbBlockReference>(reference).get()) {}

OdDbObjectId insertedBlock(const OdDbBlockReference& reference) {
  const OdDbDynBlockReference dynamic(&reference);
  return dynamic.isDynamicBlock() ? dynamic.dynamicBlockTableRecord() : reference.blockTableRecord();
}

OdDbObjectIdArray shownByDynamicReferences(OdDbObjectId definition) {
  OdDbObjectIdArray shown;
  const auto block = open<OdDbBlockTableRecord>(definition);
  if (!block || !isDynamic(*block)) return shown;
  for (OdDbObjectId id : block->database()->getBlockTable()->newIterator()) {
    const auto each = open<OdDbBlockTableRecord>(id);
    if (definitionShownBy(*each) == definition) shown.append(id);
  }
  return shown;
}

OdDbObjectIdArray otherVersionsOf(OdDbObjectId block) {
  const OdDbObjectId original = definitionShownBy(*open<OdDbBlockTableRecord>(block));
  const OdDbObjectId definition = original ? original : block;
  OdDbObjectIdArray versions = shownByDynamicReferences(definition);
  versions.append(definition);
  versions.remove(block);
  return versions;
}

void makePlain(OdDbObjectId definition) {
  const auto block = open<OdDbBlockTableRecord>(definition, OdDb::kForWrite);
  block->setXData({{1001, noteOfImport}});
  if (const auto extension = open<OdDbDictionary>(block->extensionDictionary(), OdDb::kForWrite))
    extension->eraseAt(parameters);
}
