#include "geometry/flat_curve.h"

#include "geometry/arc2d.h"
#include "geometry/ellipse2d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/nurbs3d.h"

OdGeCurve2dPtr flatCurve(const OdGeCurve3d& curve) {
  switch (curve.type()) {
    case OdGeType::lineSeg:
      return std::make_unique<OdGeLineSeg2d>(curve.evalPoint(0).convert2d(), curve.evalPoint(1).convert2d());
    case OdGeType::ray:
      return std::make_unique<OdGeRay2d>(curve.evalPoint(0).convert2d(), curve.firstDeriv(0).convert2d());
    case OdGeType::line:
      return std::make_unique<OdGeLine2d>(curve.evalPoint(0).convert2d(), curve.firstDeriv(0).convert2d());
    case OdGeType::circArc: {
      auto& arc = static_cast<const OdGeCircArc3d&>(curve);
      return std::make_unique<OdGeCircArc2d>(arc.center().convert2d(), arc.radius(), arc.startAng(), arc.endAng(),
                                             arc.refVec().convert2d(), arc.normal().z < 0);
    }
    case OdGeType::ellipArc: {
      auto& arc = static_cast<const OdGeEllipArc3d&>(curve);
      return std::make_unique<OdGeEllipArc2d>(arc.center().convert2d(), arc.majorAxis().convert2d(),
                                              arc.minorAxis().convert2d(), arc.majorRadius(), arc.minorRadius(),
                                              arc.startAng(), arc.endAng());
    }
    case OdGeType::nurbCurve: {
      OdGeNurbsData data = static_cast<const OdGeNurbCurve3d&>(curve).data();
      for (auto& p : data.points) p.z = 0;
      return std::make_unique<OdGeNurbCurve2d>(std::move(data));
    }
    default:
      return nullptr;
  }
}
