/*
 * Looks up, reads, redefines, erases and inserts block definitions of one database. Functions that
 * take a name turn it into an id first, and an unknown name, an empty name or a missing database
 * ends in a null id that the callers test for. Changes to several objects run in a transaction
 * that is ended after the last step has succeeded; an early return skips end(), and the promise to
 * leave the drawing unchanged rests on that. The functions that fill a block announce its new
 * contents after the transaction has ended.
 */
#include "services/block_definitions.h"

#include "annotation/annotative.h"
#include "annotation/followers.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "blocks/dynamic_block.h"
#include "core/path.h"
#include "core/units.h"
#include "database/block_record.h"
#include "database/files/drawing_files.h"
#include "database/group.h"
#include "database/id_mapping.h"
#include "database/transactions.h"
#include "editor/coordinates.h"
#include "entities/spatial_index.h"

// ---- Finding blocks

Opened<OdDbBlockTableRecord> BlockDefinitionHelper::openBlock(std::wstring_view name, OdDb::OpenMode mode) const {
  return open<OdDbBlockTableRecord>(findBlockId(name), mode);
}

OdDbObjectId BlockDefinitionHelper::findBlockId(std::wstring_view name) const {
  // Tests the database first, so the functions that go through here also work on a helper without
  // one.
  return database_ && !name.empty() ? database_->getBlockTable()->getAt(name) : OdDbObjectId();
}

OdDbObjectId BlockDefinitionHelper::paperSpaceId(int index) const {
  return findBlockId(index < 0 ? OdString(L"*Paper_Space") : formatText(L"*Paper_Space%d", index));
}

OdDbObjectId BlockDefinitionHelper::currentSpaceId() const {
  return database_ ? database_->currentSpaceId() : OdDbObjectId();
}

OdString BlockDefinitionHelper::blockName(OdDbObjectId id) const {
  const auto block = open<OdDbBlockTableRecord>(id);
  return block ? block->getName() : OdString();
}

static bool appendAll(IdIterator found, OdDbObjectIdArray& ids) {
  // The caller's list may already contain ids, so growth is what tells whether something was
  // found.
  const size_t before = ids.size();
  for (OdDbObjectId id : found) ids.append(id);
  return ids.size() > before;
}

bool BlockDefinitionHelper::collectBlockIds(OdDbObjectIdArray& ids) const {
  return database_ && appendAll(database_->getBlockTable()->newIterator(), ids);
}

bool BlockDefinitionHelper::collectBlockEntities(std::wstring_view name, OdDbObjectIdArray& ids) const {
  const auto block = openBlock(name);
  // An empty block gives false just like an unknown name; copyBlockContents() relies on this to
  // have at least one id to clone.
  return block && appendAll(block->newIterator(), ids);
}

bool BlockDefinitionHelper::getBlockExtents(std::wstring_view name, OdGeExtents3d& extents) const {
  const OdGeExtents3d box = extentsOf(findBlockId(name));
  // The caller's extents stay as they were if the block is unknown or has nothing with a size.
  if (box.isValid()) extents = box;
  return box.isValid();
}

// ---- Units and properties

const wchar_t* BlockDefinitionHelper::unitName(int unit) {
  // Ordered by the number of the unit, starting at 1: 1 is "in", 4 is "mm", 20 is "parsec".
  // unitFactor() hands these spellings to kvutCvUnit, so they have to be names that it knows.
  static constexpr const wchar_t* names[] = {
      L"in",       L"ft", L"mi",     L"mm", L"cm",  L"m",  L"km",        L"microinch", L"mil",        L"yd",
      L"Angstrom", L"nm", L"micron", L"dm", L"dam", L"hm", L"gigameter", L"au",        L"light_year", L"parsec"};
  // Units out of range, including 0 for a block without a unit, give "Unknown".
  return unit >= 1 && unit <= int(std::size(names)) ? names[unit - 1] : L"Unknown";
}

bool BlockDefinitionHelper::unitFactor(int from, int to, double& factor) {
  // Converting the value 1 yields the factor itself: from 6 (m) to 4 (mm) it is 1000.
  return kvutCvUnit(1, unitName(from), unitName(to), factor) == RTNORM;
}

