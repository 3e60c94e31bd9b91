/*
 * Checks a polyline that follows an ellipse, at three tolerances, by distance and by area.
 */
#include "draw/polyline_ellipse.h"

#include <gtest/gtest.h>

#include "entities/ellipse.h"
#include "entities/polyline2d.h"

TEST(PolylineEllipse, StaysNearTheEllipseInItsPlane) {
  const OdDbEllipse ellipse({100, -5, 3}, -OdGeVector3d::kYAxis, {10, 0, 0}, 0.3);
  for (const double tolerance : {1.0, 0.1, 0.001}) {
    const auto polyline = polylineAlong(ellipse, tolerance);
    EXPECT_TRUE(polyline->isClosed());
    double last = 0;
    polyline->getEndParam(last);
    // Parameters grow by 1 per segment, so each is tested at eight places, not just at its
    // vertices.
    for (double param = 0; param < last; param += 0.125) {
      OdGePoint3d point, nearest;
      polyline->getPointAtParam(param, point);
      ellipse.getClosestPointTo(point, nearest);
      EXPECT_LE(point.distanceTo(nearest), tolerance) << param;
    }
    double area = 0;
    polyline->getArea(area);
    // The half axes are 10 and 3, which makes the area 30 times pi.
    EXPECT_NEAR(area, OdaPI * 30, 30 * tolerance);
  }
}
