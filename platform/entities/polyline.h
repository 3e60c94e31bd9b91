#pragma once
#include "entities/curve.h"

class OdDb2dPolyline;
class OdGeCircArc3d;
class OdGeLineSeg3d;

// The lightweight polyline: 2D vertices in the ECS of the normal at the elevation. Segment i runs from vertex i to the
// next one, the last one closes. Bulge = tan(included angle / 4), negative clockwise.
class OdDbPolyline : public OdDbCurve {
  ODRX_CLASS(OdDbPolyline, OdDbCurve)
 public:
  enum SegType { kLine = 0, kArc = 1, kCoincident = 2, kPoint = 3, kEmpty = 4 };

  explicit OdDbPolyline(int room = 0);  // starts empty

  int numVerts() const { return int(points_.size()); }
  OdResult addVertexAt(int index, OdGePoint2d point, double bulge = 0, double startWidth = -1, double endWidth = -1);
  OdResult removeVertexAt(int index);
  OdResult getPointAt(int index, OdGePoint2d& point) const;  // ECS
  OdResult getPointAt(int index, OdGePoint3d& point) const;  // world
  OdResult setPointAt(int index, OdGePoint2d point);
  OdResult getBulgeAt(int index, double& bulge) const;
  OdResult setBulgeAt(int index, double bulge);
  OdResult getWidthsAt(int index, double& startWidth, double& endWidth) const;
  OdResult setWidthsAt(int index, double startWidth, double endWidth);
  OdResult getConstantWidth(double& width) const;  // fails when the widths differ
  OdResult setConstantWidth(double width);         // replaces all widths
  bool hasWidth() const;
  bool hasBulges() const;
  bool isOnlyLines() const { return !hasBulges(); }
  bool isClosed() const override { return closed_; }
  void setClosed(bool closed);
  bool hasPlinegen() const { return plinegen_; }
  void setPlinegen(bool on);
  double thickness() const override { return thickness_; }
  OdResult setThickness(double thickness) override;
  double elevation() const override { return elevation_; }
  OdResult setElevation(double elevation) override;
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;  // keeps the 2D vertices

  int numSegments() const;
  SegType segType(int index) const;  // of the last vertex of an open polyline: kPoint
  // In the world. Of an arc segment the first gives the chord.
  OdResult getLineSegAt(int index, OdGeLineSeg3d& segment) const;
  // Follows the polyline: starts at vertex i and grows toward the next one about its own normal, which is the reversed
  // one for a negative bulge. Reference vector: the polyline's ECS X axis.
  OdResult getArcSegAt(int index, OdGeCircArc3d& arc) const;

  // Takes the shape and the properties of a simple or curve-fit 2D polyline; eNotApplicable for a spline-fit one.
  OdResult convertFrom(const OdDb2dPolyline& source);
  std::unique_ptr<OdDb2dPolyline> convertTo() const;

  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const override;
  OdResult extend(double newParam) override;
  using OdDbCurve::extend;
  OdResult reverseCurve() override;
  OdResult getArea(double& area) const override;
  OdResult getProjectedCurve(const OdGePlane& plane, const OdGeVector3d& direction,
                             std::unique_ptr<OdDbCurve>& projected) const override;
  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getTransformedCopy(const OdGeMatrix3d& matrix, std::unique_ptr<OdDbEntity>& copy) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getSubentPathsAtGsMarker(OdDb::SubentType type, int marker, const OdGePoint3d& pickPoint,
                                    const OdGeMatrix3d& worldToDisplay,
                                    OdArray<OdDbFullSubentPath>& paths) const override;
  std::unique_ptr<OdDbEntity> subentPtr(const OdDbFullSubentPath& path) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  Range range() const override { return {0, double(numSegments())}; }
  OdGePoint3d pointAt(double param) const override;
  OdGeVector3d derivativeAt(double param, int order) const override;
  double nearestParam(const OdGePoint3d& point, bool extend) const override;
  double lengthBetween(double from, double to) const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;
  bool splitsAtSeam() const override { return false; }

 private:
  struct Widths {
    double start = 0, end = 0;
  };
  std::vector<OdGePoint2d> points_;
  std::vector<double> bulges_;  // empty: all straight
  std::vector<Widths> widths_;  // empty: all have the constant width
  OdGeVector3d normal_{0, 0, 1};
  double elevation_ = 0, thickness_ = 0, constantWidth_ = 0;
  bool closed_ = false, plinegen_ = false;
};

// Replace a stored polyline by one of the other kind, which takes over its id, reactors and place in the draw order.
OdResult convertToLightweight(OdDbObjectId polyline2d);
OdResult convertTo2dPolyline(OdDbObjectId lightweight);