bool BlockDefinitionHelper::blockUnitFactor(std::wstring_view from, std::wstring_view to, double& factor) const {
  return blockUnitFactorById(findBlockId(from), findBlockId(to), factor);
}

bool BlockDefinitionHelper::blockUnitFactorById(OdDbObjectId from, OdDbObjectId to, double& factor) {
  BlockDefProps first, second;
  // Stops at the first block that can't be read, in which case factor isn't touched.
  return readBlockPropsById(from, first) && readBlockPropsById(to, second) &&
         unitFactor(first.insertUnits, second.insertUnits, factor);
}

bool BlockDefinitionHelper::readBlockProps(std::wstring_view name, BlockDefProps& props) const {
  // readBlockPropsById() overwrites the whole structure, so the caller's origin is saved and put
  // back.
  const OdGePoint3d origin = props.origin;
  const bool found = readBlockPropsById(findBlockId(name), props);
  props.origin = origin;
  return found;
}

bool BlockDefinitionHelper::readBlockPropsById(OdDbObjectId id, BlockDefProps& props) {
  const auto block = open<OdDbBlockTableRecord>(id);
  // The values follow the order of the fields in BlockDefProps, and the last one sets the origin
  // to 0,0,0. If the block can't be opened, props keeps its old values.
  if (block)
    props = {block->comments(), block->blockInsertUnits(), block->explodable(), block->blockScaling() == 1, {}};
  return bool(block);
}

// Leaves out the origin because the callers treat it differently: writing by id skips an origin of
// 0,0,0, the others write it as it is.
static void describe(OdDbBlockTableRecord& block, const BlockDefProps& props) {
  block.setComments(props.description);
  block.setBlockInsertUnits(props.insertUnits);
  block.setExplodable(props.explodable);
  block.setBlockScaling(props.scaleUniformly);
}

bool BlockDefinitionHelper::writeBlockProps(std::wstring_view name, const BlockDefProps& props) const {
  const auto block = openBlock(name, OdDb::kForWrite);
  if (!block) return false;
  describe(*block, props);
  block->setOrigin(props.origin);
  return true;
}

bool BlockDefinitionHelper::writeBlockPropsById(OdDbObjectId id, const BlockDefProps& props) {
  const auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  if (!block) return false;
  describe(*block, props);
  // Reading by id gives 0,0,0, so properties that were read by id, changed and written back don't
  // move the base point.
  if (!props.origin.isEqualTo({})) block->setOrigin(props.origin);
  return true;
}

bool BlockDefinitionHelper::setBlockOrigin(std::wstring_view name, const OdGePoint3d& origin) const {
  const auto block = openBlock(name, OdDb::kForWrite);
  if (block) block->setOrigin(origin);
  return bool(block);
}

// ---- Erasing

bool BlockDefinitionHelper::eraseBlock(std::wstring_view name) const {
  Transaction transaction(database_);
  const auto block = openBlock(name, OdDb::kForWrite);
  // Leaving before end() here and below gives up the whole operation, so a block doesn't lose just
  // some of its references.
  if (!block || block->isLayout() || block->isFromOverlayReference()) return false;
  for (OdDbObjectId id : block->getBlockReferenceIds()) {
    // References on locked layers are erased too; otherwise one of them would make the function
    // fail.
    const auto reference = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!reference || reference->erase() != eOk) return false;
  }
  if (block->erase() != eOk) return false;
  transaction.end();
  return true;
}

// Keeps the block record and its id, so existing references show whatever is put into the block
// next. Layouts are accepted here, unlike in eraseBlock().
bool BlockDefinitionHelper::clearBlock(std::wstring_view name) const {
  Transaction transaction(database_);
  const auto block = openBlock(name, OdDb::kForWrite);
  if (!block) return false;
  // Has to run while the block still has its entities.
  eraseGroupsIn(*block);
  for (OdDbObjectId id : block->newIterator()) {
    const auto entity = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!entity || entity->erase() != eOk) return false;
  }
  transaction.end();
  return true;
}

// ---- Creating and filling

