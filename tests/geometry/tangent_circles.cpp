/*
 * Checks OdGeCircArc3d::set, which finds a circle of a given radius that touches two curves. The
 * parameters passed in say roughly where it should touch, which picks one of several possible
 * circles, and come back as the exact touching places. Those are then checked against both curves,
 * and against a centre where one is known.
 */
#include <gtest/gtest.h>

#include "geometry/ellipse3d.h"
#include "geometry/nurbs3d.h"

static const OdGeVector3d kUp = OdGeVector3d::kZAxis;
static OdGeLineSeg3d line(double x1, double y1, double x2, double y2) {
  return {OdGePoint3d(x1, y1, 0), OdGePoint3d(x2, y2, 0)};
}

// Touching takes two things: the point is one radius from the centre, and the curve runs at right
// angles to the radius there. The bounds grow with the distance from the origin, by a factor of
// about 2.4 at (1e6, 1e6), to allow for rounding.
static void expectTouches(const OdGeCircArc3d& circle, const OdGeCurve3d& curve, double t) {
  OdGeVector3d d;
  OdGePoint3d p = curve.evaluate(t, 1, &d);
  double size = 1 + circle.center().asVector().length() * 1e-6;
  EXPECT_NEAR(p.distanceTo(circle.center()), circle.radius(), 1e-8 * size);
  EXPECT_NEAR(d.normal().dotProduct((p - circle.center()).normal()), 0, 1e-7 * size);
}

TEST(TangentCircles, OfARadius) {
  OdGeLineSeg3d floor = line(0, 0, 10, 0), wall = line(0, 0, 0, 10), farFloor = line(1e6, 1e6, 1e6 + 10, 1e6);
  OdGeCircArc3d ball({0, 0, 0}, kUp, 5), other({12, 0, 0}, -kUp, 3), part({0, 0, 0}, kUp, kUp.perpVector(), 5, 1, 2);
  OdGeCircArc3d farBall({1e6 + 5, 1e6 + 7, 0}, kUp, 2);
  OdGeEllipArc3d egg({0, 0, 0}, OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, 6, 3);
  // This is the parabola y = x²/10. By symmetry the centre lies on the y axis, 5 above the
  // touching points; with radius 8 that gives x² = 64 - 25 = 39, y = 3.9 and a centre at 8.9.
  OdGeNurbCurve3d bend(2, OdGeKnotVector({0, 0, 0, 1, 1, 1}), {{-10, 10, 0}, {0, -10, 0}, {10, 10, 0}});
  struct {
    const char* what;
    // A temporary curve written in the braces below lives as long as the table.
    const OdGeCurve3d &a, &b;
    // Starting values, not results. Lines count beyond their ends, so -0.5 asks for the circle
    // behind the corner.
    double t1, t2, radius;
    // The origin stands for a centre that is not known; then only the touching is checked.
    OdGePoint3d center;
  } cases[] = {
      {"corner", floor, wall, 0.5, 0.5, 2, {2, 2, 0}},
      {"behind the corner", floor, wall, -0.5, 0.5, 2, {-2, 2, 0}},
      {"on top between circles", ball, other, 0.5, OdaPI, 4, {22.0 / 3, std::sqrt(81 - 484.0 / 9), 0}},
      {"line and circle", ball, line(-20, 6, 20, 6), 1, 0.6, 3, {7.4161984870956632, 3, 0}},
      {"arcs count whole", part, line(-20, 6, 20, 6), 1, 0.6, 3, {7.4161984870956632, 3, 0}},
      {"inside", ball, line(0, -9, 0, 9), 0.1, 0.5, 1, {1, 3.872983346207417, 0}},
      {"far away", farFloor, farBall, 0.9, 0, 3, {1e6 + 8, 1e6 + 3, 0}},
      {"ellipse", egg, line(0, 4, 9, 4), 1.2, 0.5, 1, {0, 0, 0}},
      {"ellipse and circle", egg, OdGeCircArc3d({0, 6, 0}, kUp, 2), 1.2, 5.5, 1, {0, 0, 0}},
      {"both sides of a bend", bend, bend, 0.1, 0.7, 8, {0, 8.9, 0}},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Copies, because set overwrites them with the places found.
    double t1 = c.t1, t2 = c.t2;
    OdGeCircArc3d circle;
    ASSERT_TRUE(circle.set(c.a, c.b, c.radius, t1, t2));
    EXPECT_DOUBLE_EQ(circle.radius(), c.radius);
    expectTouches(circle, c.a, t1);
    expectTouches(circle, c.b, t2);
    bool known = c.center != OdGePoint3d::kOrigin;
    EXPECT_TRUE(!known || circle.center().distanceTo(c.center) <= 1e-8);
  }
  double t1 = 0, t2 = 0;
  OdGeCircArc3d circle;
  // Parallels 9 apart are touched on both sides only by a radius of 4.5.
  EXPECT_FALSE(circle.set(floor, line(0, 9, 10, 9), 2, t1, t2)) << "too small for parallels";
  EXPECT_FALSE(circle.set(floor, OdGeLineSeg3d({0, 0, 1}, OdGePoint3d(0, 9, 1)), 2, t1, t2)) << "skew";
  EXPECT_FALSE(circle.set(floor, floor, 0, t1, t2));
  // After the refused calls the circle still has the radius it was created with.
  EXPECT_EQ(circle.radius(), 1);
}
