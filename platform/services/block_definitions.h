// Finds, creates, changes and inserts the blocks of one drawing, for other modules and scripts.
//
//   BlockDefinitionHelper blocks(curDatabase());
//   blocks.insertDrawingAsBlock(L"Door", L"/symbols/door.dxf", false);
//   blocks.insertBlockReference(L"Door", L"*Model_Space", {10, 5, 0}, {}, 0, {{L"NUMBER", L"12"}});
//
// Functions that fail return false or a null id, and leave the drawing unchanged.
#pragma once
#include <map>

#include "database/insertion_units.h"
#include "entities/entity.h"

class OdDbBlockTableRecord;
class OdDbIdMapping;

struct BlockDefProps {
  OdString description;
  OdDb::UnitsValue insertUnits = OdDb::kUnitsMillimeters;
  bool explodable = true, scaleUniformly = false;
  OdGePoint3d origin;
};

class BlockDefinitionHelper {
 public:
  explicit BlockDefinitionHelper(OdDbDatabase* database) : database_(database) {}
  void setDatabase(OdDbDatabase* database) { database_ = database; }
  OdDbDatabase* database() const { return database_; }

  OdDbObjectId modelSpaceId() const { return findBlockId(L"*Model_Space"); }
  OdDbObjectId paperSpaceId(int index = -1) const;  // -1: the current layout; from 0: the others
  OdDbObjectId currentSpaceId() const;
  bool hasModelSpace() const { return !modelSpaceId().isNull(); }
  OdDbObjectId findBlockId(std::wstring_view name) const;
  OdString blockName(OdDbObjectId id) const;
  // Append to the list. False if there was nothing to append.
  bool collectBlockIds(OdDbObjectIdArray& ids) const;
  bool collectBlockEntities(std::wstring_view name, OdDbObjectIdArray& ids) const;
  bool getBlockExtents(std::wstring_view name, OdGeExtents3d& extents) const;

  static const wchar_t* unitName(int unit);  // "mm" for OdDb::kUnitsMillimeters
  static bool unitFactor(int from, int to, double& factor);
  // Between the insertion units of two blocks.
  bool blockUnitFactor(std::wstring_view from, std::wstring_view to, double& factor) const;
  static bool blockUnitFactorById(OdDbObjectId from, OdDbObjectId to, double& factor);

  // Reading by name leaves props.origin unchanged; reading by id sets it to 0,0,0. Writing by id leaves the base point
  // of the block unchanged if props.origin is 0,0,0.
  bool readBlockProps(std::wstring_view name, BlockDefProps& props) const;
  static bool readBlockPropsById(OdDbObjectId id, BlockDefProps& props);
  bool writeBlockProps(std::wstring_view name, const BlockDefProps& props) const;
  static bool writeBlockPropsById(OdDbObjectId id, const BlockDefProps& props);
  bool setBlockOrigin(std::wstring_view name, const OdGePoint3d& origin) const;

  bool eraseBlock(std::wstring_view name) const;  // with all its references; not for layouts and overlays
  bool clearBlock(std::wstring_view name) const;  // erases the contents
  // Transforms the copies of the objects that were requested.
  bool transformClones(const OdDbIdMapping& mapping, const OdGeMatrix3d& transform) const;

  // These three redefine an existing block. With eraseReferences it is erased first, with all its references.
  OdDbObjectId createBlockFromEntities(const OdString& name, OdDbEntityArray entities, const BlockDefProps& props,
                                       bool eraseReferences) const;
  // Copies objects of any drawing, scaled from the units of their block to those of the new one.
  OdDbObjectId createBlockFromIds(const OdString& name, const OdDbObjectIdArray& ids, const BlockDefProps& props,
                                  bool eraseReferences) const;
  OdDbObjectId insertDrawingAsBlock(const OdString& name, const OdString& file, bool eraseReferences) const;

  bool copyBlockContents(std::wstring_view from, std::wstring_view to, const OdGeMatrix3d& transform) const;
  // Creates attributes only if `texts` isn't empty. Tags that it doesn't contain get the text of their definition.
  OdDbObjectId insertBlockReference(std::wstring_view name, std::wstring_view target, const OdGePoint3d& position,
                                    const OdGeScale3d& scale, double rotation,
                                    const std::map<OdString, OdString>& texts = {}) const;

 private:
  Opened<OdDbBlockTableRecord> openBlock(std::wstring_view name, OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbBlockTableRecord> openForContents(const OdString& name, const BlockDefProps& props,
                                               bool eraseReferences) const;  // within a transaction
  bool cloneInto(OdDbObjectId block, const OdDbObjectIdArray& ids, const OdGeMatrix3d& transform) const;

  OdDbDatabase* database_;
};