bool BlockDefinitionHelper::transformClones(const OdDbIdMapping& mapping, const OdGeMatrix3d& transform) const {
  // Succeeds without opening the clones, which is the usual case when the units are equal.
  if (transform == OdGeMatrix3d::kIdentity) return true;
  if (!database_) return false;
  Transaction transaction(database_);
  for (OdDbObjectId id : mapping.primaryClones()) {
    const OpenedObject clone(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!clone.object()) return false;
    // Clones that aren't entities have no position and are passed over.
    auto* entity = castTo<OdDbEntity>(clone.object());
    if (entity && entity->transformBy(transform) != eOk) return false;
  }
  transaction.end();
  return true;
}

bool BlockDefinitionHelper::cloneInto(OdDbObjectId block, const OdDbObjectIdArray& ids,
                                      const OdGeMatrix3d& transform) const {
  OdDbIdMapping mapping;
  // The first id decides for all of them, so ids must not be empty and must come from one
  // database. Objects of another drawing need wblockCloneObjects(), which also brings along what
  // they refer to.
  const OdResult result = ids.first().database() == database_ ? database_->deepCloneObjects(ids, block, mapping)
                                                              : database_->wblockCloneObjects(ids, block, mapping);
  return result == eOk && transformClones(mapping, transform);
}

Opened<OdDbBlockTableRecord> BlockDefinitionHelper::openForContents(const OdString& name, const BlockDefProps& props,
                                                                    bool eraseReferences) const {
  // With eraseReferences the old record goes, and the lookup below leads to a new one with a new
  // id. Without it the record is emptied and used again.
  if (findBlockId(name) && !(eraseReferences ? eraseBlock(name) : clearBlock(name))) return {};
  auto block = openBlock(name, OdDb::kForWrite);
  if (!block) {
    auto made = std::make_unique<OdDbBlockTableRecord>();
    if (made->setName(name) == eOk) block = database_->getBlockTable(OdDb::kForWrite)->add(std::move(made));
  }
  // A layout may have been emptied by clearBlock() before it is refused here, so the caller has to
  // return without ending its own transaction.
  if (!block || block->isLayout()) return {};
  describe(*block, props);
  block->setOrigin(props.origin);
  return block;
}

static void finish(Transaction& transaction, OdDbObjectId block) {
  // Belongs to the transaction, while contentsChanged() follows its end and so sees the finished
  // block.
  makePlain(block);
  transaction.end();
  contentsChanged(block);
}

OdDbObjectId BlockDefinitionHelper::createBlockFromEntities(const OdString& name, OdDbEntityArray entities,
                                                            const BlockDefProps& props, bool eraseReferences) const {
  if (!database_ || name.empty() || entities.isEmpty()) return {};
  Transaction transaction(database_);
  const auto block = openForContents(name, props, eraseReferences);
  if (!block) return {};
  for (auto& entity : entities) {
    // The entities are moved out of the array, which was passed by value. Null entries are
    // skipped.
    if (entity) block->appendOdDbEntity(std::move(entity));
  }
  finish(transaction, block->objectId());
  return block->objectId();
}

OdDbObjectId BlockDefinitionHelper::createBlockFromIds(const OdString& name, const OdDbObjectIdArray& ids,
                                                       const BlockDefProps& props, bool eraseReferences) const {
  if (!database_ || name.empty() || ids.isEmpty()) return {};
  // Grouped by owner because each owner can have its own unit, and so its own scale factor.
  std::map<OdDbObjectId, OdDbObjectIdArray> byOwner;
  for (OdDbObjectId id : ids) {
    // Ids that can't be opened as entities are left out without an error.
    if (const auto entity = open<OdDbEntity>(id)) byOwner[entity->ownerId()].append(id);
  }
  Transaction transaction(database_);
  const auto block = openForContents(name, props, eraseReferences);
  if (!block) return {};
  for (const auto& [owner, group] : byOwner) {
    const auto source = open<OdDbBlockTableRecord>(owner);
    // Stays 1 if the owner isn't a block record. From a block in metres to one in millimetres it
    // becomes 1000.
    double factor = 1;
    if (source) unitFactor(source->blockInsertUnits(), props.insertUnits, factor);
    if (!cloneInto(block->objectId(), group, OdGeMatrix3d::scaling(factor))) return {};
  }
  finish(transaction, block->objectId());
  return block->objectId();
}

