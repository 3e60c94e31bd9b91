// Leaders: lines with an arrowhead that connect a text, tolerance or block to the object that it describes.
#pragma once
#include "annotation/dimension_overrides.h"
#include "core/at_start.h"
#include "database/follow_up.h"
#include "entities/curve.h"

class OdDbLeader : public DimensionStyled<OdDbCurve>, public Follower {
  ODRX_CLASS(OdDbLeader, OdDbCurve)
 public:
  // The first vertex is the tip of the arrowhead. Consecutive vertices must differ.
  OdResult appendVertex(const OdGePoint3d& point);
  OdResult setVertexAt(int index, const OdGePoint3d& point);
  OdResult removeLastVertex();
  int numVertices() const { return int(vertices_.size()); }
  OdGePoint3d vertexAt(int index) const;
  OdGePoint3d firstVertex() const { return vertexAt(0); }
  OdGePoint3d lastVertex() const { return vertexAt(numVertices() - 1); }
  OdResult setPlane(const OdGePlane& plane);
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;

  bool isSplined() const { return isSplined_; }
  OdResult setToSplineLeader() { return change(isSplined_, true); }
  OdResult setToStraightLeader() { return change(isSplined_, false); }
  bool isArrowHeadEnabled() const { return hasArrow_; }
  OdResult enableArrowHead(bool on = true) { return change(hasArrow_, on); }

  OdResult attachAnnotation(OdDbObjectId id);  // the leader follows the annotation; null detaches it
  OdDbObjectId annotationObjId() const { return annotation_.isResident() ? annotation_ : OdDbObjectId(); }
  OdGeVector3d annotationOffset() const { return offset_; }
  OdResult setAnnotationOffset(const OdGeVector3d& offset) { return change(offset_, offset); }
  OdResult evaluateLeader();  // moves the last vertex to the annotation
  void textResized(double factor);  // to be called after a change of size that leaves the leader alone

  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;  // the line without the arrowhead
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;  // the vertices
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }
  void resizeAnnotation(double factor) override {
    DimensionStyled::resizeAnnotation(factor);
    offset_ *= factor;
    textHeight_ *= factor;
    textWidth_ *= factor;  // size of the annotation, for the line under the text
  }
  void followUp() override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  void subAppended() override;
  void modified(const OdDbObject* notifier) override;
  Range range() const override;
  OdGePoint3d pointAt(double param) const override;
  OdGeVector3d derivativeAt(double param, int order) const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  friend struct ScaleRepresentationOf;
  enum AnnotationType { kMText, kTolerance, kBlock, kNoAnnotation };
  template <class T>
  OdResult change(T& field, std::type_identity_t<T> value) {
    assertWriteEnabled();
    field = std::move(value);
    return eOk;
  }
  // An erased annotation may be restored by undo.
  AnnotationType shownType() const { return annotation_ && !annotation_.isResident() ? kNoAnnotation : type_; }
  double scale() const { return dimscale() > 0 ? dimscale() : 1; }
  double arrowSize() const { return hasArrow_ ? dimasz() * scale() : 0; }
  void hangText();
  void scaleOffset(double factor);
  OdGeVector3d offsetAlong(const OdGeVector3d& x, const OdGeVector3d& y) const;
  OdGePoint3dArray fullPath() const;  // the vertices, plus the hook line and the line under the text
  OdDbEntityArray parts() const;
  static void completeLinks(OdDbDatabase* database);
  static const AtStart registered_;

  std::vector<OdGePoint3d> vertices_;
  OdGeVector3d normal_{0, 0, 1}, horizontal_{1, 0, 0}, offset_, blockOffset_;
  OdDbObjectId annotation_;
  AnnotationType type_ = kNoAnnotation;
  bool isSplined_ = false, hasArrow_ = true, hasHook_ = false, hookIsCodirectional_ = false;
  double textHeight_ = 0, textWidth_ = 0;
  int byBlockColor_ = 7;
  bool isBeingRead_ = false;
  bool hasToHangText_ = false;
  bool hasToFollow_ = false;
};
