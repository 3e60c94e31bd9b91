// Base class of meshes with stored vertices: planar faces between points.
#pragma once
#include "entities/owned_entities.h"
#include "entities/vertex.h"

struct FacetList {
  OdGePoint3dArray points;
  std::vector<int> faces;        // for each face the number of corners, then their indices
  std::vector<uint8_t> visible;  // by edge of each face; empty if all are visible
  void addFace(std::initializer_list<int> corners) {
    faces.push_back(int(corners.size()));
    faces.insert(faces.end(), corners);
  }
  size_t size() const { return points.size() * sizeof points[0] + faces.size() * sizeof faces[0]; }  // in bytes
};

class FacetedEntity : public OdDbEntity {
 public:
  OdResult subExplode(OdDbEntityArray& pieces) const override;  // into 3D faces
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }

 protected:
  virtual FacetList facets() const = 0;
  virtual OdArray<OdDbVertex*> gripVertices() const = 0;
  virtual void refit() {}  // called after vertices have moved

  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  // `group`: number of the group, if the faces have different colours or layers. Each group has its own cache.
  void drawFacets(OdGiWorldDraw* draw, FacetList list, size_t group = 0) const;
  static bool areSame(const OdGePoint3dArray& some, const OdGePoint3dArray& others);  // exact comparison
  void forEachOwned(const std::function<void(OdDbEntity&)>& change) override { parts_.change(change); }
  void subAppended() override { parts_.store(*this); }
  void subClose() override { parts_.store(*this); }

  OwnedEntities parts_;

 private:
  struct Kept;  // cached data of the last drawing, by group
  mutable std::vector<std::shared_ptr<const Kept>> kept_;
};
