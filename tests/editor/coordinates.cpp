/*
 * Checks points as they pass between the world, the current UCS, the view and the screen, with
 * numbers that can be worked out by hand. The first test changes the current UCS and steps back
 * through its history, so its lines depend on their order. The others set a view and compare the
 * conversions with known pixels or with the matrix used for drawing.
 */
#include "editor/coordinates.h"

#include "command_line.h"
#include "editor/views.h"
#include "graphics/view.h"

using Coordinates = CommandLine;

TEST_F(Coordinates, GoBetweenTheSystems) {
  // Standing upright: X to the east, Y upward, the origin at (10,0,0).
  const OdGeMatrix3d front = OdGeMatrix3d::coordSystem({10, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
  EXPECT_EQ(kvedSetCurrentUCS(front), RTNORM);
  // (10,0,0) + 1*(1,0,0) + 2*(0,0,1) + 3*(0,-1,0) = (11,-3,2).
  EXPECT_TRUE(kvdbUcs2Wcs(OdGePoint3d(1, 2, 3)) == OdGePoint3d(11, -3, 2));
  EXPECT_TRUE(kvdbWcs2Ucs(OdGeVector3d(0, 0, 1)) == OdGeVector3d(0, 1, 0)) << "vectors are turned, not moved";
  EXPECT_TRUE(ucsNormalVector() == OdGeVector3d(0, -1, 0));
  EXPECT_EQ(shortVariable(L"WORLDUCS"), 0);
  OdGePoint3d typed;
  // The asterisk marks world coordinates, and the prompt answers in the current UCS, so the same
  // point comes back as (1,2,3).
  type(L"*11,-3,2\n");
  kvedGetPoint(nullptr, L"", typed);
  EXPECT_TRUE(typed == OdGePoint3d(1, 2, 3));
  kvedRestorePreviousUCS();
  // Back in the world system, the last point must read (11,-3,2), to which @1,0 adds 1 in X. Had
  // its UCS numbers been kept, the result would be (2,2,3).
  type(L"@1,0\n");
  kvedGetPoint(nullptr, L"", typed);
  EXPECT_TRUE(typed == OdGePoint3d(12, -3, 2)) << "the last point stays where it was";
  kvedSetCurrentUCS(front);

  OdGePoint3d out;
  EXPECT_EQ(kvedTrans({1, 2, 3}, {RTSHORT, kUcs}, {RTSHORT, kWcs}, false, out), RTNORM);
  EXPECT_TRUE(out == OdGePoint3d(11, -3, 2));
  const OdGePoint3d x(1, 0, 0);
  // A point in place of a code is the normal of a plane; 5 along a normal that points to +X is
  // (5,0,0).
  EXPECT_EQ(kvedTrans({0, 0, 5}, {RT3DPOINT, x}, {RTSHORT, kWcs}, false, out), RTNORM);
  EXPECT_TRUE(out == OdGePoint3d(5, 0, 0));
  EXPECT_EQ(kvedTrans({}, {RTSHORT, 9}, {RTSHORT, kWcs}, false, out), RTERROR);

  curDatabase()->setTilemode(false);
  EXPECT_EQ(kvedRestorePreviousUCS(), RTERROR) << "sheets have a history of their own";
  curDatabase()->setTilemode(true);
  EXPECT_EQ(kvedRestorePreviousUCS(), RTNORM);
  EXPECT_EQ(shortVariable(L"WORLDUCS"), 1);
  // The one UCS set since the last return has been undone, so the history is used up.
  EXPECT_EQ(kvedRestorePreviousUCS(), RTERROR);
}

TEST_F(Coordinates, FollowTheView) {
  ViewState view;
  view.center = {50, 20};
  view.height = 76.8;
  EXPECT_EQ(setCurrentView(view), RTNORM);
  // The screen is 768 pixels high, twice the 384 of its middle, and 768 / 76.8 = 10 pixels for a
  // unit.
  EXPECT_NEAR(pixelsPerUnit(), 10, 1e-9);
  OdGePoint2d pixel = lmtfWorld2Screen({50, 20, 0});
  EXPECT_TRUE(pixel == OdGePoint2d(512, 384));
  EXPECT_TRUE(lmtfWorld2Screen({51, 21, 0}) == OdGePoint2d(522, 374)) << "pixels count downward";
  EXPECT_TRUE(lmtfScreen2World({522, 374}) == OdGePoint3d(51, 21, 0));
  const OdGePoint3d center = pointVariable(L"VIEWCTR");
  EXPECT_TRUE(center == OdGePoint3d(50, 20, 0));
  EXPECT_NEAR(realVariable(L"VIEWSIZE"), 76.8, 1e-9);

  view.direction = {0, -1, 0};
  view.center = {0, 0};  // from the front: up is the Z axis
  setCurrentView(view);
  // X stays, the world's Z becomes the height on the screen, and Y 2 lies behind the target as
  // depth -2.
  EXPECT_TRUE(lmutads::kvdbWcs2Dcs({1, 2, 3}) == OdGePoint3d(1, 3, -2));
  EXPECT_TRUE(lmutads::getCurViewDirection() == OdGeVector3d(0, -1, 0));
}

TEST_F(Coordinates, AgreeWithWhatIsDrawn) {
  // Oblique, twisted and off-centre, so that a swapped axis or a forgotten shift can't cancel out.
  ViewState view;
  view.target = {5, 6, 7};
  view.direction = {1, -2, 3};
  view.twist = 0.5;
  view.center = {2, 3};
  view.height = 50;
  setCurrentView(view);
  const OdGePoint3d point(11, 13, -4);
  const OdGePoint2d size = screenSize(), pixel = lmtfWorld2Screen(point);
  const OdGePoint3d drawn = currentGsView().worldToDeviceMatrix() * point;  // upward from the lower edge
  EXPECT_NEAR(pixel.x, drawn.x, 1e-6);
  EXPECT_NEAR(size.y - pixel.y, drawn.y, 1e-6);
}
