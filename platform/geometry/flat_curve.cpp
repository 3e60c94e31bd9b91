/*
 * Rebuilds a curve of one dimension as the matching class of the other, chosen by its type.
 * Angles, radii and knots carry over, so parameters keep their meaning. Going to the plane drops
 * z; going to space sets z = 0, and the overload with a plane then moves that result to its place.
 * Types without a counterpart give null, which callers must check for.
 */
#include "geometry/flat_curve.h"

#include "geometry/arc2d.h"
#include "geometry/ellipse2d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/nurbs3d.h"

OdGeCurve2dPtr flatCurve(const OdGeCurve3d& curve) {
  switch (curve.type()) {
    case OdGeType::lineSeg:
      // A segment is rebuilt from its points at parameters 0 and 1.
      return std::make_unique<OdGeLineSeg2d>(curve.evalPoint(0).convert2d(), curve.evalPoint(1).convert2d());
    case OdGeType::ray:
      return std::make_unique<OdGeRay2d>(curve.evalPoint(0).convert2d(), curve.firstDeriv(0).convert2d());
    case OdGeType::line:
      return std::make_unique<OdGeLine2d>(curve.evalPoint(0).convert2d(), curve.firstDeriv(0).convert2d());
    case OdGeType::circArc: {
      auto& arc = static_cast<const OdGeCircArc3d&>(curve);
      // Radius and angles are taken over as they are, so the arc is expected to lie parallel to
      // the XY plane. Seen from above, a normal pointing down means clockwise.
      return std::make_unique<OdGeCircArc2d>(arc.center().convert2d(), arc.radius(), arc.startAng(), arc.endAng(),
                                             arc.refVec().convert2d(), arc.normal().z < 0);
    }
    case OdGeType::ellipArc: {
      auto& arc = static_cast<const OdGeEllipArc3d&>(curve);
      // No clockwise flag is needed: the side of the minor axis carries the direction.
      return std::make_unique<OdGeEllipArc2d>(arc.center().convert2d(), arc.majorAxis().convert2d(),
                                              arc.minorAxis().convert2d(), arc.majorRadius(), arc.minorRadius(),
                                              arc.startAng(), arc.endAng());
    }
    case OdGeType::nurbCurve: {
      OdGeNurbsData data = static_cast<const OdGeNurbCurve3d&>(curve).data();
      // Flattening the control points flattens the whole curve, because a NURBS curve follows any
      // affine map of its points. Knots and weights stay the same. This works on a copy, so the
      // source keeps its heights.
      for (auto& p : data.points) p.z = 0;
      return std::make_unique<OdGeNurbCurve2d>(std::move(data));
    }
    default:
      return nullptr;
  }
}

OdGeCurve3dPtr curveInSpace(const OdGeCurve2d& curve) {
  switch (curve.type()) {
    case OdGeType::lineSeg:
      return std::make_unique<OdGeLineSeg3d>(OdGePoint3d(curve.evalPoint(0)), OdGePoint3d(curve.evalPoint(1)));
    case OdGeType::ray:
      return std::make_unique<OdGeRay3d>(OdGePoint3d(curve.evalPoint(0)), OdGeVector3d(curve.firstDeriv(0)));
    case OdGeType::line:
      return std::make_unique<OdGeLine3d>(OdGePoint3d(curve.evalPoint(0)), OdGeVector3d(curve.firstDeriv(0)));
    case OdGeType::circArc: {
      auto& arc = static_cast<const OdGeCircArc2d&>(curve);
      // The direction of the normal takes the place of the clockwise flag, so the angles still run
      // the same way round.
      return std::make_unique<OdGeCircArc3d>(OdGePoint3d(arc.center()), OdGeVector3d(0, 0, arc.isClockWise() ? -1 : 1),
                                             OdGeVector3d(arc.refVec()), arc.radius(), arc.startAng(), arc.endAng());
    }
    case OdGeType::ellipArc: {
      auto& arc = static_cast<const OdGeEllipArc2d&>(curve);
      return std::make_unique<OdGeEllipArc3d>(OdGePoint3d(arc.center()), OdGeVector3d(arc.majorAxis()),
                                              OdGeVector3d(arc.minorAxis()), arc.majorRadius(), arc.minorRadius(),
                                              arc.startAng(), arc.endAng());
    }
    case OdGeType::nurbCurve:
      return std::make_unique<OdGeNurbCurve3d>(static_cast<const OdGeNurbCurve2d&>(curve).data());
    default:
      return nullptr;
  }
}

OdGeCurve3dPtr curveInSpace(const OdGeCurve2d& curve, const OdGePlane& plane) {
  const OdGeCurve3dPtr flat = curveInSpace(curve);
  // Null passes through if the type has no counterpart; transformed() can also return null, as for
  // an ellipse shrunk to a point.
  return flat ? flat->transformed(plane.toWorld()) : nullptr;
}
