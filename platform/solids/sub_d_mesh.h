// A mesh of flat faces that shows smoothed: each level of smoothness splits every face into smaller ones.
#pragma once
#include <functional>

#include "solids/faceted_entity.h"

struct ModelBody;

class OdDbSubDMesh : public FacetedEntity {
  ODRX_CLASS(OdDbSubDMesh, OdDbEntity)
 public:
  // Each face as the number of its corners and their places among the vertices, from 0. eInvalidInput, and nothing
  // changes, where a place doesn't exist.
  OdResult setSubDMesh(const OdGePoint3dArray& vertices, const OdArray<int>& faces, int level);

  // Around the origin, the axis along Z. The divisions count the faces along each direction; those of a base lead from
  // its outline to its middle.
  OdResult setBox(double x, double y, double z, int xDivisions, int yDivisions, int zDivisions, int level);
  OdResult setWedge(double x, double y, double z, int xDivisions, int yDivisions, int zDivisions, int slopeDivisions,
                    int baseDivisions, int level);  // full height at -X
  OdResult setCone(double xRadius, double yRadius, double height, int around, int up, int base, double topRatio,
                   int level);
  OdResult setCylinder(double xRadius, double yRadius, double height, int around, int up, int base, int level) {
    return setCone(xRadius, yRadius, height, around, up, base, 1, level);
  }
  OdResult setPyramid(double radius, double height, int perSide, int up, int base, int sides, double topRatio,
                      int level);  // a corner on +X
  OdResult setSphere(double radius, int around, int up, int level);
  OdResult setTorus(double radius, int aroundTube, int alongRing, double tubeRatio, double turned, int level);

  const OdGePoint3dArray& vertices() const { return vertices_; }
  const OdArray<int>& faceArray() const { return faces_; }
  int numOfSubDividedFaces() const;
  int subDLevel() const { return level_; }
  OdResult setSubDLevel(int level);

  // As it shows, with the outside to the viewer of a, b, c counter-clockwise.
  void forEachTriangle(
      const std::function<void(const OdGePoint3d& a, const OdGePoint3d& b, const OdGePoint3d& c)>& take) const;
  // A solid when it is watertight, else loose faces; null when it can't be done. Smooth ones have a face for each of
  // the mesh, others one for each as it shows.
  std::shared_ptr<const ModelBody> toBody(bool isSmooth) const;
  OdResult isWatertight(bool& closed) const;     // each edge has two faces
  OdResult computeVolume(double& volume) const;  // 0 when it isn't watertight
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
  std::vector<int> edges_;       // pairs of vertices that are to stay sharp …
  std::vector<double> creases_;  // … and up to which level: kept as they are

  // Of which mesh something was made.
  struct Source {
    OdGePoint3dArray vertices;
    OdArray<int> faces;
    int level = 0;
  };
  bool isStill(const Source& source) const;
  // What a live section cuts.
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
