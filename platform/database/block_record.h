// Block table records: the containers of entities, for block definitions, model space and layouts. Also the draw
// order of their entities.
#pragma once
#include <climits>
#include <functional>
#include <unordered_map>

#include "database/symbol_tables.h"

class OdDbSortentsTable;

namespace OdDb {
enum UnitsValue : int;
enum XrefStatus {
  kXrfNotAnXref = 0,
  kXrfResolved = 1,
  kXrfUnloaded = 2,
  kXrfUnreferenced = 3,
  kXrfFileNotFound = 4,
  kXrfUnresolved = 5
};
}  // namespace OdDb

class OdDbBlockTableRecord : public OdDbSymbolTableRecord {
  ODRX_CLASS(OdDbBlockTableRecord, OdDbSymbolTableRecord)
 public:
  OdDbBlockTableRecord();
  OdDbBlockTableRecord(const OdDbBlockTableRecord&);  // copies the properties, not the entities
  OdDbBlockTableRecord& operator=(const OdDbBlockTableRecord&);
  ~OdDbBlockTableRecord() override;

  // Adds an entity to the block. It stays open for write as long as the result exists. On failure the caller keeps it.
  //   auto line = block->appendOdDbEntity(std::make_unique<OdDbLine>(p, q));
  template <class T>
  Opened<T> appendOdDbEntity(std::unique_ptr<T>&& entity, OdDbHandle handle = {}) {
    std::unique_ptr<OdDbObject> plain = std::move(entity);
    Opened<T> opened(appendObject(plain, handle));
    entity.reset(static_cast<T*>(plain.release()));
    return opened;
  }
  OdResult removeOdDbEntity(OdDbObjectId id);  // removes it from the list and clears its owner
  // Iterates in the order of insertion, which can differ from the draw order.
  IdIterator newIterator(bool atBeginning = true, bool skipErased = true) const;
  int entityCount() const;
  // The first `most` ones, without iterating over the other entities.
  OdDbObjectIdArray viewports(int most = INT_MAX) const;
  int placeOfViewport(OdDbObjectId id) const;  // index among the viewports, from 0; -1 if it isn't one

  // With directOnly = false, also references to the blocks that contain this one.
  OdDbObjectIdArray getBlockReferenceIds(bool directOnly = true) const;
  bool hasAttributeDefinitions() const;

  bool isLayout() const { return !properties_.layout.isNull(); }
  OdDbObjectId getLayoutId() const { return properties_.layout; }
  void setLayoutId(OdDbObjectId id);
  bool isAnonymous() const;  // has a generated name like "*U12"; false for layouts
  // A named block definition of this drawing: no layout, anonymous block or part of an external reference.
  bool isOrdinary() const;

  OdGePoint3d origin() const { return properties_.origin; }
  void setOrigin(const OdGePoint3d& origin);
  const OdString& comments() const { return properties_.comments; }
  void setComments(const OdString& comments);
  OdDb::UnitsValue blockInsertUnits() const { return properties_.units; }
  void setBlockInsertUnits(OdDb::UnitsValue units);
  bool explodable() const { return properties_.explodable; }
  void setExplodable(bool explodable);
  int blockScaling() const { return properties_.uniformScale; }  // 0 any, 1 uniform
  void setBlockScaling(int scaling);

  bool isFromExternalReference() const { return properties_.reference != 0; }
  bool isFromOverlayReference() const { return properties_.reference == 2; }
  bool isUnloaded() const { return properties_.unloaded; }
  OdDb::XrefStatus xrefStatus() const;
  const OdString& pathName() const { return properties_.path; }
  void setPathName(const OdString& path);
  void setReference(bool external, bool overlay);  // attached or overlaid external reference, or neither
  void setUnloaded(bool unloaded);
  OdDbDatabase* xrefDatabase() const;  // null unless loaded

  // Null if it doesn't exist and createIfMissing is false.
  Opened<OdDbSortentsTable> getSortentsTable(OdDb::OpenMode mode = OdDb::kForRead, bool createIfMissing = false);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  OpenedObject appendObject(std::unique_ptr<OdDbObject>& entity, OdDbHandle handle);

  std::vector<OdDbObjectId> entities_;   // erased ones keep their position, so that undo can restore them
  std::vector<OdDbObjectId> viewports_;  // the viewports in entities_, erased ones included
  struct Present {
    uint64_t asOf = 0;  // OdDbStub::changes()
    size_t looked = 0;  // number of viewports_ examined so far
    std::vector<OdDbObjectId> ids;
  };
  mutable Present present_;  // cached: with thousands of viewports each one asks for its index
  struct Properties {
    OdGePoint3d origin;
    OdString comments, path;
    OdDbObjectId layout;
    OdDb::UnitsValue units{};
    bool explodable = true, uniformScale = false, unloaded = false;
    int reference = 0;  // 1 attached, 2 overlaid
  } properties_;
};

// Finds a block that objects may refer to by name. Layouts, anonymous blocks and parts of external references are
// excluded, since they change with their owner.
OdDbObjectId ordinaryBlock(const OdDbDatabase& drawing, std::wstring_view name);

// Returns the block of that name. If the drawing has none, creates it and calls `draw` to fill it; null on failure.
OdDbObjectId findOrMakeBlock(const OdString& name, OdDbDatabase* database,
                             const std::function<void(OdDbBlockTableRecord&)>& draw);

// Whether the block has that name, or contains a reference to such a block at any depth. Inserting it there would
// create a circular reference.
bool usesBlock(OdDbObjectId block, std::wstring_view name);

// The draw order of a block's entities, if it differs from their order of insertion. Stored in the extension
// dictionary of the block.
class OdDbSortentsTable : public OdDbObject {
  ODRX_CLASS(OdDbSortentsTable, OdDbObject)
 public:
  enum Place { kToBack = 1, kToFront = 2, kBelow = 3, kAbove = 4 };

  OdDbObjectIdArray getFullDrawOrder() const;     // back to front
  bool isEmpty() const { return keys_.empty(); }  // the order of insertion applies
  // Sort key: its own handle unless the table assigns another one. Higher keys are drawn later.
  uint64_t keyOf(OdDbObjectId id) const;
  // Moves entities within the draw order; they keep their relative order. `reference` is for kBelow and kAbove only.
  OdResult place(const OdDbObjectIdArray& ids, Place where, OdDbObjectId reference = {});
  // Back to front: all entities, or a consecutive part of the order.
  void setDrawOrder(const std::vector<OdDbObjectId>& order);
  void dealHandles(const OdDbObjectIdArray& order);  // reassigns the sort keys of all these entities
  OdDbObjectId blockId() const { return block_; }
  void setBlockId(OdDbObjectId block);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  // Entities whose sort keys are in this range; all entities while no keys have been assigned.
  OdDbObjectIdArray drawOrderBetween(uint64_t low, uint64_t high) const;

  std::unordered_map<OdDbObjectId, uint64_t> keys_;  // sort keys that replace the handles of the entities
  OdDbObjectId block_;
};
