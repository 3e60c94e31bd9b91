/*
 * Runs tiltOf over a table of view directions and UCS axes: text must come back just for the views
 * that are neither along the normal of the UCS nor square to it.
 */
#include <gtest/gtest.h>

#include "database/styles/shown_view.h"

TEST(Viewport, SaysBesideItsScaleThatItLooksAtAnAngle) {
  const OdGeVector3d x = OdGeVector3d::kXAxis, y = OdGeVector3d::kYAxis, z = OdGeVector3d::kZAxis;
  // x cross upRoof is (0, -0.6, 0.8), the same as ontoRoof, so the roof row looks straight along
  // its own normal though it is slanted in the world.
  const OdGeVector3d acrossWing(-0.6, 0.8, 0), upRoof(0, 0.8, 0.6), ontoRoof(0, -0.6, 0.8);
  const struct {
    const char* name;
    OdGeVector3d direction, ucsX, ucsY;
    bool isAngled;
  } views[] = {{"plan", z, x, y, false},
               {"elevation", -5 * y, x, y, false},
               {"elevation of a slanted wing", -acrossWing, x, y, false},
               {"roof in its own system", ontoRoof, x, upRoof, false},
               {"plan as another program rounds it", {1e-7, 0, 1}, x, y, false},
               {"nearly a plan", {0, -0.2, 0.98}, x, y, true},
               {"isometric", {-1, -1, 1}, x, y, true}};
  for (const auto& [name, direction, ucsX, ucsY, isAngled] : views) {
    ViewValues view;
    view.direction = direction;
    view.ucsXAxis = ucsX;
    view.ucsYAxis = ucsY;
    EXPECT_EQ(!tiltOf(view).empty(), isAngled) << name;
  }
}
