#include "attribute/edited_definitions.h"

#include "annotation/annotative.h"
#include "attribute/attribute_value.h"
#include "attribute/synchronize.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "blocks/dynamic_block.h"
#include "database/block_record.h"
#include "editor/output.h"
#include "tables/text_fields.h"

static OdDbObjectIdArray definitionsIn(OdDbObjectId id) {
  OdDbObjectIdArray ids;
  const auto block = open<OdDbBlockTableRecord>(id);
  for (OdDbObjectId entity : block->newIterator()) {
    if (open<OdDbAttributeDefinition>(entity)) ids.append(entity);
  }
  return ids;
}

static OdDbObjectId findDefinition(OdDbObjectId block, const EditedDefinition& edited) {
  int earlier = 0;
  for (OdDbObjectId id : definitionsIn(block)) {
    const auto definition = open<OdDbAttributeDefinition>(id);
    if (definition->tag() != edited.loadedTag || definition->isConstant() != edited.definition->isConstant()) continue;
    if (earlier++ == edited.occurrence) return id;
  }
  return {};
}

// Transformation of a definition between two blocks. Modified references of a dynamic block show an anonymous block of
// their own, where the definition may be placed differently.
static OdGeMatrix3d transformBetween(OdDbObjectId from, OdDbObjectId to) {
  const auto frame = [](OdDbObjectId id) {
    const auto text = open<OdDbAttributeDefinition>(id);
    if (!text) return OdGeMatrix3d();
    const OdGePoint3d held = text->isDefaultAlignment() ? text->position() : text->alignmentPoint();
    return OdGeMatrix3d::translation(held.asVector()) * OdGeMatrix3d::planeToWorld(text->normal()) *
           OdGeMatrix3d::rotation(text->rotation(), OdGeVector3d::kZAxis);
  };
  return from && to ? frame(to) * frame(from).inverse() : OdGeMatrix3d();
}

// Finds the attribute of this definition in each reference.
static std::vector<MatchingAttribute> matchingAttributes(OdDbObjectId block, const EditedDefinition& edited) {
  std::vector<MatchingAttribute> found;
  if (edited.definition->isConstant()) return found;
  std::map<OdDbObjectId, OdGeMatrix3d> transforms{{block, {}}};
  for (OdDbObjectId referenceId : referencesWithAttributes(block)) {
    const auto reference = open<OdDbBlockReference>(referenceId);
    const OdDbObjectId shown = reference->blockTableRecord();
    if (!transforms.contains(shown))
      transforms[shown] = transformBetween(findDefinition(block, edited), findDefinition(shown, edited));
    int earlier = 0;
    for (const OdDbAttribute* attribute : reference->attributes()) {
      if (attribute->tag() == edited.loadedTag && earlier++ == edited.occurrence) {
        found.push_back({attribute->objectId(), transforms[shown]});
      }
    }
  }
  return found;
}

static Opened<OdDbAttribute> applyTo(const MatchingAttribute& match, const OdDbAttributeDefinition& definition) {
  auto attribute = open<OdDbAttribute>(match.id, OdDb::kForWrite, kOpenOnLockedLayer);
  const auto reference = open<OdDbBlockReference>(attribute ? attribute->ownerId() : OdDbObjectId());
  if (!reference) return {};
  OdDbAttributeDefinition there = definition;
  there.transformBy(match.transform);
  applyDefinition(*attribute, there, *reference);
  return attribute;
}

void EditedDefinitions::load(OdDbObjectId block) {
  block_ = block;
  rows.clear();
  removed_.clear();
  for (OdDbObjectId id : definitionsIn(block)) {
    const auto definition = open<OdDbAttributeDefinition>(id);
    const auto isSame = [&](const EditedDefinition& row) {
      return row.loadedTag == definition->tag() && !row.definition->isConstant();
    };
    const int occurrence = definition->isConstant() ? 0 : int(std::ranges::count_if(rows, isSame));
    rows.push_back({std::make_shared<OdDbAttributeDefinition>(*definition), textField(*definition),
                    getObjectAnnotative(definition.get()), false, definition->tag(), occurrence, int(rows.size()),
                    definition->isMTextAttributeDefinition()});
  }
}

bool EditedDefinitions::hasChanges() const {
  for (size_t i = 0; i < rows.size(); ++i) {
    if (rows[i].changed || rows[i].loadedIndex != int(i)) return true;
  }
  return !removed_.empty();
}

void EditedDefinitions::remove(size_t row) {
  removed_.push_back(rows[row]);
  rows.erase(rows.begin() + std::ptrdiff_t(row));
}

// A definition that remains in the block, with its transformation from the edited block.
struct EditedDefinitions::Stored {
  const EditedDefinition* row;
  OdDbObjectId id;
  OdGeMatrix3d transform;
};

