/*
 * Projects what defines the curve, namely control points or a base point with vectors, instead of
 * sampling it. Since the projection is affine, parameters and weights stay valid, and a tilted
 * circle becomes an ellipse.
 */
#include "geometry/projected_curve.h"

ProjectedCurve::ProjectedCurve(const OdGeCurve3d& curve, const OdGePlane& plane) {
  OdGeInterval range = curve.getInterval();
  // Vectors have no position, so the plane's origin plays no part.
  auto flat = [&](const OdGeVector3d& v) {
    OdGePoint3d origin;
    OdGeVector3d x, y;
    plane.get(origin, x, y);
    return OdGeVector2d(v.dotProduct(x), v.dotProduct(y));
  };
  if (curve.type() == OdGeType::nurbCurve) {
    data = static_cast<const OdGeNurbCurve3d&>(curve).data();
    // Changes the copy in `data`, not the curve, and must finish before the shape is made from it.
    for (auto& p : data.points) p = OdGePoint3d(plane.paramOf(p));
    shape = PlanarShape::fromNurbs(data);
  } else if (curve.type() == OdGeType::circArc) {
    auto& arc = static_cast<const OdGeCircArc3d&>(curve);
    OdGeVector3d u = arc.refVec() * arc.radius();
    shape = PlanarShape::fromConic(plane.paramOf(arc.center()), flat(u), flat(arc.normal().crossProduct(u)),
                                   range.lowerBound(), range.upperBound());
  } else if (curve.type() == OdGeType::ellipArc) {
    auto& arc = static_cast<const OdGeEllipArc3d&>(curve);
    shape = PlanarShape::fromConic(plane.paramOf(arc.center()), flat(arc.majorAxis() * arc.majorRadius()),
                                   flat(arc.minorAxis() * arc.minorRadius()), range.lowerBound(), range.upperBound());
  } else {
    // The cast is unchecked, so curves that get here must be linear.
    auto& line = static_cast<const OdGeLinearEnt3d&>(curve);
    shape = PlanarShape::fromLine(plane.paramOf(line.pointOnLine()), flat(line.firstDeriv(0)), range.lowerBound(),
                                  range.upperBound());
  }
}
