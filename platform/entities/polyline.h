#pragma once
#include "entities/planar_polyline.h"

class OdDb2dPolyline;
class OdGeCircArc3d;
class OdGeLineSeg3d;

// The lightweight polyline: 2D vertices in the ECS of the normal at the elevation. Segment i runs from vertex i to the
// next one, the last one closes. Bulge = tan(included angle / 4), negative clockwise.
class OdDbPolyline : public PlanarPolyline {
  ODRX_CLASS(OdDbPolyline, OdDbCurve)
 public:
  enum SegType { kLine = 0, kArc = 1, kCoincident = 2, kPoint = 3, kEmpty = 4 };

  explicit OdDbPolyline(int room = 0) { points_.reserve(room); }  // starts empty

  int numVerts() const { return int(points_.size()); }
  // A width of -1 follows the constant width.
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
  void setClosed(bool closed);
  bool hasPlinegen() const { return plinegen_; }  // dashes run on through the vertices
  void setPlinegen(bool on);

  int numSegments() const { return segmentCount(); }
  SegType segType(int index) const;  // of the last vertex of an open polyline: kPoint
  // In the world. Of an arc segment the first gives the chord.
  OdResult getLineSegAt(int index, OdGeLineSeg3d& segment) const;
  // Follows the polyline: starts at vertex i and grows toward the next one about its own normal, which is the reversed
  // one for a negative bulge. Reference vector: the polyline's ECS X axis.
  OdResult getArcSegAt(int index, OdGeCircArc3d& arc) const;

  // Takes the shape and the properties of a simple or curve-fit 2D polyline; eNotApplicable for a spline-fit one.
  OdResult convertFrom(const OdDb2dPolyline& source);
  std::unique_ptr<OdDb2dPolyline> convertTo() const;

  OdGiPolyline shape() const override { return shape(0, numVerts()); }
  OdResult setShape(const OdGiPolyline& shape) override;
  std::unique_ptr<PlanarPolyline> withShape(const OdGiPolyline& shape) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  int segmentCount() const override;
  PathSegment segment(int index) const override;
  bool firstPoint(OdGePoint3d& point) const override { return !getPointAt(0, point); }
  bool splitsAtSeam() const override { return false; }
  bool splitsAtOnePoint() const override { return true; }
  std::unique_ptr<OdDbCurve> part(double from, double to) const override;

 private:
  struct Widths {
    double start, end;
    bool operator==(const Widths&) const = default;
  };
  bool has(int index) const { return index >= 0 && index < numVerts(); }
  OdGePoint3d worldPoint(int index) const;
  OdGiPolyline shape(int first, int end) const;

  std::vector<OdGePoint2d> points_;
  std::vector<double> bulges_;  // empty: all straight
  std::vector<Widths> widths_;  // empty: all have the constant width
  double constantWidth_ = 0;
};

// Replace a stored polyline by one of the other kind, which takes over its id, reactors and place in the draw order.
OdResult convertToLightweight(OdDbObjectId polyline2d);
OdResult convertTo2dPolyline(OdDbObjectId lightweight);
