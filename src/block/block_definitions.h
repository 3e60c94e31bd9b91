// The block definitions of one drawing: found, described, made from objects or files, emptied and erased.
//
//   BlockDefinitionHelper blocks(curDatabase());
//   const OdDbObjectId door = blocks.insertDrawingAsBlock(L"Door", L"C:\\symbols\\door.dxf", false);
//   blocks.insertBlockReference(L"Door", L"*Model_Space", {10, 5, 0}, {}, 0, {{L"NUMBER", L"12"}});
//
// What fails answers false or null and leaves the drawing as it was.
#pragma once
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
  OdDbObjectId paperSpaceId(int index = -1) const;  // of the sheet on the screen; from 0 on those behind it
  OdDbObjectId currentSpaceId() const;
  bool hasModelSpace() const { return !modelSpaceId().isNull(); }
  OdDbObjectId findBlockId(std::wstring_view name) const;
  OdString blockName(OdDbObjectId id) const;
  bool collectBlockIds(OdDbObjectIdArray& ids) const;  // appended; false when there was none
  bool collectBlockEntities(std::wstring_view name, OdDbObjectIdArray& ids) const;
  bool getBlockExtents(std::wstring_view name, OdGeExtents3d& extents) const;

  static const wchar_t* unitName(int unit);                  // "mm"
  static bool unitFactor(int from, int to, double& factor);  // false for what is no unit
  bool blockUnitFactor(std::wstring_view from, std::wstring_view to, double& factor) const;
  static bool blockUnitFactorById(OdDbObjectId from, OdDbObjectId to, double& factor);

  // By its name a block gives all but the origin, which stays as the caller has it, and takes the origin too. By its id
  // it gives the origin 0,0,0, and that one leaves the block's base point alone.
  bool readBlockProps(std::wstring_view name, BlockDefProps& props) const;
  static bool readBlockPropsById(OdDbObjectId id, BlockDefProps& props);
  bool writeBlockProps(std::wstring_view name, const BlockDefProps& props) const;
  static bool writeBlockPropsById(OdDbObjectId id, const BlockDefProps& props);
  bool setBlockOrigin(std::wstring_view name, const OdGePoint3d& origin) const;

  bool eraseBlock(std::wstring_view name) const;  // with its insertions; no layout and no overlaid reference
  bool clearBlock(std::wstring_view name) const;
  // Moves all copies of what was asked for.
  bool transformClones(const OdDbIdMapping& mapping, const OdGeMatrix3d& transform) const;

  // One of that name gets new contents. With eraseReferences it is made anew, and its insertions go.
  OdDbObjectId createBlockFromEntities(const OdString& name, OdDbEntityArray entities, const BlockDefProps& props,
                                       bool eraseReferences) const;
  // Copies, of any drawing, each at the size that the units of its own block give it.
  OdDbObjectId createBlockFromIds(const OdString& name, const OdDbObjectIdArray& ids, const BlockDefProps& props,
                                  bool eraseReferences) const;
  OdDbObjectId insertDrawingAsBlock(const OdString& name, const OdString& file, bool eraseReferences) const;
  bool copyBlockContents(std::wstring_view from, std::wstring_view to, const OdGeMatrix3d& transform) const;
  // Attributes come with it only where texts are given; a tag without one has the text of its definition.
  OdDbObjectId insertBlockReference(std::wstring_view name, std::wstring_view target, const OdGePoint3d& position,
                                    const OdGeScale3d& scale, double rotation,
                                    const std::map<OdString, OdString>& texts = {}) const;

 private:
  Opened<OdDbBlockTableRecord> openBlock(std::wstring_view name, OdDb::OpenMode mode = OdDb::kForRead) const;
  Opened<OdDbBlockTableRecord> makeBlock(const OdString& name, const BlockDefProps& props, bool eraseReferences) const;
  bool cloneInto(OdDbObjectId block, const OdDbObjectIdArray& ids, const OdGeMatrix3d& transform) const;

  OdDbDatabase* database_;
};
