#include "attribute/synchronize.h"

#include "annotation/annotative.h"
#include "attribute/attribute_value.h"
#include "attribute/reference_attributes.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "blocks/dynamic_block.h"
#include "core/short_list.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "editor/document.h"
#include "editor/output.h"
#include "entities/viewport.h"
#include "layer/layers.h"
#include "tables/text_fields.h"

// Keeps the user's layout of a multiline text: columns, line spacing and background.
static void keepLook(OdDbMText& lines, const OdDbMText& before) {
  int columns = 0;
  bool autoHeight = false;
  OdCmColor color;
  double scale = 0;
  before.getColumnType(columns);
  before.getColumnAutoHeight(autoHeight);
  before.getBackgroundFillColor(color);
  before.getBackgroundScaleFactor(scale);
  lines.setColumns(before.columns());
  lines.setColumnType(columns);
  lines.setColumnAutoHeight(autoHeight);
  lines.setHeight(before.height());
  lines.setFlowDirection(before.flowDirection());
  lines.setLineSpacingStyle(before.lineSpacingStyle());
  lines.setLineSpacingFactor(before.lineSpacingFactor());
  lines.setBackgroundFill(before.backgroundFillOn());
  lines.setUseBackgroundColor(before.useBackgroundColorOn());
  lines.setBackgroundFillColor(color);
  lines.setBackgroundScaleFactor(scale);
}

void applyDefinition(OdDbAttribute& attribute, const OdDbAttributeDefinition& definition,
                     const OdDbBlockReference& reference) {
  const OdString value = contentsOf(attribute);
  const FieldText field = textField(attribute);
  const auto before = linesOf(attribute);
  const OdString shown = before && !definition.isMTextAttributeDefinition() ? before->text() : value;
  fitToDefinition(attribute, definition, reference, shown);
  auto lines = linesOf(attribute);
  if (!lines) {
    if (!field.isEmpty()) setTextField(attribute, field);
    return;
  }
  if (before) keepLook(*lines, *before);
  lines->setContents(value);
  setLines(attribute, std::move(lines));
  if (!field.isEmpty()) setTextField(attribute, field);
}

void takeAnnotative(OdDbAttribute& attribute, bool isAnnotative) {
  if (getObjectIdAnnotative(attribute.ownerId()) || getObjectAnnotative(&attribute) == isAnnotative) return;
  query<OdDbAnnotativeObjectPE>(&attribute)->setAnnotative(&attribute, isAnnotative);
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

// The block itself, and the anonymous blocks that modified references of a dynamic block show.
static OdDbObjectIdArray blocksShownFor(OdDbObjectId block) {
  OdDbObjectIdArray blocks = shownByDynamicReferences(block);
  std::erase_if(blocks, [](OdDbObjectId id) { return !open<OdDbBlockTableRecord>(id)->hasAttributeDefinitions(); });
  if (open<OdDbBlockTableRecord>(block)) blocks.insert(blocks.begin(), block);
  return blocks;
}

// Skips objects on locked layers, except with `order`: the Block Attribute Manager changes them too.
static void synchronize(OdDbObjectId id, const OdDbObjectIdArray& definitionIds, const OdArray<OdString>* order,
                        std::set<OdString>& lost) {
  const OpenOptions how = order ? kOpenOnLockedLayer : kPlainOpen;
  const auto reference = open<OdDbBlockReference>(id, OdDb::kForWrite, how);
  if (!reference) return;
  OdDbObjectIdArray missing = definitionIds;
  for (OdDbObjectId attributeId : getBlockRefAttributeIds(*reference)) {
    const auto definition =
        open<OdDbAttributeDefinition>(takeDefinition(missing, open<OdDbAttribute>(attributeId)->tag()));
    const auto attribute = open<OdDbAttribute>(attributeId, OdDb::kForWrite, how);
    if (!attribute) continue;
    if (!definition) {
      if (!contentsOf(*attribute).empty()) lost.insert(attribute->tag());
      attribute->erase();
      continue;
    }
    applyDefinition(*attribute, *definition, *reference);
    takeAnnotative(*attribute, getObjectAnnotative(definition.get()));
  }
  for (OdDbObjectId definitionId : missing) {
    const auto definition = open<OdDbAttributeDefinition>(definitionId);
    auto made = std::make_unique<OdDbAttribute>();
    fitToDefinition(*made, *definition, *reference, definition->textString());
    const OdDbObjectId added = reference->appendAttribute(std::move(made));
    if (const auto attribute = open<OdDbAttribute>(added, OdDb::kForWrite, kOpenOnLockedLayer)) {
      takeScalesOfDefinition(*attribute, *definition);
      takeFieldOfDefinition(*attribute, *definition);
    }
  }
  if (order) reorderAttributes(*reference, *order);
}

void synchronizeReferences(OdDbObjectId block, bool inOrder) {
  // Collect all references first: after each change, finding them would search the whole drawing again.
  std::vector<std::pair<OdDbObjectId, OdDbObjectIdArray>> references;
  for (OdDbObjectId each : blocksShownFor(block)) {
    references.push_back({each, open<OdDbBlockTableRecord>(each)->getBlockReferenceIds()});
  }
  std::set<OdString> lost;
  for (const auto& [each, ids] : references) {
    const OdDbObjectIdArray definitions = collectPromptedAttributeDefinitionIds(each);
    OdArray<OdString> order;
    for (OdDbObjectId id : definitions) {
      order.append(open<OdDbAttributeDefinition>(id)->tag().upper());
    }
    for (OdDbObjectId id : ids) synchronize(id, definitions, inOrder ? &order : nullptr, lost);
  }
  printNames(Text{0, L"\nAttributes and their values removed: %s"}, lost);
}

OdDbObjectIdArray referencesWithAttributes(OdDbObjectId block) {
  OdDbObjectIdArray references;
  for (OdDbObjectId id : blocksShownFor(block)) {
    references.append(open<OdDbBlockTableRecord>(id)->getBlockReferenceIds());
  }
  return references;
}
