#pragma once
#include "blocks/block_places.h"
#include "entities/entity.h"
#include "entities/owned_entities.h"
#include "geometry/point_in_plane.h"

class OdDbAttribute;
struct ViewPrism;
struct OdGiClipBoundary;

// A block reference (insertion). The rotation is measured from the ECS X axis; scale factors
// may be negative, but not 0.
class OdDbBlockReference : public OdDbEntity {
  ODRX_CLASS(OdDbBlockReference, OdDbEntity)
 public:
  OdDbBlockReference() = default;
  OdDbBlockReference(const OdGePoint3d& position, OdDbObjectId blockRecord)
      : block_(blockRecord), position_(position) {}

  OdDbObjectId blockTableRecord() const override { return block_; }
  OdResult setBlockTableRecord(OdDbObjectId blockRecord);
  OdString blockName() const;
  const OdGePoint3d& position() const { return position_; }
  OdResult setPosition(const OdGePoint3d& position);
  double rotation() const { return rotation_; }
  OdResult setRotation(double angle);
  const OdGeScale3d& scaleFactors() const { return scale_; }
  OdResult setScaleFactors(const OdGeScale3d& scale);
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;

  // From block coordinates to world coordinates.
  OdGeMatrix3d blockTransform() const;
  OdResult setBlockTransform(const OdGeMatrix3d& transform);  // fails for a skewed matrix

  // Attributes in the order of insertion, without erased ones. If the reference is in a drawing, use
  // openAttribute to change them.
  OdArray<OdDbAttribute*> attributes() const;
  Opened<OdDbAttribute> openAttribute(OdDbObjectId id, OdDb::OpenMode mode) const;
  OdDbObjectId appendAttribute(std::unique_ptr<OdDbAttribute> attribute);  // null if the reference isn't in a drawing

  // Gets the active clip boundary in block coordinates; false if there is none.
  bool clipBoundary(OdGiClipBoundary& clip) const;

  virtual BlockPlaces instances() const { return BlockPlaces(blockTransform()); }

  // Copies an entity of a block to its place. Nested references that can't represent the resulting skew are replaced by
  // their contents. Returns the number of entities that couldn't be copied.
  static int copyUnder(const OdDbEntity& entity, const OdGeMatrix3d& matrix,
                       const std::function<void(std::unique_ptr<OdDbEntity>)>& take);
  // Visits copies that look like the entity in its place.
  static void showUnder(const OdDbEntity& entity, const OdGeMatrix3d& matrix,
                        const std::function<void(const OdDbEntity&)>& visit);
  // Visible entities in their displayed positions.
  void forEachShown(const std::function<void(const OdDbEntity&)>& visit) const;
  // All entities of the block, including invisible ones and attribute definitions, but not the reference's attributes.
  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getTransformedCopy(const OdGeMatrix3d& matrix, std::unique_ptr<OdDbEntity>& copy) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;  // insertion point, then those of the attributes
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  void resizeAnnotation(double factor) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  void forEachOwned(const std::function<void(OdDbEntity&)>& change) override { attributes_.change(change); }
  void subAppended() override {
    clipOfSource_ = {};
    attributes_.store(*this);
  }
  void subClose() override { attributes_.store(*this); }
  std::unique_ptr<OdDbObject> keptState() const override;
  virtual const wchar_t* subclassMarker() const { return L"AcDbBlockReference"; }
  virtual void wrOwnFields(OdDbDxfFiler&) const {}
  virtual void rdOwnField(OdDbDxfFiler&, int /*group*/) {}

 private:
  friend struct ScaleRepresentationOf;
  OdDbObjectId clipId() const;
  BlockPlaces instancesIn(const ViewPrism* region, const OdGeMatrix3d& toWorld = {}) const;
  void drawContents(OdGiWorldDraw* draw) const;
  void forEachInPlace(const std::function<void(const OdDbEntity&, const OdGeMatrix3d& toWorld)>& ask) const;
  OdGeExtents3d contentBox() const;
  OdGeExtents3d measuredBox() const;

  OdDbObjectId block_;
  OwnedEntities attributes_;
  OdDbObjectId clipOfSource_;  // clip of a temporary copy, which has no extension dictionary
  PointInPlane position_;
  OdGeVector3d normal_{0, 0, 1};
  OdGeScale3d scale_;
  double rotation_ = 0;
};

// Explodes a reference into a block record, even with unequal scale factors. Entity classes can provide an extension
// for that (entities/non_uniform_copy.h). `skipped` counts entities that couldn't be converted.
OdResult oddbExplodeToBlock(const OdDbBlockReference& reference, OdDbObjectId owner, OdDbObjectIdArray* ids = nullptr,
                            int* skipped = nullptr);
