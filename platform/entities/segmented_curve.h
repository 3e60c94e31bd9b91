// What all polylines have in common: a chain of segments, with parameters of vertex number plus fraction.
#pragma once
#include "entities/curve.h"
#include "entities/path_segment.h"
#include "geometry/edge_tree.h"

class SegmentedCurve : public OdDbCurve {
 public:
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getArea(double& area) const override;
  // One line or arc per segment; those without length are left out.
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
  virtual bool firstPoint(OdGePoint3d& point) const = 0;                      // false without any vertex
  virtual std::unique_ptr<OdDbCurve> part(double from, double to) const = 0;  // as `piece`

  Range range() const override;
  OdGePoint3d pointAt(double param) const override;
  OdGeVector3d derivativeAt(double param, int order) const override;
  double distanceAt(double param) const override;
  double paramAtDistance(double dist) const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const final;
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

// Where points lie on a polyline: many take little longer than one.
class PlacesOnPolyline {
 public:
  explicit PlacesOnPolyline(const SegmentedCurve& polyline);
  OdGeDoubleArray paramsAt(const OdGePoint3dArray& points, const OdGeTol& tol) const;  // of those that lie on it
  OdGeDoubleArray passesAt(const OdGePoint3d& point) const;  // it may run through itself there

 private:
  std::vector<int> segmentsNear(const OdGePoint3d& point, const OdGeTol& tol) const;

  std::vector<PathSegment> segments_;
  EdgeTree tree_;
  bool isClosed_;
};
