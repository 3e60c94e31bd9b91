// Polyface mesh: any number of faces between shared vertices. Both are stored as entities: first all vertices, then the
// faces.
#pragma once
#include "solids/faceted_entity.h"

class OdDbPolyFaceMeshVertex : public OdDbVertex {
  ODRX_CLASS(OdDbPolyFaceMeshVertex, OdDbVertex)
 public:
  OdDbPolyFaceMeshVertex() = default;
  explicit OdDbPolyFaceMeshVertex(const OdGePoint3d& position) : OdDbVertex(position) {}
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
};

class OdDbFaceRecord : public OdDbVertex {
  ODRX_CLASS(OdDbFaceRecord, OdDbVertex)
 public:
  // Vertex numbers count from 1; 0 means no corner. A negative number makes the edge that starts there invisible.
  OdDbFaceRecord() = default;
  OdDbFaceRecord(int vertex0, int vertex1, int vertex2, int vertex3 = 0);

  int getVertexAt(int corner) const { return corners_[corner & 3]; }
  OdResult setVertexAt(int corner, int vertex);
  bool isEdgeVisibleAt(int corner) const { return corners_[corner & 3] >= 0; }
  OdResult makeEdgeInvisibleAt(int corner);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  int16_t corners_[4] = {0, 0, 0, 0};
};

class OdDbPolyFaceMesh : public FacetedEntity {
  ODRX_CLASS(OdDbPolyFaceMesh, OdDbEntity)
 public:
  static constexpr int kMaxVertices = 32767;  // vertex numbers have 16 bits

  OdArray<OdDbPolyFaceMeshVertex*> vertices() const { return partsOf<OdDbPolyFaceMeshVertex>(); }
  OdArray<OdDbFaceRecord*> faceRecords() const { return partsOf<OdDbFaceRecord>(); }
  OdResult appendVertex(std::unique_ptr<OdDbPolyFaceMeshVertex> vertex);
  OdResult appendVertices(const OdGePoint3dArray& points);  // adds all or none; faster than one by one
  OdResult appendFaceRecord(std::unique_ptr<OdDbFaceRecord> face);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  FacetList facets() const override { return facetsOf(faceRecords()); }
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  OdArray<OdDbVertex*> gripVertices() const override { return partsOf<OdDbPolyFaceMeshVertex, OdDbVertex>(); }
  void describe(Facts& facts) const override;
  std::unique_ptr<OdDbObject> keptState() const override;

 private:
  FacetList facetsOf(const OdArray<OdDbFaceRecord*>& faces) const;
  template <class Part, class As = Part>
  OdArray<As*> partsOf() const {
    OdArray<As*> found;
    for (OdDbEntity* part : parts_.live()) {
      if (Part* one = castTo<Part>(part)) found.append(one);
    }
    return found;
  }
};
