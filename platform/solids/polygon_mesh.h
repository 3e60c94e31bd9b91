// Polygon mesh: a grid of M rows with N vertices each.
#pragma once
#include "solids/faceted_entity.h"

namespace OdDb {
enum PolyMeshType { kSimpleMesh = 0, kQuadSurfaceMesh = 5, kCubicSurfaceMesh = 6, kBezierSurfaceMesh = 8 };
}

class OdDbPolygonMeshVertex : public SpaceVertex {
  ODRX_CLASS(OdDbPolygonMeshVertex, OdDbVertex)
 public:
  OdDbPolygonMeshVertex() = default;
  explicit OdDbPolygonMeshVertex(const OdGePoint3d& position) : SpaceVertex(position) {}

 private:
  int ownerFlag() const override { return 64; }
};

class OdDbPolygonMesh : public FacetedEntity {
  ODRX_CLASS(OdDbPolygonMesh, OdDbEntity)
 public:
  int mSize() const { return size_[0]; }
  int nSize() const { return size_[1]; }
  // Direction 0 is M and direction 1 is N in setSize() and setClosed(), as in the arrays size_ and
  // closed_, so both directions share one implementation.
  OdResult setMSize(int rows) { return setSize(0, rows); }
  OdResult setNSize(int columns) { return setSize(1, columns); }
  bool isMClosed() const { return closed_[0]; }
  bool isNClosed() const { return closed_[1]; }
  OdResult makeMClosed() { return setClosed(0, true); }
  OdResult makeMOpen() { return setClosed(0, false); }
  OdResult makeNClosed() { return setClosed(1, true); }
  OdResult makeNOpen() { return setClosed(1, false); }

  // A smoothed mesh also contains its original vertices (the frame), stored before the others.
  OdDb::PolyMeshType polyMeshType() const { return type_; }
  OdResult convertToPolyMeshType(OdDb::PolyMeshType type);
  // Goes through the same conversion as smoothing, with kSimpleMesh as the target, so there is one
  // path for changes of type.
  OdResult straighten() { return convertToPolyMeshType(OdDb::kSimpleMesh); }

  // Vertices that aren't erased, row by row. To change those of a stored mesh, use openVertex.
  OdArray<OdDbPolygonMeshVertex*> vertices() const { return parts_.as<OdDbPolygonMeshVertex>(); }
  // Takes the id of a vertex, while vertices() returns plain pointers for reading.
  Opened<OdDbPolygonMeshVertex> openVertex(OdDbObjectId id, OdDb::OpenMode mode) const {
    return open<OdDbPolygonMeshVertex>(id, mode);
  }
  OdDbObjectId appendVertex(std::unique_ptr<OdDbPolygonMeshVertex> vertex);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  FacetList facets() const override;
  OdArray<OdDbVertex*> gripVertices() const override;
  // Runs the conversion again with the type that the mesh already has, so that fitted vertices can
  // follow a change. The result code is dropped, because refit() returns nothing.
  void refit() override { convertToPolyMeshType(type_); }
  void describe(Facts& facts) const override;
  std::unique_ptr<OdDbObject> keptState() const override;

 private:
  OdResult setSize(int direction, int size);
  OdResult setClosed(int direction, bool closed);

  // Index 0 holds the value for M, index 1 the one for N. A new mesh has no rows or columns until
  // setMSize() and setNSize() are called.
  int size_[2] = {0, 0}, fittedSize_[2] = {0, 0};
  bool closed_[2] = {false, false};
  // refit() passes this value back to convertToPolyMeshType(), so it must name the type that the
  // mesh is meant to have.
  OdDb::PolyMeshType type_ = OdDb::kSimpleMesh;
};
