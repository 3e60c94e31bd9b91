#include "solids/draw_edge.h"

#include "geometry/arc2d.h"
#include "geometry/ellipse2d.h"
#include "geometry/linear3d.h"
#include "geometry/nurbs2d.h"
#include "geometry/nurbs3d.h"
#include "graphics/draw.h"

void drawEdge(const OdGeCurve3d& edge, OdGiWorldDraw* draw) {
  const OdGeInterval range = edge.getInterval();
  OdGiGeometry& geometry = draw->geometry();
  if (edge.type() == OdGeType::lineSeg) {
    const OdGePoint3d ends[] = {edge.evalPoint(range.lowerBound()), edge.evalPoint(range.upperBound())};
    geometry.polyline(ends);
  } else if (edge.type() == OdGeType::circArc) {
    const auto& arc = static_cast<const OdGeCircArc3d&>(edge);
    const double sweep = arc.endAng() - arc.startAng();
    if (sweep >= Oda2PI - 1e-9) return geometry.circle(arc.center(), arc.radius(), arc.normal());
    geometry.circularArc(arc.center(), arc.radius(), arc.normal(), arc.startPoint() - arc.center(), sweep);
  } else if (edge.type() == OdGeType::ellipArc) {
    geometry.ellipArc(static_cast<const OdGeEllipArc3d&>(edge));
  } else {
    geometry.nurbs(OdGeNurbCurve3d::fromCurve(edge));
  }
}

OdGeCurve3dPtr curveOnPlane(const OdGeCurve2d& curve, const OdGePlane& plane) {
  const OdGeInterval range = curve.getInterval();
  OdGePoint3d origin;
  OdGeVector3d u, v;
  plane.get(origin, u, v);
  const auto raised = [&](OdGeVector2d vector) { return u * vector.x + v * vector.y; };
  if (curve.type() == OdGeType::circArc) {
    const auto& arc = static_cast<const OdGeCircArc2d&>(curve);
    return std::make_unique<OdGeCircArc3d>(plane.evalPoint(arc.center()),
                                           arc.isClockWise() ? -plane.normal() : plane.normal(), raised(arc.refVec()),
                                           arc.radius(), arc.startAng(), arc.endAng());
  }
  if (curve.type() == OdGeType::ellipArc) {
    const auto& arc = static_cast<const OdGeEllipArc2d&>(curve);
    return std::make_unique<OdGeEllipArc3d>(plane.evalPoint(arc.center()), raised(arc.majorAxis()),
                                            raised(arc.minorAxis()), arc.majorRadius(), arc.minorRadius(),
                                            arc.startAng(), arc.endAng());
  }
  if (curve.type() == OdGeType::nurbCurve) {
    OdGeNurbsData data = static_cast<const OdGeNurbCurve2d&>(curve).data();
    data.transformBy(plane.toWorld());
    return std::make_unique<OdGeNurbCurve3d>(std::move(data));
  }
  return std::make_unique<OdGeLineSeg3d>(plane.evalPoint(curve.evalPoint(range.lowerBound())),
                                         plane.evalPoint(curve.evalPoint(range.upperBound())));
}
