// What solids, surfaces and loose bodies have in common: a body with faces and edges that can be selected, drawn by its
// edges and by lines over its curved faces.
#pragma once
#include "entities/entity.h"
#include "graphics/traits.h"
#include "solids/modeller.h"

class FaceDisplay;
class OdDbRegion;
struct StoredBody;

class BodyEntity : public OdDbEntity {
 public:
  // Null without a body, and for one that couldn't be read. A body from a file is made when it is first needed.
  const BodyShape& shape() const;
  OdResult setShape(const BodyShape& shape);          // null: empties it
  virtual bool isNull() const;                        // without a body or with an unsound one
  bool isEmpty() const { return !shape_ && !file_; }  // nothing is left of it
  bool canBeStored(bool binary) const;                // otherwise it exists only in the other form, and can't be read

  // Faces, edges and vertices count from 1, in the order of the modeller's parts.
  std::unique_ptr<OdDbEntity> subentPtr(const OdDbFullSubentPath& path) const override;
  // A colour and a material of their own. Edges have no material.
  OdResult setSubentColor(const OdDbSubentId& part, OdCmEntityColor color);
  OdResult setSubentMaterial(const OdDbSubentId& part, OdDbObjectId material);
  // Edges carry the markers 1 … n, the faces of a shaded picture those behind them. An edge leads to both its faces,
  // the one nearer to the viewer first.
  OdResult getSubentPathsAtGsMarker(OdDb::SubentType type, int marker, const OdGePoint3d& pickPoint,
                                    const OdGeMatrix3d& worldToDisplay,
                                    OdArray<OdDbFullSubentPath>& paths) const override;
  OdResult getGsMarkersAtSubentPath(const OdDbFullSubentPath& path, OdArray<int>& markers) const override;

  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult subExplode(OdDbEntityArray& pieces) const override;  // its faces
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void subClose() override;  // a stored one that became empty erases itself

  // A planar face as a region, a curved one as a surface.
  std::unique_ptr<OdDbEntity> faceEntity(int face) const;
  virtual void shapeChanged() {}

 private:
  std::string stored(bool binary) const;
  OdResult setLook(const OdDbSubentId& part, const std::function<void(PartLook&)>& change);
  std::vector<uint64_t> materials() const;         // what its faces name as such
  OdDbObjectId materialOf(uint64_t handle) const;  // null where it is none
  OdResult writeMaterials(OdDbDxfFiler& filer) const;
  void readMaterials(OdDbDxfFiler& filer);
  using MarkerOf = std::function<int(size_t part)>;  // of the edges, then of the faces
  void drawBody(OdGiWorldDraw* draw, const BodyShape& body, const MarkerOf& markerOf) const;
  void drawFaces(OdGiWorldDraw* draw, FaceDisplay& display, const BodyShape& body, const MarkerOf& markerOf) const;
  void takeLook(OdGiSubEntityTraits& traits, const PartLook& look) const;

  mutable BodyShape shape_;
  std::shared_ptr<StoredBody> file_;                           // as it was read, until it changes
  OdString name_ = L"{00000000-0000-0000-0000-000000000000}";  // of the body in newer files
};

std::unique_ptr<OdDbRegion> regionOfFace(const BodyParts& parts, int face);  // of a planar one
OdResult resultOf(const BodyShape& made);                                    // eOk, or that nothing came of it
