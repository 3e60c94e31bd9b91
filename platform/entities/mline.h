#pragma once
#include "entities/entity.h"

// What one element of a multiline does on one segment.
struct OdMLSegment {
  // [0] offset along the miter; then, as distances along the segment, where drawing starts, stops, starts … The offset
  // alone: not drawn. Offset and 0: the whole segment. A start below 0 lies before the vertex. At the last vertex a
  // third entry is an overrun.
  OdGeDoubleArray params;
  OdGeDoubleArray fill;
};

// Parallel lines along an axis, as their style says.
class OdDbMline : public OdDbEntity {
  ODRX_CLASS(OdDbMline, OdDbEntity)
 public:
  enum Justification { kTop = 0, kZero = 1, kBottom = 2 };
  OdDbMline() = default;

  OdDbObjectId style() const { return style_; }
  OdResult setStyle(OdDbObjectId id);
  double scale() const { return scale_; }
  OdResult setScale(double scale);
  Justification justification() const { return justification_; }
  OdResult setJustification(Justification justification);
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;
  bool closedMline() const { return closed_; }
  OdResult setClosedMline(bool closed);
  bool supressStartCaps() const { return noStartCaps_; }
  OdResult setSupressStartCaps(bool suppress);
  bool supressEndCaps() const { return noEndCaps_; }
  OdResult setSupressEndCaps(bool suppress);

  // Each change of the axis sets miters and breaks anew.
  OdResult appendSeg(const OdGePoint3d& point);
  OdResult removeLastSeg(OdGePoint3d& lastVertex);
  int numVertices() const { return int(vertices_.size()); }
  OdGePoint3d vertexAt(int index) const;
  OdResult moveVertexAt(int index, const OdGePoint3d& point);
  OdGeVector3d axisAt(int index) const;   // unit direction of the segment that starts there
  OdGeVector3d miterAt(int index) const;  // unit
  OdResult getParametersAt(int index, OdArray<OdMLSegment>& elements) const;
  OdResult setParametersAt(int index, const OdArray<OdMLSegment>& elements);

  int element(const OdGePoint3d& point) const;  // under the point, -1: none
  OdResult getClosestPointTo(const OdGePoint3d& point, OdGePoint3d& closest, bool extend, bool excludeCaps) const;
  OdResult getClosestPointTo(const OdGePoint3d& point, const OdGeVector3d& direction, OdGePoint3d& closest, bool extend,
                             bool excludeCaps) const;

  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;

 private:
  struct Vertex {
    OdGePoint3d position;
    OdGeVector3d axis, miter;
    OdArray<OdMLSegment> elements;
  };
  void rebuild();

  std::vector<Vertex> vertices_;
  OdDbObjectId style_;
  OdGeVector3d normal_{0, 0, 1};
  double scale_ = 1;
  Justification justification_ = kTop;
  bool closed_ = false, noStartCaps_ = false, noEndCaps_ = false;
};