std::vector<EditedDefinitions::Stored> EditedDefinitions::storedIn(OdDbObjectId block, OdDbObjectIdArray& ids) const {
  std::vector<Stored> stored;
  const OdDbObjectIdArray all = definitionsIn(block);
  const auto add = [&](const EditedDefinition& row, bool isGone) {
    const OdDbObjectId id = block == block_ ? all[row.loadedIndex] : findDefinition(block, row);
    if (!id) return;
    ids.append(id);
    if (!isGone)
      stored.push_back(
          {&row, id, block == block_ ? OdGeMatrix3d() : transformBetween(findDefinition(block_, row), id)});
  };
  for (const EditedDefinition& row : rows) add(row, false);
  for (const EditedDefinition& row : removed_) add(row, true);
  std::ranges::sort(ids, {}, [&](OdDbObjectId id) { return all.find(id); });
  return stored;
}

static void write(OdDbAttributeDefinition& definition, const EditedDefinition& row, const OdGeMatrix3d& transform) {
  const bool hasOtherText = contentsOf(definition) != contentsOf(*row.definition);
  definition.copyFrom(row.definition.get());
  definition.transformBy(transform);
  if (hasOtherText) {
    setTextField(definition, row.field);
    takeTypedField(definition);
  }
  query<OdDbAnnotativeObjectPE>(&definition)->setAnnotative(&definition, row.isAnnotative);
}

void EditedDefinitions::apply(bool alsoReferences) {
  std::vector<std::pair<std::vector<MatchingAttribute>, const EditedDefinition*>> changed;
  std::vector<MatchingAttribute> gone;
  OdArray<OdString> order;
  bool isReordered = false;
  int last = -1;
  for (const EditedDefinition& row : rows) {
    if (row.definition->isConstant()) continue;
    if (row.changed) changed.push_back({matchingAttributes(block_, row), &row});
    order.append(row.definition->tag());
    isReordered |= row.loadedIndex < last;
    last = row.loadedIndex;
  }
  for (const EditedDefinition& row : removed_)
    std::ranges::move(matchingAttributes(block_, row), std::back_inserter(gone));

  struct Block {
    OdDbObjectIdArray ids;
    std::vector<Stored> stored;
  };
  std::vector<Block> blocks;
  OdDbObjectIdArray shown = shownByDynamicReferences(block_);
  shown.insert(shown.begin(), block_);
  for (OdDbObjectId id : shown) {
    Block& block = blocks.emplace_back();
    block.stored = storedIn(id, block.ids);
  }
  for (const auto& [ids, stored] : blocks) {
    for (size_t i = 0; i < ids.size(); ++i) {
      if (i < stored.size() && !stored[i].row->changed && stored[i].id == ids[i]) continue;
      const auto definition = open<OdDbAttributeDefinition>(ids[i], OdDb::kForWrite, kOpenOnLockedLayer);
      if (i < stored.size())
        write(*definition, *stored[i].row, stored[i].transform);
      else
        definition->erase();
    }
  }
  kvedPostRegen(kRegenBlocks, shown);
  if (alsoReferences) {
    for (const auto& [matches, row] : changed) {
      for (const MatchingAttribute& match : matches) {
        if (const auto attribute = applyTo(match, *row->definition)) takeAnnotative(*attribute, row->isAnnotative);
      }
    }
    for (const MatchingAttribute& match : gone)
      if (const auto attribute = open<OdDbAttribute>(match.id, OdDb::kForWrite, kOpenOnLockedLayer)) attribute->erase();
    for (OdDbObjectId id : isReordered ? referencesWithAttributes(block_) : OdDbObjectIdArray()) {
      reorderAttributes(*open<OdDbBlockReference>(id), order);
    }
  }
  load(block_);
}

// ---- Preview ----

DefinitionPreview::DefinitionPreview(OdDbObjectId block, const EditedDefinition& edited) {
  for (const MatchingAttribute& match : matchingAttributes(block, edited)) {
    kept_.push_back({match, std::make_unique<OdDbAttribute>(*open<OdDbAttribute>(match.id))});
  }
}

void DefinitionPreview::show(const OdDbAttributeDefinition& definition) {
  restore();
  for (const auto& [match, copy] : kept_) applyTo(match, definition);
  isShown_ = true;
}

void DefinitionPreview::restore() {
  if (!std::exchange(isShown_, false)) return;
  for (const auto& [match, copy] : kept_) {
    if (const auto attribute = open<OdDbAttribute>(match.id, OdDb::kForWrite, kOpenOnLockedLayer))
      attribute->copyFrom(copy.get());
  }
}
