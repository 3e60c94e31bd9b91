// Blocks, model space and the sheets: records that hold entities.
#pragma once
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
  OdDbBlockTableRecord(const OdDbBlockTableRecord&);  // the properties; a copy has no entities
  OdDbBlockTableRecord& operator=(const OdDbBlockTableRecord&);
  ~OdDbBlockTableRecord() override;

  // Takes an entity in; it stays open for write until the result goes. On failure it stays the caller's.
  //   auto line = block->appendOdDbEntity(std::make_unique<OdDbLine>(p, q));
  template <class T>
  Opened<T> appendOdDbEntity(std::unique_ptr<T>&& entity, OdDbHandle handle = {}) {
    std::unique_ptr<OdDbObject> plain = std::move(entity);
    Opened<T> opened(appendObject(plain, handle));
    entity.reset(static_cast<T*>(plain.release()));
    return opened;
  }
  OdResult removeOdDbEntity(OdDbObjectId id);  // out of the list and without an owner
  // In the order of appending.
  IdIterator newIterator(bool atBeginning = true, bool skipErased = true) const;
  int entityCount() const;

  // Not only direct: also the references of the blocks that contain this one.
  OdDbObjectIdArray getBlockReferenceIds(bool directOnly = true) const;
  bool hasAttributeDefinitions() const;

  bool isLayout() const { return !layout_.isNull(); }
  OdDbObjectId getLayoutId() const { return layout_; }
  void setLayoutId(OdDbObjectId id);
  bool isAnonymous() const;  // a name like "*U12" that is no layout's

  OdGePoint3d origin() const { return origin_; }
  void setOrigin(const OdGePoint3d& origin);
  const OdString& comments() const { return comments_; }
  void setComments(const OdString& comments);
  OdDb::UnitsValue blockInsertUnits() const { return units_; }
  void setBlockInsertUnits(OdDb::UnitsValue units);
  bool explodable() const { return explodable_; }
  void setExplodable(bool explodable);
  int blockScaling() const { return uniformScale_; }  // 0 any, 1 uniform
  void setBlockScaling(int scaling);

  bool isFromExternalReference() const { return reference_ != 0; }
  bool isFromOverlayReference() const { return reference_ == 2; }
  bool isUnloaded() const { return unloaded_; }
  OdDb::XrefStatus xrefStatus() const;
  const OdString& pathName() const { return path_; }
  void setPathName(const OdString& path);
  void setReference(bool external, bool overlay);  // what kind of reference this is
  OdDbDatabase* xrefDatabase() const;              // null unless loaded

  // Null when there is none and none is to be made.
  Opened<OdDbSortentsTable> getSortentsTable(OdDb::OpenMode mode = OdDb::kForRead, bool createIfMissing = false);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  bool isValidName(const OdString& name) const override;

 private:
  OpenedObject appendObject(std::unique_ptr<OdDbObject>& entity, OdDbHandle handle);

  std::vector<OdDbObjectId> entities_;  // dead ones stay in their place: undo brings them back
  OdGePoint3d origin_;
  OdString comments_, path_;
  OdDbObjectId layout_;
  OdDb::UnitsValue units_{};
  bool explodable_ = true, uniformScale_ = false, unloaded_ = false;
  int reference_ = 0;  // 1 attached, 2 overlaid
};

// The draw order of a block, where it is not the order of appending. Hangs in the record's extension dictionary.
class OdDbSortentsTable : public OdDbObject {
  ODRX_CLASS(OdDbSortentsTable, OdDbObject)
 public:
  enum Place { kToBack = 1, kToFront = 2, kBelow = 3, kAbove = 4 };

  OdDbObjectIdArray getFullDrawOrder() const;  // back to front
  // The ids keep their order among themselves. The reference counts for above and below only.
  OdResult place(const OdDbObjectIdArray& ids, Place where, OdDbObjectId reference = {});
  OdResult swapOrder(OdDbObjectId a, OdDbObjectId b);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  std::vector<std::pair<OdDbObjectId, uint64_t>> keys_;  // drawn as if their handles were these; by id
  OdDbObjectId block_;
};
