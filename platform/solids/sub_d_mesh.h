// Subdivision mesh: planar faces that are shown smoothed. Each level of smoothness divides every face into smaller
// ones.
#pragma once
#include <functional>

#include "solids/faceted_entity.h"

struct ModelBody;

class OdDbSubDMesh : public FacetedEntity {
  ODRX_CLASS(OdDbSubDMesh, OdDbEntity)
 public:
  // `faces` has for each face the number of corners, then their vertex indices from 0. Returns eInvalidInput, and
  // changes nothing, if an index is out of range.
  OdResult setSubDMesh(const OdGePoint3dArray& vertices, const OdArray<int>& faces, int level);

  // Primitives, centred at the origin with their axis along Z. Divisions are numbers of faces along each direction;
  // `base` counts from the outline of the base to its centre.
  OdResult setBox(double x, double y, double z, int xDivisions, int yDivisions, int zDivisions, int level);
  OdResult setWedge(double x, double y, double z, int xDivisions, int yDivisions, int zDivisions, int slopeDivisions,
                    int baseDivisions, int level);  // has its full height at -X
  OdResult setCone(double xRadius, double yRadius, double height, int around, int up, int base, double topRatio,
                   int level);
  OdResult setCylinder(double xRadius, double yRadius, double height, int around, int up, int base, int level) {
    return setCone(xRadius, yRadius, height, around, up, base, 1, level);
  }
  OdResult setPyramid(double radius, double height, int perSide, int up, int base, int sides, double topRatio,
                      int level);  // has a corner on +X
  OdResult setSphere(double radius, int around, int up, int level);
  OdResult setTorus(double radius, int aroundTube, int alongRing, double tubeRatio, double turned, int level);

  const OdGePoint3dArray& vertices() const { return vertices_; }
  const OdArray<int>& faceArray() const { return faces_; }
  int numOfSubDividedFaces() const;
  int subDLevel() const { return level_; }
  OdResult setSubDLevel(int level);

  // The smoothed triangles, counter-clockwise seen from outside.
  void forEachTriangle(
      const std::function<void(const OdGePoint3d& a, const OdGePoint3d& b, const OdGePoint3d& c)>& take) const;
  // Returns a solid if the mesh is watertight, otherwise loose faces; null if it fails. If isSmooth, creates one curved
  // face per mesh face, otherwise planar faces from the smoothed triangles.
  std::shared_ptr<const ModelBody> toBody(bool isSmooth) const;
  OdResult isWatertight(bool& closed) const;     // true if each edge belongs to two faces
  OdResult computeVolume(double& volume) const;  // 0 if not watertight
  OdResult computeSurfaceArea(double& area) const;

  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  FacetList facets() const override;
  OdArray<OdDbVertex*> gripVertices() const override { return {}; }
  void describe(Facts& facts) const override;

 private:
  using Ring = OdGePoint3dArray;
  FacetList facets(int level) const;
  OdResult setRings(const std::vector<Ring>& rings, bool closed, int level);
  static std::vector<Ring> standing(const Ring& outline, double height, int up, int base, double topRatio);

  OdGePoint3dArray vertices_;
  OdArray<int> faces_;
  int level_ = 0;
  std::vector<int> edges_;       // pairs of vertices whose edge stays sharp …
  std::vector<double> creases_;  // … and up to which level; only stored for other programs

  // Cache key: the mesh from which something was computed.
  struct Source {
    OdGePoint3dArray vertices;
    OdArray<int> faces;
    int level = 0;
  };
  bool isStill(const Source& source) const;
  // The body that live sections cut.
  struct CutBody {
    Source source;
    std::shared_ptr<const ModelBody> body;
  };
  mutable std::shared_ptr<const CutBody> cutBody_;
  struct Smoothed {
    Source source;
    FacetList facets;
  };
  mutable std::shared_ptr<const Smoothed> smoothed_;
};
