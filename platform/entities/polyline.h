#pragma once
#include "entities/planar_polyline.h"

class OdDb2dPolyline;
class OdGeCircArc3d;
class OdGeLineSeg3d;

// The lightweight polyline: 2D vertices in the ECS of its normal, at its elevation. Segment i runs from vertex i to the
// next one; on closed polylines the last segment returns to vertex 0. Bulge = tan(included angle / 4), negative if
// clockwise.
class OdDbPolyline : public PlanarPolyline {
  ODRX_CLASS(OdDbPolyline, OdDbCurve)
 public:
  enum SegType { kLine = 0, kArc = 1, kCoincident = 2, kPoint = 3, kEmpty = 4 };

  explicit OdDbPolyline(int room = 0) { points_.reserve(room); }  // creates an empty polyline; `room` is only reserved

  int numVerts() const { return int(points_.size()); }
  // A width of -1 means the constant width.
  OdResult addVertexAt(int index, OdGePoint2d point, double bulge = 0, double startWidth = -1, double endWidth = -1);
  OdResult removeVertexAt(int index);
  OdResult getPointAt(int index, OdGePoint2d& point) const;  // ECS
  OdResult getPointAt(int index, OdGePoint3d& point) const;  // WCS
  OdResult setPointAt(int index, OdGePoint2d point);
  OdResult getBulgeAt(int index, double& bulge) const;
  OdResult setBulgeAt(int index, double bulge);
  OdResult getWidthsAt(int index, double& startWidth, double& endWidth) const;
  OdResult setWidthsAt(int index, double startWidth, double endWidth);
  OdResult getConstantWidth(double& width) const;  // fails if the widths differ
  OdResult setConstantWidth(double width);         // replaces all widths
  bool hasWidth() const;
  bool hasBulges() const;
  bool isOnlyLines() const { return !hasBulges(); }
  void setClosed(bool closed);
  bool hasPlinegen() const { return plinegen_; }  // the dash pattern continues through the vertices
  void setPlinegen(bool on);

  int numSegments() const { return segmentCount(); }
  SegType segType(int index) const;  // kPoint for the last vertex of an open polyline
  // In world coordinates. For an arc segment returns its chord.
  OdResult getLineSegAt(int index, OdGeLineSeg3d& segment) const;
  // In world coordinates. The arc starts at vertex i and runs to the next one, counter-clockwise about its own normal,
  // which is opposite to the polyline's for a negative bulge. Its reference vector is the polyline's ECS X axis.
  OdResult getArcSegAt(int index, OdGeCircArc3d& arc) const;

  // Copies the shape and properties of a simple or curve-fit 2D polyline; eNotApplicable for a spline-fit one.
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
  std::vector<double> bulges_;  // empty if all segments are straight
  std::vector<Widths> widths_;  // empty if all have the constant width
  double constantWidth_ = 0;
};

// Replace a stored polyline by one of the other class, which takes over its id, reactors and position in the draw
// order.
OdResult convertToLightweight(OdDbObjectId polyline2d);
OdResult convertTo2dPolyline(OdDbObjectId lightweight);
