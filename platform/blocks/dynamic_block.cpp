#include "blocks/dynamic_block.h"

#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"

static bool isDefinition(const OdDbBlockTableRecord& block) {
  auto extension = open<OdDbDictionary>(block.extensionDictionary());
  return extension && extension->has(L"ACAD_ENHANCEDBLOCK");
}

OdDbDynBlockReference::OdDbDynBlockReference(const OdDbBlockReference* reference) {
  if (!reference) return;
  auto block = open<OdDbBlockTableRecord>(reference->blockTableRecord());
  if (!block) return;
  if (isDefinition(*block)) {
    definition_ = block->objectId();
    return;
  }
  // What a changed reference shows names its definition.
  const OdResBufList mark = block->xData(L"AcDbBlockRepBTag");
  if (mark.empty() || mark.back().type != 1005) return;
  const OdDbObjectId definition = block->database()->getOdDbObjectId(OdDbHandle(mark.back().text()));
  auto original = open<OdDbBlockTableRecord>(definition);
  if (!original || !isDefinition(*original)) return;
  definition_ = definition;
  anonymous_ = block->objectId();
}

OdDbDynBlockReference::OdDbDynBlockReference(OdDbObjectId reference)
    : OdDbDynBlockReference(open<OdDbBlockReference>(reference).get()) {}

OdResult OdDbUpdateDynamicBlockReference(OdDbObjectId, bool) { return eNotApplicable; }

OdGePoint3dArray kvedGetDynBlockRefGrips(OdDbObjectId) { return {}; }
