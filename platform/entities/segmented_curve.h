// Base class of all polylines: a chain of segments. The parameter is the vertex number plus the fraction of the
// segment.
#pragma once
#include "entities/curve.h"
#include "entities/path_segment.h"
#include "geometry/edge_tree.h"

class SegmentedCurve : public OdDbCurve {
 public:
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getArea(double& area) const override;
  // One line or arc per segment, except those of zero length.
  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getSubentPathsAtGsMarker(OdDb::SubentType type, int marker, const OdGePoint3d& pickPoint,
                                    const OdGeMatrix3d& worldToDisplay,
                                    OdArray<OdDbFullSubentPath>& paths) const override;
  std::unique_ptr<OdDbEntity> subentPtr(const OdDbFullSubentPath& path) const override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;

  virtual int segmentCount() const { return int(segments().size()); }
  std::unique_ptr<OdGeCurve3d> segmentCurve(int index) const;
  OdGePoint3dArray middlesOfSegments() const;

 protected:
  virtual std::vector<PathSegment> segments() const = 0;
  virtual PathSegment segment(int index) const { return segments()[index]; }
  virtual bool firstPoint(OdGePoint3d& point) const = 0;                      // false if there are no vertices
  virtual std::unique_ptr<OdDbCurve> part(double from, double to) const = 0;  // does the work of piece()

  Range range() const override;
  OdGePoint3d pointAt(double param) const override;
  OdGeVector3d derivativeAt(double param, int order) const override;
  double distanceAt(double param) const override;
  double paramAtDistance(double dist) const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const final;
  bool splitsAtOnePoint() const final { return true; }
  double nearestParam(const OdGePoint3d& point, bool extend) const override;
  double nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;

 private:
  friend class PlacesOnPolyline;
  struct Area {
    double size = 0;
    OdGePoint3d center;
  };
  OdResult measure(Area& area) const;
  std::unique_ptr<OdDbCurve> segmentEntity(const PathSegment& segment) const;
};

// Finds the parameters of points on a polyline. Uses a spatial index, so that many points take little longer than one.
class PlacesOnPolyline {
 public:
  explicit PlacesOnPolyline(const SegmentedCurve& polyline);
  OdGeDoubleArray paramsAt(const OdGePoint3dArray& points, const OdGeTol& tol) const;  // only of points on it
  OdGeDoubleArray passesAt(const OdGePoint3d& point) const;  // several if the polyline intersects itself at the point

 private:
  std::vector<int> segmentsNear(const OdGePoint3d& point, const OdGeTol& tol) const;

  std::vector<PathSegment> segments_;
  EdgeTree tree_;
  bool isClosed_;
};