OdDbObjectId BlockDefinitionHelper::insertDrawingAsBlock(const OdString& name, const OdString& file,
                                                         bool eraseReferences) const {
  const OdString kind = fileExtension(file);
  if (!database_ || name.empty() || !(equalNoCase(kind, L".dxf") || equalNoCase(kind, L".dwg"))) return {};
  // The file is read into a database of its own before the transaction starts, so an unreadable
  // file can't affect the drawing.
  OdDbDatabase source(false, true);
  if (readDrawingFile(source, file) != eOk) return {};

  Transaction transaction(database_);
  const bool exists = !findBlockId(name).isNull();
  if (exists && eraseReferences && !eraseBlock(name)) return {};
  // An existing block isn't replaced by a drawing whose model space is empty.
  if (exists && !eraseReferences && !oddbEntCountInBlockTable(source.getModelSpaceId())) return {};
  OdDbObjectId block;
  if (database_->insert(block, name, source) != eOk) return {};
  finish(transaction, block);
  return block;
}

bool BlockDefinitionHelper::copyBlockContents(std::wstring_view from, std::wstring_view to,
                                              const OdGeMatrix3d& transform) const {
  OdDbObjectIdArray ids;
  const OdDbObjectId target = findBlockId(to);
  // Names are compared without regard to case, so a block can't be copied into itself as "DOOR"
  // and "Door". The ids are collected before cloning adds to the target.
  if (target.isNull() || equalNoCase(from, to) || !collectBlockEntities(from, ids)) return false;
  Transaction transaction(database_);
  if (!cloneInto(target, ids, transform)) return false;
  transaction.end();
  contentsChanged(target);
  return true;
}

// ---- Inserting

OdDbObjectId BlockDefinitionHelper::insertBlockReference(std::wstring_view name, std::wstring_view target,
                                                         const OdGePoint3d& position, const OdGeScale3d& scale,
                                                         double rotation,
                                                         const std::map<OdString, OdString>& texts) const {
  const auto block = openBlock(name);
  Transaction transaction(database_);
  const auto space = openBlock(target, OdDb::kForWrite);
  // If the block already uses the target, inserting it there would make the target contain itself.
  if (!block || !space || usesBlock(block->objectId(), target)) return {};
  // A layout without a unit of its own takes that of the drawing. A block in metres then gets the
  // factor 1000 in a drawing in millimetres, and a requested scale of 2 becomes 2000.
  const bool hasUnitOfDrawing = space->isLayout() && !space->blockInsertUnits();
  const double factor = oddbGetUnitsConversion(block->blockInsertUnits(),
                                               hasUnitOfDrawing ? database_->insunits() : space->blockInsertUnits());
  auto made = std::make_unique<OdDbBlockReference>(position, block->objectId());
  made->setRotation(rotation);
  // For blocks that scale uniformly the x scale counts for all axes: 2,3,4 becomes 2,2,2.
  const bool isUniform = block->blockScaling() == 1;
  if (made->setScaleFactors({factor * scale.sx, factor * (isUniform ? scale.sx : scale.sy),
                             factor * (isUniform ? scale.sx : scale.sz)}) != eOk) {
    return {};
  }
  // The user coordinate system belongs to the current space, so references in other blocks keep
  // their default normal.
  if (space->objectId() == currentSpaceId()) made->setNormal(ucsNormalVector());
  // The reference goes into the drawing first, because the attributes below are appended to it and
  // placed by its transform.
  const auto reference = space->appendOdDbEntity(std::move(made));
  if (!reference) return {};

  for (OdDbObjectId id : block->newIterator()) {
    // Without texts no definition is opened, and the loop creates nothing. Entities that aren't
    // attribute definitions are skipped in the same way.
    const auto definition = texts.empty() ? Opened<OdDbAttributeDefinition>() : open<OdDbAttributeDefinition>(id);
    // The text of a constant definition belongs to the block and needs no attribute on the
    // reference.
    if (!definition || definition->isConstant()) continue;
    auto attribute = std::make_unique<OdDbAttribute>();
    const auto text = texts.find(definition->tag());
    attribute->setAttributeFromBlock(definition.get(), reference->blockTransform(),
                                     text == texts.end() ? definition->textString() : text->second);
    oddbCopyAnnotative(attribute.get(), definition.get());
    reference->appendAttribute(std::move(attribute));
  }
  transaction.end();
  return reference->objectId();
}
