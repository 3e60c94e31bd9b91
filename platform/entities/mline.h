#pragma once
#include "entities/entity.h"

class OdDbMlineStyle;

// What one element of a multiline does on one segment.
struct OdMLSegment {
  // [0] offset along the miter; then, as distances along the segment, where drawing starts, stops, starts … The offset
  // alone: not drawn. Offset and 0: the whole segment. A start below 0 lies before the vertex. At the last vertex a
  // third entry is an overrun.
  OdGeDoubleArray params;
  OdGeDoubleArray fill;  // kept as it is
};

// Parallel lines along an axis, as their style says. Offsets count to the left of the way.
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
  OdResult setSupressStartCaps(bool suppress) { return change(noStartCaps_, suppress), eOk; }
  bool supressEndCaps() const { return noEndCaps_; }
  OdResult setSupressEndCaps(bool suppress) { return change(noEndCaps_, suppress), eOk; }

  // Miters follow each change of the axis or the style; breaks stay where they are. The lines of an axis that moves
  // stay as far beside it.
  OdResult appendSeg(const OdGePoint3d& point);
  OdResult removeLastSeg(OdGePoint3d& removed);
  void setAxis(const OdGePoint3dArray& points);  // with the lines as far beside it as they are, and without breaks
  int numVertices() const { return int(vertices_.size()); }
  OdGePoint3d vertexAt(int index) const;
  OdResult moveVertexAt(int index, const OdGePoint3d& point);
  OdGeVector3d axisAt(int index) const;   // unit direction of the segment that starts there
  OdGeVector3d miterAt(int index) const;  // unit, to the left
  OdResult getParametersAt(int index, OdArray<OdMLSegment>& elements) const;
  OdResult setParametersAt(int index, const OdArray<OdMLSegment>& elements);

  int element(const OdGePoint3d& point) const;  // the drawn one under the point, -1: none
  OdResult getClosestPointTo(const OdGePoint3d& point, OdGePoint3d& closest, bool extend = false,
                             bool excludeCaps = false) const;
  OdResult getClosestPointTo(const OdGePoint3d& point, const OdGeVector3d& direction, OdGePoint3d& closest,
                             bool extend = false, bool excludeCaps = false) const;

  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;  // the vertices of the axis
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override;  // an end lies where the lines are drawn to
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  struct Vertex {
    OdGePoint3d position;
    OdGeVector3d axis, miter;
    OdArray<OdMLSegment> elements;
  };
  // What is drawn: parts of elements, and caps and joints, which have no element.
  struct Stroke {
    OdGePoint3d start, end;
    double bulge = 0;
    int element = -1;
  };
  std::vector<OdGeVector3d> ways(int step) const;
  void rebuild();  // as the style says
  void follow(const std::vector<Vertex>& before);
  void keepBreaks(size_t index, const std::vector<Vertex>& before);
  void rebuildVertex(Vertex& vertex, const OdGeVector3d& back, const OdGeVector3d& on, const OdDbMlineStyle* style);
  bool hasElement(size_t vertex, size_t element) const;
  OdGePoint3d elementPoint(size_t vertex, size_t element) const;
  std::vector<Stroke> strokes(const OdDbMlineStyle* style, bool withCaps = true) const;
  void addCaps(const OdDbMlineStyle& style, bool atEnd, std::vector<Stroke>& strokes) const;

  std::vector<Vertex> vertices_;
  OdDbObjectId style_;
  OdGeVector3d normal_{0, 0, 1};
  double scale_ = 1;  // negative: the sides are exchanged, 0: all lines are one
  Justification justification_ = kTop;
  bool closed_ = false, noStartCaps_ = false, noEndCaps_ = false;
};
