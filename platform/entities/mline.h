#pragma once
#include "entities/entity.h"

class OdDbMlineStyle;

// The state of one element (parallel line) on one segment of a multiline.
struct OdMLSegment {
  // [0] is the offset along the miter. The other values are distances along the segment at which drawing alternately
  // starts and stops.
  // - only the offset: the element isn't drawn
  // - offset and 0: the whole segment is drawn
  // - first start below 0: drawing starts before the vertex
  // - a third value at the last vertex: extension beyond the end
  OdGeDoubleArray params;
  OdGeDoubleArray fill;  // fill parameters, stored but not used
};

// A multiline: parallel lines along an axis, as defined by its multiline style. Positive offsets are to the left of the
// direction of travel.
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
  OdResult setSupressStartCaps(bool suppress) { return change(noStartCaps_, suppress); }
  bool supressEndCaps() const { return noEndCaps_; }
  OdResult setSupressEndCaps(bool suppress) { return change(noEndCaps_, suppress); }

  // Miters are recalculated whenever the axis or the style changes; breaks stay where they are. When the axis moves,
  // the lines keep their distance from it.
  OdResult appendSeg(const OdGePoint3d& point);
  OdResult removeLastSeg(OdGePoint3d& removed);
  void setAxis(const OdGePoint3dArray& points);  // keeps the lines' offsets, removes breaks
  int numVertices() const { return int(vertices_.size()); }
  OdGePoint3d vertexAt(int index) const;
  OdResult moveVertexAt(int index, const OdGePoint3d& point);
  OdGeVector3d axisAt(int index) const;   // unit direction of the segment that starts at the vertex
  OdGeVector3d miterAt(int index) const;  // unit vector to the left
  OdResult getParametersAt(int index, OdArray<OdMLSegment>& elements) const;
  OdResult setParametersAt(int index, const OdArray<OdMLSegment>& elements);

  int element(const OdGePoint3d& point) const;  // index of the visible element at the point; -1 if none
  OdResult getClosestPointTo(const OdGePoint3d& point, OdGePoint3d& closest, bool extend = false,
                             bool excludeCaps = false) const;
  OdResult getClosestPointTo(const OdGePoint3d& point, const OdGeVector3d& direction, OdGePoint3d& closest,
                             bool extend = false, bool excludeCaps = false) const;

  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;  // vertices of the axis
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  // The vertices, then the middle of each break. If the lines were cut off at an end, the point where they end now
  // replaces the vertex.
  OdResult getStretchPoints(OdGePoint3dArray& points) const override;
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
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
  // A line or arc to draw. Caps and joints belong to no element (-1).
  struct Stroke {
    OdGePoint3d start, end;
    double bulge = 0;
    int element = -1;
  };
  std::vector<OdGeVector3d> directions(int step) const;
  void rebuild();  // recalculates all vertices from the style
  struct Break {
    size_t vertex, element, param;  // param: index of the value where the break starts; it ends at the next one
  };
  std::vector<Break> breaks() const;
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
  double scale_ = 1;  // negative: sides exchanged; 0: all lines coincide
  Justification justification_ = kTop;
  bool closed_ = false, noStartCaps_ = false, noEndCaps_ = false;
};
