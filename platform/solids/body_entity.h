// Base class of solids, surfaces and other bodies. Its faces, edges and vertices can be selected; it is drawn by its
// edges and by isolines on curved faces.
#pragma once
#include "entities/entity.h"
#include "graphics/traits.h"
#include "solids/modeller.h"

class FaceDisplay;
class OdDbRegion;
struct EdgeLook;
struct StoredBody;

class BodyEntity : public OdDbEntity {
 public:
  // Null if there is no body or it can't be read. A body from a file is loaded lazily.
  const BodyShape& shape() const;
  OdResult setShape(const BodyShape& shape);          // null removes the body
  virtual bool isNull() const;                        // no body, or an invalid one
  bool isEmpty() const { return !shape_ && !file_; }  // has neither a body nor unread data
  // False if the body can't be read, and is stored in the other format (binary or text).
  bool canBeStored(bool binary) const;

  // Faces, edges and vertices are numbered from 1, in the order of the modeller's parts.
  std::unique_ptr<OdDbEntity> subentPtr(const OdDbFullSubentPath& path) const override;
  // Override the colour and material of the entity. Edges have no material.
  OdResult setSubentColor(const OdDbSubentId& part, OdCmEntityColor color);
  OdResult setSubentMaterial(const OdDbSubentId& part, OdDbObjectId material);
  // Graphics markers: edges have 1 … n, the faces of a shaded view the numbers after these. An edge returns both of its
  // faces, the one that faces the viewer first.
  OdResult getSubentPathsAtGsMarker(OdDb::SubentType type, int marker, const OdGePoint3d& pickPoint,
                                    const OdGeMatrix3d& worldToDisplay,
                                    OdArray<OdDbFullSubentPath>& paths) const override;
  OdResult getGsMarkersAtSubentPath(const OdDbFullSubentPath& path, OdArray<int>& markers) const override;

  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult subExplode(OdDbEntityArray& pieces) const override;  // returns its faces
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void subClose() override;  // a stored entity that became empty erases itself

  // Returns a region for a planar face, a surface for a curved one.
  std::unique_ptr<OdDbEntity> faceEntity(int face) const;
  virtual void shapeChanged() {}

 private:
  std::string known(bool binary) const;
  std::string stored(bool binary) const;
  OdResult setLook(const OdDbSubentId& part, const std::function<void(PartAppearance&)>& change);
  std::vector<uint64_t> materials() const;         // handles of the materials that faces refer to
  OdDbObjectId materialOf(uint64_t handle) const;  // null if there is no such material
  OdResult writeMaterials(OdDbDxfFiler& filer) const;
  void readMaterials(OdDbDxfFiler& filer);
  using MarkerOf = std::function<int(size_t part)>;  // first the edges, then the faces
  void drawBody(OdGiWorldDraw* draw, const BodyShape& body, const MarkerOf& markerOf, const EdgeLook& edges) const;
  void drawFaces(OdGiWorldDraw* draw, FaceDisplay& display, const BodyShape& body, const MarkerOf& markerOf) const;
  void takeLook(OdGiSubEntityTraits& traits, const PartAppearance& look) const;

  mutable BodyShape shape_;
  std::shared_ptr<StoredBody> file_;                           // as read from the file, until the body changes
  OdGeMatrix3d moved_;                                         // its transformation since then
  OdString name_ = L"{00000000-0000-0000-0000-000000000000}";  // identifies the body in newer files
};

std::unique_ptr<OdDbRegion> regionOfFace(const BodyParts& parts, int face);  // the face must be planar
BodyShape facesOf(const OdDbRegion& region);                                 // null if the region is empty
OdResult resultOf(const BodyShape& made);                                    // eInvalidInput if nothing was made
