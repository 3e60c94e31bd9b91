#include "solids/draw_edge.h"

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
