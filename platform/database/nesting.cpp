#include "database/nesting.h"

#include <unordered_set>

#include "core/translation.h"
#include "database/block_record.h"
#include "database/id_mapping.h"

bool usesBlock(OdDbObjectId block, std::wstring_view name) {
  std::vector<OdDbObjectId> blocks{block};
  std::unordered_set<OdDbObjectId> seen{block};
  for (size_t i = 0; i < blocks.size(); ++i) {
    const auto outer = open<OdDbBlockTableRecord>(blocks[i]);
    if (!outer) continue;
    for (OdDbObjectId id : outer->newIterator()) {
      const OdDbObjectId used = OpenedObject(id, OdDb::kForRead).object()->blockTableRecord();
      const auto inner = open<OdDbBlockTableRecord>(used);
      if (inner && equalNoCase(inner->getName(), name)) return true;
      if (inner && seen.insert(used).second) blocks.push_back(used);
    }
  }
  return false;
}

// Nesting depth of a block. Layouts count as one level, whatever they contain.
static int levelsIn(OdDbObjectId id, std::unordered_map<OdDbObjectId, int>& known) {
  const auto [at, isNew] = known.emplace(id, 1);
  const auto block = open<OdDbBlockTableRecord>(id);
  if (!isNew || !block || block->isLayout()) return at->second;
  int levels = 1;
  for (OdDbObjectId entity : block->newIterator()) {
    const OdDbObjectId shown = OpenedObject(entity, OdDb::kForRead).object()->blockTableRecord();
    if (shown) levels = std::max(levels, 1 + levelsIn(shown, known));
  }
  return known[id] = levels;
}

bool refuseDeepNesting(const OdDbIdMapping& came, OdDbObjectId owner) {
  OdDbObjectIdArray blocks{owner};
  for (const OdDbIdPair& pair : came)
    if (pair.isCloned && pair.value.objectClass() == OdDbBlockTableRecord::desc()) blocks.append(pair.value);
  if (const auto block = open<OdDbBlockTableRecord>(owner))
    for (OdDbObjectId id : block->getBlockReferenceIds(false)) blocks.append(open<OdDbObject>(id)->ownerId());
  std::unordered_map<OdDbObjectId, int> known;
  if (std::ranges::all_of(blocks, [&](OdDbObjectId id) { return levelsIn(id, known) <= mostLevels; })) return false;
  kvutPrintf(Text{0, L"\nBlocks cannot be nested more than %d levels deep."}, mostLevels);
  return true;
}
