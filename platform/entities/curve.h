// Entities along which one can travel. A class gives its geometry, parameters and pieces; the rest follows from them.
//
//   line 0 … length · ray, xline: distance from the base point · circle, arc: angle from the ECS X axis
//   ellipse: centre + cos t · major + sin t · minor · polylines: vertex number + fraction of the segment · spline:
//   knots
//
// Questions answer a result code because a curve may be unbounded, degenerate or not pass the point.
#pragma once
#include "entities/entity.h"

class OdDbCurve;
class OdDbSpline;
class OdGeCurve3d;
using OdDbCurveArray = OdArray<std::unique_ptr<OdDbCurve>>;

class OdDbCurve : public OdDbEntity {
  ODRX_DECLARE(OdDbCurve)
 public:
  // The exact extent; polylines are composed of their segments. Null when the curve is a mere point.
  virtual std::unique_ptr<OdGeCurve3d> getGeCurve() const = 0;

  virtual bool isClosed() const { return false; }
  bool isPeriodic() const { return isClosed(); }
  OdResult getStartParam(double& param) const;
  OdResult getEndParam(double& param) const;
  OdResult getStartPoint(OdGePoint3d& point) const;
  OdResult getEndPoint(OdGePoint3d& point) const;

  OdResult getPointAtParam(double param, OdGePoint3d& point) const;
  // Fails when the point is off the curve. At a point passed twice: the lowest parameter.
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const;
  OdResult getDistAtParam(double param, double& dist) const;  // from the start; the length is that at the end
  OdResult getParamAtDist(double dist, double& param) const;
  OdResult getDistAtPoint(const OdGePoint3d& point, double& dist) const;
  OdResult getPointAtDist(double dist, OdGePoint3d& point) const;

  // At a vertex the outgoing segment counts, at the end the incoming one.
  OdResult getFirstDeriv(double param, OdGeVector3d& derivative) const;
  OdResult getFirstDeriv(const OdGePoint3d& point, OdGeVector3d& derivative) const;
  OdResult getSecondDeriv(double param, OdGeVector3d& derivative) const;

  // extend: beyond the ends, where the curve has a carrier.
  OdResult getClosestPointTo(const OdGePoint3d& point, OdGePoint3d& closest, bool extend = false) const;
  // Nearest as seen along the direction; the result lies on the curve. A zero direction: the form above.
  OdResult getClosestPointTo(const OdGePoint3d& point, const OdGeVector3d& direction, OdGePoint3d& closest,
                             bool extend = false) const;

  // Free pieces without layer or colour, in this order for [a, b]:
  //   open curves               [start, a] [a, b] [b, end], no empty ones; unbounded ends come back as rays
  //   circle, ellipse, polyline [a, b] [b … seam … a]
  //   closed 2D and 3D polyline, closed spline: cut at the seam too
  OdResult getSplitCurves(const OdGeDoubleArray& params, OdDbCurveArray& pieces) const;
  OdResult getSplitCurves(const OdGePoint3dArray& points, OdDbCurveArray& pieces) const;

  // Positive: to the right of the direction of travel, seen against the normal. A counter-clockwise circle grows.
  OdResult getOffsetCurves(double dist, OdDbCurveArray& curves) const;
  virtual OdResult getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const;

  virtual OdResult extend(double newParam);
  OdResult extend(bool extendStart, const OdGePoint3d& toPoint);  // an end moves onto a point of the curve's carrier
  virtual OdResult reverseCurve() { return eNotApplicable; }

  // A new curve on the plane; fails when it degenerates.
  OdResult getOrthoProjectedCurve(const OdGePlane& plane, std::unique_ptr<OdDbCurve>& projected) const;
  virtual OdResult getProjectedCurve(const OdGePlane& plane, const OdGeVector3d& direction,
                                     std::unique_ptr<OdDbCurve>& projected) const;
  virtual OdResult getSpline(std::unique_ptr<OdDbSpline>& spline) const;  // an equal spline
  // Not negative; an open curve counts as closed by a chord. Fails for non-planar and unbounded ones.
  virtual OdResult getArea(double& area) const;

  // The entity that holds a piece of geometry. The normal serves where the geometry has no plane of its own.
  static std::unique_ptr<OdDbCurve> fromGeCurve(const OdGeCurve3d& curve,
                                                const OdGeVector3d& normal = OdGeVector3d::kZAxis);

  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  std::unique_ptr<OdDbEntity> subentPtr(const OdDbFullSubentPath& path) const override;

 protected:
  OdDbCurve() = default;

  struct Range {
    double start, end;  // infinite where unbounded
  };
  virtual Range range() const = 0;
  // Also beyond the ends, where there is a carrier.
  virtual OdGePoint3d pointAt(double param) const = 0;
  virtual OdGeVector3d derivativeAt(double param, int order) const = 0;
  virtual double nearestParam(const OdGePoint3d& point, bool extend) const;
  virtual double nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const;
  virtual double lengthBetween(double from, double to) const;
  // The part from one parameter to another; on closed curves `from` may lie behind `to`.
  virtual std::unique_ptr<OdDbCurve> piece(double from, double to) const = 0;
  virtual bool splitsAtSeam() const { return true; }  // of a closed curve
};
