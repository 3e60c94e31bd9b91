#include "draw/polyline_ellipse.h"

#include "editor/coordinates.h"
#include "entities/ellipse.h"
#include "entities/polyline2d.h"
#include "geometry/ellipse3d.h"

std::unique_ptr<OdDb2dPolyline> polylineAlong(const OdDbEllipse& ellipse, double tolerance) {
  const OdGeEllipArc3d curve(ellipse.center(), ellipse.majorAxis(), ellipse.minorAxis(), ellipse.majorRadius(),
                             ellipse.minorRadius());
  OdGePoint3dArray samples;
  OdGeDoubleArray params;
  curve.getSamplePoints(0, Oda2PI, tolerance, samples, &params);
  if (samples.size() % 2 == 0) {
    const size_t last = samples.size() - 1;
    samples.insertAt(last, curve.evalPoint((params[last - 1] + params[last]) / 2));
  }
  // Each arc passes through three consecutive samples.
  OdGePoint3dArray points;
  OdGeDoubleArray bulges;
  for (size_t i = 0; i < samples.size(); i += 2) {
    points.append(kvdbWcs2Ecs(samples[i], ellipse.normal()));
    OdGeCircArc3d arc;
    const bool bent = i + 2 < samples.size() && arc.set(samples[i], samples[i + 1], samples[i + 2]);
    bulges.append(bent ? std::tan((arc.endAng() - arc.startAng()) / 4) : 0);
  }
  auto polyline = std::make_unique<OdDb2dPolyline>(OdDb::k2dSimplePoly, points, points.first().z, true, 0, 0, bulges);
  polyline->setDatabaseDefaults();
  polyline->setNormal(ellipse.normal());
  return polyline;
}
