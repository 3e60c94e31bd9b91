// Entities along which one can travel. A class gives its geometry, parameters and pieces; the rest follows from them.
//
//   line 0 … length · ray, xline: distance from the base point · circle, arc: angle from the ECS X axis
//   ellipse: centre + cos t · major + sin t · minor · polylines: vertex number + fraction of the segment · spline:
//   knots
//
// Questions answer a result code because a curve may be unbounded, empty or not pass the point.
#pragma once
#include "entities/entity.h"

class OdDbCurve;
class OdDbSpline;
using OdDbCurveArray = OdArray<std::unique_ptr<OdDbCurve>>;

class OdDbCurve : public OdDbEntity {
  ODRX_DECLARE(OdDbCurve)
 public:
  // The exact extent; polylines are composed of their segments. Null when there is no geometry at all.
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
  // From the start; the length is that at the end. Distances beyond the ends follow the carrier, where there is one.
  OdResult getDistAtParam(double param, double& dist) const;
  OdResult getParamAtDist(double dist, double& param) const;
  OdResult getDistAtPoint(const OdGePoint3d& point, double& dist) const;
  OdResult getPointAtDist(double dist, OdGePoint3d& point) const;

  // At a vertex the outgoing segment counts, at the end the incoming one. On an arc of a polyline the length is the
  // radius.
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
  // The curves have the properties of this one. Corners of polylines: OFFSETGAPTYPE.
  OdResult getOffsetCurves(double dist, OdDbCurveArray& curves) const;
  virtual OdResult getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const;

  // Moves an end outwards along the curve's carrier; refused for a point within the curve or off the carrier.
  OdResult extend(double newParam);
  OdResult extend(bool extendStart, const OdGePoint3d& toPoint);
  virtual OdResult reverseCurve() { return eNotApplicable; }

  // A new curve on the plane; fails when it degenerates.
  OdResult getOrthoProjectedCurve(const OdGePlane& plane, std::unique_ptr<OdDbCurve>& projected) const;
  virtual OdResult getProjectedCurve(const OdGePlane& plane, const OdGeVector3d& direction,
                                     std::unique_ptr<OdDbCurve>& projected) const;
  virtual OdResult getSpline(std::unique_ptr<OdDbSpline>& spline) const;  // an equal spline
  // Not negative; an open curve counts as closed by a chord. Fails for non-planar and unbounded ones.
  virtual OdResult getArea(double& area) const;

  // The entity that holds a piece of geometry. Lines take the normal; arcs in its plane run about it, if need be the
  // other way round.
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
    double start = 1, end = 0;  // infinite where unbounded; reversed when the curve is empty
    bool isEmpty() const { return start > end; }
  };
  virtual Range range() const = 0;
  virtual double period() const { return 0; }  // of a carrier that returns into itself
  // These go on beyond the ends, where there is a carrier.
  virtual OdGePoint3d pointAt(double param) const = 0;
  virtual OdGeVector3d derivativeAt(double param, int order) const = 0;
  virtual double distanceAt(double param) const;      // from the start, negative before it
  virtual double paramAtDistance(double dist) const;  // NaN where there is nothing
  virtual double nearestParam(const OdGePoint3d& point, bool extend) const;
  virtual double nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const;
  // The part from one parameter to another; on closed curves `to` may lie up to one turn behind the end.
  virtual std::unique_ptr<OdDbCurve> piece(double from, double to) const = 0;
  virtual bool splitsAtSeam() const { return true; }       // of a closed curve
  virtual bool splitsAtOnePoint() const { return false; }  // of a closed curve that does not split at its seam
  virtual OdResult setRange(double /*start*/, double /*end*/) { return eInvalidInput; }
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;

 private:
  double within(double param) const;
};
