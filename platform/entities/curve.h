// Base class of all curve entities. A subclass provides its geometry, parameter range and pieces; this class derives
// lengths, nearest points, splitting and offsets from them. Parameters by class:
//
//   line 0 … length · ray, xline: distance from the base point · circle, arc: angle from the ECS X axis
//   ellipse: centre + cos t · major + sin t · minor · polylines: vertex number + fraction of the segment · spline:
//   knots
//
// Queries return a result code because a curve may be unbounded, empty or not pass through the point.
#pragma once
#include "entities/entity.h"

class OdDbCurve;
class OdDbSpline;
using OdDbCurveArray = OdArray<std::unique_ptr<OdDbCurve>>;

class OdDbCurve : public OdDbEntity {
  ODRX_DECLARE(OdDbCurve)
 public:
  // The exact geometry; for polylines a composite of their segments. Null if the entity has no geometry.
  virtual std::unique_ptr<OdGeCurve3d> getGeCurve() const = 0;

  virtual bool isClosed() const { return false; }
  bool isPeriodic() const { return isClosed(); }
  OdResult getStartParam(double& param) const;
  OdResult getEndParam(double& param) const;
  OdResult getStartPoint(OdGePoint3d& point) const;
  OdResult getEndPoint(OdGePoint3d& point) const;

  OdResult getPointAtParam(double param, OdGePoint3d& point) const;
  // Fails if the point isn't on the curve. If the curve passes the point more than once, returns the lowest parameter.
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const;
  // Distances are measured along the curve from its start. Beyond the ends they continue on the curve's extension, if
  // it has one.
  OdResult getDistAtParam(double param, double& dist) const;
  OdResult getParamAtDist(double dist, double& param) const;
  OdResult getDistAtPoint(const OdGePoint3d& point, double& dist) const;
  OdResult getPointAtDist(double dist, OdGePoint3d& point) const;

  // At a vertex of a polyline uses the outgoing segment, at the end the incoming one. On a polyline arc the
  // derivative's length is the radius.
  OdResult getFirstDeriv(double param, OdGeVector3d& derivative) const;
  OdResult getFirstDeriv(const OdGePoint3d& point, OdGeVector3d& derivative) const;
  OdResult getSecondDeriv(double param, OdGeVector3d& derivative) const;

  // extend: includes the curve's extension beyond its ends, if it has one.
  OdResult getClosestPointTo(const OdGePoint3d& point, OdGePoint3d& closest, bool extend = false) const;
  // The point on the curve that appears nearest when seen along `direction`. A zero direction means the nearest in
  // space.
  OdResult getClosestPointTo(const OdGePoint3d& point, const OdGeVector3d& direction, OdGePoint3d& closest,
                             bool extend = false) const;

  // Free pieces with default properties, in this order when split at [a, b]:
  //   open curves               [start, a] [a, b] [b, end], no empty ones; unbounded ends become rays
  //   circle, ellipse, polyline [a, b] [b … seam … a]
  //   closed 2D and 3D polyline, closed spline: also split at the seam
  OdResult getSplitCurves(const OdGeDoubleArray& params, OdDbCurveArray& pieces) const;
  OdResult getSplitCurves(const OdGePoint3dArray& points, OdDbCurveArray& pieces) const;

  // Positive distances offset to the right of the direction of travel, seen against the normal: a counter-clockwise
  // circle grows. The results take over the properties of this curve. OFFSETGAPTYPE controls the corners of polylines.
  OdResult getOffsetCurves(double dist, OdDbCurveArray& curves) const;
  virtual OdResult getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const;

  // Moves an end outwards along the curve's extension. Fails for points within the curve or off the extension.
  OdResult extend(double newParam);
  OdResult extend(bool extendStart, const OdGePoint3d& toPoint);
  virtual OdResult reverseCurve() { return eNotApplicable; }

  // Projects the curve onto the plane as a new curve; fails if the result is degenerate.
  OdResult getOrthoProjectedCurve(const OdGePlane& plane, std::unique_ptr<OdDbCurve>& projected) const;
  virtual OdResult getProjectedCurve(const OdGePlane& plane, const OdGeVector3d& direction,
                                     std::unique_ptr<OdDbCurve>& projected) const;
  virtual OdResult getSpline(std::unique_ptr<OdDbSpline>& spline) const;  // an equivalent spline
  // Never negative; an open curve is closed by a chord. Fails for non-planar and unbounded curves.
  virtual OdResult getArea(double& area) const;

  // Creates the entity for a piece of geometry. Lines take `normal` as their normal; arcs in that plane run
  // counter-clockwise about it and are reversed if necessary.
  static std::unique_ptr<OdDbCurve> fromGeCurve(const OdGeCurve3d& curve,
                                                const OdGeVector3d& normal = OdGeVector3d::kZAxis);

  OdResult getTransformedCopy(const OdGeMatrix3d& matrix, std::unique_ptr<OdDbEntity>& copy) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getSubentPathsAtGsMarker(OdDb::SubentType type, int marker, const OdGePoint3d& pickPoint,
                                    const OdGeMatrix3d& worldToDisplay,
                                    OdArray<OdDbFullSubentPath>& paths) const override;
  std::unique_ptr<OdDbEntity> subentPtr(const OdDbFullSubentPath& path) const override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;

 protected:
  OdDbCurve() = default;

  struct Range {
    double start = 1, end = 0;  // infinite if unbounded; start > end if the curve is empty
    bool isEmpty() const { return start > end; }
  };
  virtual Range range() const = 0;
  virtual double period() const { return 0; }  // length of one turn if the curve's extension is closed
  // These also accept parameters beyond the ends if the curve has an extension.
  virtual OdGePoint3d pointAt(double param) const = 0;
  virtual OdGeVector3d derivativeAt(double param, int order) const = 0;
  virtual double distanceAt(double param) const;      // from the start; negative before it
  virtual double paramAtDistance(double dist) const;  // NaN if there is no such point
  virtual double nearestParam(const OdGePoint3d& point, bool extend) const;
  virtual double nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const;
  // The part between two parameters; on closed curves `to` may be up to one turn after the end.
  virtual std::unique_ptr<OdDbCurve> piece(double from, double to) const = 0;
  virtual bool splitsAtOnePoint() const { return false; }  // whether a closed curve can be opened there
  virtual OdResult setRange(double /*start*/, double /*end*/) { return eInvalidInput; }
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;

 private:
  double within(double param) const;
};
