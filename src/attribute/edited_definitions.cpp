#include "attribute/edited_definitions.h"

#include "annotation/annotative.h"
#include "attribute/attribute_value.h"
#include "attribute/synchronize.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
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

// In each reference the attribute that belongs to the definition.
static OdDbObjectIdArray matchingAttributes(OdDbObjectId block, const EditedDefinition& edited) {
  OdDbObjectIdArray ids;
  if (edited.definition->isConstant()) return ids;
  for (OdDbObjectId referenceId : referencesWithAttributes(block)) {
    const auto reference = open<OdDbBlockReference>(referenceId);
    int earlier = 0;
    for (const OdDbAttribute* attribute : reference->attributes()) {
      if (attribute->tag() == edited.loadedTag && earlier++ == edited.occurrence) ids.append(attribute->objectId());
    }
  }
  return ids;
}

static void applyTo(OdDbObjectId id, const OdDbAttributeDefinition& definition) {
  const auto attribute = open<OdDbAttribute>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  const auto reference = open<OdDbBlockReference>(attribute ? attribute->ownerId() : OdDbObjectId());
  if (reference) applyDefinition(*attribute, definition, *reference);
}

void EditedDefinitions::load(OdDbObjectId block) {
  block_ = block;
  rows.clear(), removed_.clear();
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

void EditedDefinitions::apply(bool alsoReferences) {
  std::vector<std::pair<OdDbObjectIdArray, const EditedDefinition*>> changed;
  OdDbObjectIdArray gone;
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
  for (const EditedDefinition& row : removed_) gone.append(matchingAttributes(block_, row));

  const OdDbObjectIdArray definitions = definitionsIn(block_);
  for (size_t i = 0; i < definitions.size(); ++i) {
    const auto definition = open<OdDbAttributeDefinition>(definitions[i], OdDb::kForWrite, kOpenOnLockedLayer);
    if (i >= rows.size()) {
      definition->erase();
      continue;
    }
    if (!rows[i].changed && rows[i].loadedIndex == int(i)) continue;
    const bool hasOtherText = contentsOf(*definition) != contentsOf(*rows[i].definition);
    definition->copyFrom(rows[i].definition.get());
    if (hasOtherText) setTextField(*definition, rows[i].field);
    query<OdDbAnnotativeObjectPE>(definition.get())->setAnnotative(definition.get(), rows[i].isAnnotative);
  }
  kvedPostRegen(kRegenBlocks, {block_});
  if (alsoReferences) {
    for (const auto& [ids, row] : changed) {
      for (OdDbObjectId id : ids) applyTo(id, *row->definition);
    }
    for (OdDbObjectId id : gone) {
      if (const auto attribute = open<OdDbAttribute>(id, OdDb::kForWrite, kOpenOnLockedLayer)) attribute->erase();
    }
    for (OdDbObjectId id : isReordered ? referencesWithAttributes(block_) : OdDbObjectIdArray()) {
      reorderAttributes(*open<OdDbBlockReference>(id), order);
    }
  }
  load(block_);
}

// ---- Preview ----

DefinitionPreview::DefinitionPreview(OdDbObjectId block, const EditedDefinition& edited) {
  for (OdDbObjectId id : matchingAttributes(block, edited)) {
    kept_.push_back({id, std::make_unique<OdDbAttribute>(*open<OdDbAttribute>(id))});
  }
}

void DefinitionPreview::show(const OdDbAttributeDefinition& definition) {
  restore();
  for (const auto& [id, copy] : kept_) applyTo(id, definition);
  isShown_ = true;
}

void DefinitionPreview::restore() {
  if (!std::exchange(isShown_, false)) return;
  for (const auto& [id, copy] : kept_) {
    if (const auto attribute = open<OdDbAttribute>(id, OdDb::kForWrite, kOpenOnLockedLayer))
      attribute->copyFrom(copy.get());
  }
}
