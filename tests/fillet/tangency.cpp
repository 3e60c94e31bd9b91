// Whatever two curves are rounded, the arc has the radius, touches both and goes on smoothly into what is kept.
#include <random>

#include "core/user_break.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/line.h"
#include "entities/spline.h"
#include "fillet/corner_object.h"
#include "geometry/arc3d.h"
#include "tests/entities/sketch.h"

#include <gtest/gtest.h>

namespace {

// Draws curves of five kinds, 0 to 4, within or around a square of 20, so that many pairs meet and
// some do not.
struct RandomCurves {
  // The fixed seed repeats the same curves in each run of a build, so a failure can be found
  // again.
  std::mt19937 random{7};
  double number(double from, double to) { return std::uniform_real_distribution(from, to)(random); }
  OdGePoint3d point() { return {number(0, 20), number(0, 20), 0}; }
  std::unique_ptr<OdDbCurve> curve(int kind) {
    const double angle = number(0, Oda2PI);
    if (kind == 0) return std::make_unique<OdDbLine>(point(), point());
    if (kind == 1) return std::make_unique<OdDbCircle>(point(), OdGeVector3d::kZAxis, number(2, 9));
    // The arc spans 1 to 5 radians, so it is never a full circle.
    if (kind == 2) return std::make_unique<OdDbArc>(point(), number(2, 9), angle, angle + number(1, 5));
    if (kind == 3) {
      return std::make_unique<OdDbEllipse>(point(), OdGeVector3d::kZAxis,
                                           OdGeVector3d(std::cos(angle), std::sin(angle), 0) * number(4, 9), 0.5);
    }
    return std::make_unique<OdDbSpline>(OdGePoint3dArray{point(), point(), point(), point()}, OdGeVector3d(),
                                        OdGeVector3d());
  }
};

}  // namespace

TEST(RoundCorner, TouchesBothCurves) {
  RandomCurves make;
  int made[5][5] = {};
  for (int i = 0; i < 3000; ++i) {
    // Goes through all 25 ordered pairs in 25 rounds: i = 7 gives kinds 2 and 1. In 3000 rounds
    // each pair comes up 120 times.
    const int kinds[] = {i % 5, i / 5 % 5};
    const auto first = make.curve(kinds[0]), second = make.curve(kinds[1]);
    const double radius = make.number(0.3, 3);
    CornerObject objects[2];
    const OdDbCurve* curves[] = {first.get(), second.get()};
    for (int side : {0, 1}) {
      OdGePoint3d pick;
      // The random point is moved onto the curve, as a pick has to lie on it.
      ASSERT_EQ(curves[side]->getClosestPointTo(make.point(), pick), eOk);
      ASSERT_TRUE(readCornerObject(*curves[side], pick, objects[side]));
    }
    const auto corner = roundCorner(objects[0].leg, objects[1].leg, radius, OdGeVector3d::kZAxis);
    // Some pairs have no corner of this radius, which is no failure by itself. The counts at the
    // end keep this from hiding a kind that never works.
    if (!corner) continue;
    ++made[kinds[0]][kinds[1]];
    const std::string what = sketch(first.get()) + " with " + sketch(second.get());
    const auto arc = OdGeCircArc3d::fromBulge(corner->ends[0].at, corner->ends[1].at, corner->bulge, corner->normal);
    EXPECT_NEAR(arc.radius(), radius, 1e-6) << what;
    for (int side : {0, 1}) {
      const Corner::End& end = corner->ends[side];
      const CornerLeg& leg = objects[side].leg;
      EXPECT_NEAR(leg.carrier->distanceTo(end.at), 0, 1e-6) << what;
      // The leg may run towards the corner or away from it, so only the line of the direction
      // counts, not its sign.
      EXPECT_NEAR(std::abs(leg.directionAt(end.at).dotProduct(end.outwards)), 1, 1e-5) << what;
      // The derivative leads out of the arc at its end but into it at its start, so it is turned
      // round there. Both then have to point the same way as outwards.
      const OdGeVector3d along = arc.firstDeriv(side ? arc.endAng() : arc.startAng()).normal() * (side ? 1 : -1);
      EXPECT_NEAR(along.dotProduct(end.outwards), 1, 1e-6) << what;
    }
  }
  for (const auto& row : made) {
    // More than 20 of the 120 tries of each pair must have given a corner.
    for (int count : row) EXPECT_GT(count, 20);
  }
}

// Surveys hold contour lines of thousands of points.
TEST(RoundCorner, EndsWithEsc) {
  const OdDbSpline first(OdGePoint3dArray{{0, 0, 0}, {10, 1, 0}, {20, 0, 0}}, OdGeVector3d(), OdGeVector3d()),
      second(OdGePoint3dArray{{0, -5, 0}, {1, 5, 0}, {0, 15, 0}}, OdGeVector3d(), OdGeVector3d());
  CornerObject objects[2];
  ASSERT_TRUE(readCornerObject(first, {10, 1, 0}, objects[0]));
  ASSERT_TRUE(readCornerObject(second, {1, 5, 0}, objects[1]));
  const auto corner = [&] { return roundCorner(objects[0].leg, objects[1].leg, 1, OdGeVector3d::kZAxis); };
  // The corner exists as long as nobody breaks off, so the failure below can only come from
  // userBreak.
  EXPECT_TRUE(corner());
  userBreak = 1;
  EXPECT_FALSE(corner());
  // The flag is shared by the whole process and would stop later tests too.
  userBreak = 0;
}
