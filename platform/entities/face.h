/*
 * Stores four corner points and a bit mask of hidden edges. Stretch points are forwarded to the
 * grip point methods, so both ways of editing share one numbering of points and one way of moving
 * them. An override that changes the grip points therefore changes stretching too.
 */
#pragma once
#include "entities/entity.h"

// A face with three or four corners in space, in outline order; a triangle repeats its last corner.
class OdDbFace : public OdDbEntity {
  ODRX_CLASS(OdDbFace, OdDbEntity)
 public:
  OdDbFace() = default;
  OdDbFace(const OdGePoint3d& p0, const OdGePoint3d& p1, const OdGePoint3d& p2, const OdGePoint3d& p3,
           bool edge0Visible = true, bool edge1Visible = true, bool edge2Visible = true, bool edge3Visible = true);

  OdResult getVertexAt(int index, OdGePoint3d& point) const;
  OdResult setVertexAt(int index, const OdGePoint3d& point);
  // A set bit means a hidden edge: with hiddenEdges_ = 5, edges 0 and 2 are invisible, 1 and 3
  // visible. The index must be from 0 to 3.
  bool isEdgeVisibleAt(int index) const { return !(hiddenEdges_ >> index & 1); }
  OdResult setEdgeVisibleAt(int index, bool visible);

  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;

 private:
  std::array<OdGePoint3d, 4> corners_;
  // Zero, the default, shows all four edges.
  int hiddenEdges_ = 0;  // one bit per invisible edge
};
