#include "attribute/synchronize.h"

#include "annotation/annotative.h"
#include "attribute/attribute_value.h"
#include "block/reference_attributes.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "tables/text_fields.h"

void applyDefinition(OdDbAttribute& attribute, const OdDbAttributeDefinition& definition,
                     const OdDbBlockReference& reference) {
  const OdString value = contentsOf(attribute);
  const FieldText field = textField(attribute);
  const auto before = linesOf(attribute);
  attribute.setAttributeFromBlock(&definition, reference.blockTransform());
  auto lines = linesOf(attribute);
  if (!lines) {
    attribute.setTextString(before ? before->text() : value);
    return field.isEmpty() ? void() : setTextField(attribute, field);
  }
  if (before) {  // as the user has laid it out
    lines->setColumns(before->columns());
    lines->setLineSpacingStyle(before->lineSpacingStyle()), lines->setLineSpacingFactor(before->lineSpacingFactor());
    lines->setBackgroundFill(before->backgroundFillOn());
  }
  lines->setContents(value);
  setLines(attribute, std::move(lines));
  if (!field.isEmpty()) setTextField(attribute, field);
}

void reorderAttributes(const OdDbBlockReference& reference, const OdArray<OdString>& tags) {
  const OdDbObjectIdArray ids = getBlockRefAttributeIds(reference);
  struct Kept {
    std::unique_ptr<OdDbAttribute> copy;
    FieldText field;
    size_t place;
  };
  std::vector<Kept> rest, arranged;
  for (const OdDbAttribute* attribute : reference.attributes()) {
    rest.push_back({std::make_unique<OdDbAttribute>(*attribute), textField(*attribute), rest.size()});
  }
  for (const OdString& tag : tags) {
    const auto found = std::ranges::find_if(rest, [&](const Kept& kept) { return equalNoCase(kept.copy->tag(), tag); });
    if (found == rest.end()) continue;
    arranged.push_back(std::move(*found));
    rest.erase(found);
  }
  std::ranges::move(rest, std::back_inserter(arranged));
  for (size_t i = 0; i < arranged.size(); ++i) {
    const auto attribute = open<OdDbAttribute>(ids[i], OdDb::kForWrite, kOpenOnLockedLayer);
    const Kept& kept = arranged[i];
    if (!attribute || kept.place == i) continue;
    attribute->copyFrom(kept.copy.get());
    setTextField(*attribute, kept.field);
  }
}

// What lies on a locked layer stays as it is, unless the manager does it, which opens all layers.
static void synchronize(OdDbObjectId id, const OdDbObjectIdArray& definitionIds, const OdArray<OdString>* order) {
  const OpenOptions how = order ? kOpenOnLockedLayer : kPlainOpen;
  const auto reference = open<OdDbBlockReference>(id, OdDb::kForWrite, how);
  if (!reference) return;
  OdDbObjectIdArray missing = definitionIds;
  for (OdDbObjectId attributeId : getBlockRefAttributeIds(*reference)) {
    const OdString tag = open<OdDbAttribute>(attributeId)->tag();
    const auto match = std::ranges::find_if(missing, [&](OdDbObjectId definition) {
      return equalNoCase(open<OdDbAttributeDefinition>(definition)->tag(), tag);
    });
    const auto attribute = open<OdDbAttribute>(attributeId, OdDb::kForWrite, how);
    if (match == missing.end()) {
      if (attribute) attribute->erase();
      continue;
    }
    if (attribute) applyDefinition(*attribute, *open<OdDbAttributeDefinition>(*match), *reference);
    missing.erase(match);
  }
  for (OdDbObjectId definitionId : missing) {
    const auto definition = open<OdDbAttributeDefinition>(definitionId);
    auto made = std::make_unique<OdDbAttribute>();
    made->setAttributeFromBlock(definition.get(), reference->blockTransform());
    const OdDbObjectId added = reference->appendAttribute(std::move(made));
    if (const auto attribute = open<OdDbAttribute>(added, OdDb::kForWrite, kOpenOnLockedLayer)) {
      oddbCopyAnnotative(attribute.get(), definition.get());
      takeFieldOfDefinition(*attribute, *definition);
    }
  }
  if (order) reorderAttributes(*reference, *order);
}

void synchronizeReferences(OdDbObjectId block, bool inOrder) {
  const OdDbObjectIdArray definitions = collectPromptedAttributeDefinitionIds(block);
  OdArray<OdString> order;
  for (OdDbObjectId id : definitions) order.append(open<OdDbAttributeDefinition>(id)->tag());
  for (OdDbObjectId id : referencesWithAttributes(block)) synchronize(id, definitions, inOrder ? &order : nullptr);
}

OdDbObjectIdArray referencesWithAttributes(OdDbObjectId id) {
  const auto block = open<OdDbBlockTableRecord>(id);
  return block ? block->getBlockReferenceIds() : OdDbObjectIdArray();
}
