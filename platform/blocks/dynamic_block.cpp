#include "blocks/dynamic_block.h"

#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/files/bit_input.h"
#include "database/followed_files.h"
#include "database/own_groups.h"
#include "database/proxy.h"

static constexpr wchar_t parameters[] = L"ACAD_ENHANCEDBLOCK";

bool isDynamic(const OdDbBlockTableRecord& block) {
  auto extension = open<OdDbDictionary>(block.extensionDictionary());
  return extension && extension->has(parameters);
}

// Reads the position of a grip from its data in a .dwg file since 2007, which stores texts separately: the value that
// the grip has as a node of the evaluation graph, numbers of the element and of two nodes, the position.
static OdGePoint3d positionInBits(const std::string& bits) {
  BitInput data(bits, 0, 8 * bits.size());
  for (int i = 0; i < 3; ++i) data.shortInt32();
  const int valueType = data.shortInt16();
  if (valueType == 40) data.shortReal();
  if (valueType == 10 || valueType == 11) data.skip(valueType == 10 ? 128 : 192);
  if (valueType == 70) data.shortInt16();
  if (valueType == 90) data.shortInt32();
  for (int i = 0; i < 6; ++i) data.shortInt32();
  double axes[3];
  data.shortPoint(axes);
  return data.isOverrun() ? OdGePoint3d(NAN, 0, 0) : OdGePoint3d(axes[0], axes[1], axes[2]);
}

static std::optional<OdGePoint3d> positionOfGrip(OdDbObjectId node) {
  const auto object = open<OdDbObject>(node);
  const ProxyHolder* proxy = object ? ProxyHolder::of(*object) : nullptr;
  if (!proxy) return {};
  const ProxyContent& content = proxy->proxyContent();
  if (!(content.standsFor.empty() ? content.dxfName : content.standsFor).ends_with(L"GRIP")) return {};
  std::string bits;
  bool hasTextsApart = false;
  for (const OdResBuf& item : content.groups) {
    if (item.type == numberOfOwnGroup(1010)) return item.point();
    hasTextsApart |= item.type == 162 || item.type == 96;
    const auto* bytes = item.type == 310 ? std::get_if<std::vector<uint8_t>>(&item.value) : nullptr;
    if (bytes) bits.append(bytes->begin(), bytes->end());
  }
  const OdGePoint3d position = hasTextsApart ? positionInBits(bits) : OdGePoint3d(NAN, 0, 0);
  return std::isfinite(position.x + position.y + position.z) ? std::optional(position) : std::nullopt;
}

OdGePoint3dArray gripsOfDynamicBlock(OdDbObjectId definition) {
  OdGePoint3dArray grips;
  const auto block = open<OdDbBlockTableRecord>(definition);
  const auto extension = open<OdDbDictionary>(block ? block->extensionDictionary() : OdDbObjectId());
  const auto graph = open<OdDbObject>(extension ? extension->getAt(parameters) : OdDbObjectId());
  const ProxyHolder* nodes = graph ? ProxyHolder::of(*graph) : nullptr;
  if (!nodes) return grips;
  for (const OdResBuf& item : nodes->proxyContent().groups) {
    if (item.type != 360) continue;
    OdDbObjectId node;
    const auto position = positionOfGrip(node.setFromOldId(item.name().word[0]));
    if (position && !grips.contains(*position)) grips.append(*position);
  }
  return grips;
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
