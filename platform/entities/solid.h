// Filled triangles and quadrilaterals: OdDbSolid, and OdDbTrace for wide lines.
#pragma once
#include "entities/entity.h"
#include "entities/extruded.h"

// The outline runs through corners 0, 1, 3, 2; a triangle repeats its last corner. Corners are stored in the ECS: the
// constructor expects ECS points, and setNormal keeps the numbers. getPointAt and setPointAt use world coordinates.
class FilledQuad : public Extruded<OdDbEntity> {
 public:
  OdResult getPointAt(int index, OdGePoint3d& point) const;
  OdResult setPointAt(int index, const OdGePoint3d& point);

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
  FilledQuad() = default;
  FilledQuad(const OdGePoint3d& p0, const OdGePoint3d& p1, const OdGePoint3d& p2, const OdGePoint3d& p3);
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;

 private:
  std::array<OdGePoint2d, 4> corners_;
  double elevation_ = 0;
};

class OdDbSolid : public FilledQuad {
  ODRX_CLASS(OdDbSolid, OdDbEntity)
 public:
  OdDbSolid() = default;
  OdDbSolid(const OdGePoint3d& p0, const OdGePoint3d& p1, const OdGePoint3d& p2, const OdGePoint3d& p3)
      : FilledQuad(p0, p1, p2, p3) {}
  OdDbSolid(const OdGePoint3d& p0, const OdGePoint3d& p1, const OdGePoint3d& p2) : FilledQuad(p0, p1, p2, p2) {}
};

class OdDbTrace : public FilledQuad {
  ODRX_CLASS(OdDbTrace, OdDbEntity)
 public:
  OdDbTrace() = default;
  OdDbTrace(const OdGePoint3d& p0, const OdGePoint3d& p1, const OdGePoint3d& p2, const OdGePoint3d& p3)
      : FilledQuad(p0, p1, p2, p3) {}
};
