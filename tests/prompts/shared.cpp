/*
 * Checks prompts and helpers that commands share: signed angles, picking, captured points,
 * coordinates in a UCS and viewport settings. The prompts run inside a registered command, fed by
 * typed text, while the rest is called directly.
 */
#include "../editor/command_line.h"
#include "database/styles/view_records.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "entities/line.h"
#include "entities/viewport.h"
#include "prompts/prompts.h"
#include "prompts/ucs_points.h"
#include "viewport/viewport_maker.h"
#include "viewport/viewport_settings.h"

class SharedPrompts : public CommandLine {};

TEST_F(SharedPrompts, AskForSignedAnglesAndSingleObjects) {
  const OdDbObjectId line = lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(10, 0, 0)));
  double angle = 0;
  OdDbObjectId picked;
  OdGePoint3d at, captured;
  int64_t marker = 0;
  // The body runs only within runAll, so the variables it captures by reference have to live until
  // then.
  command(L"ASK", 0, [&] {
    EXPECT_EQ(promptPositiveNegative(nullptr, L"Angle: ", angle), RTNORM);
    EXPECT_EQ(pickSingleEntity(picked, at, marker, L"Object: "), RTNORM);
    CKvEdFunEx input;
    OdGePoint3d point;
    kvedGetPoint(nullptr, L"Point: ", point);
    // The point 1,1 was entered before capturing was switched on and is not kept; only the next
    // one, 2,3, is.
    EXPECT_EQ(input.getCapturedPoint(captured), RTREJ);
    input.setCapturePoint(true);
    kvedGetPoint(nullptr, L"Point: ", point);
    EXPECT_EQ(input.getCapturedPoint(captured), RTNORM);
    // LASTPOINT is reset first, so that the match at the end can come only from the captured
    // point.
    lmutads::setVar(L"LASTPOINT", OdGePoint3d());
    EXPECT_EQ(input.setLastPointFromCapture(), RTNORM);
  });
  type(L"ASK N 90\n4,0\n1,1\n2,3\n");
  runAll();
  EXPECT_NEAR(angle, -OdaPI2, 1e-12);
  EXPECT_EQ(picked, line);
  EXPECT_TRUE(at == OdGePoint3d(4, 0, 0));
  EXPECT_TRUE(pointVariable(L"LASTPOINT") == captured);
}

// The X axis of the UCS is the world's Y axis.
TEST_F(SharedPrompts, CoordinatesOfTheUcsAreReplaced) {
  kvedSetCurrentUCS(OdGeMatrix3d::coordSystem({5, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}));
  const OdGePoint3d point(6, 2, 3), other(10, 20, 30);
  // X, Y and Z of this UCS run along the world's Y, Z and X, so replacing the X of the UCS changes
  // the world's y from 2 to 20.
  EXPECT_TRUE(replaceUcsX(point, other).isEqualTo({6, 20, 3}));
  EXPECT_TRUE(replaceUcsY(point, other).isEqualTo({6, 2, 30}));
  EXPECT_TRUE(replaceUcsZ(point, other).isEqualTo({10, 2, 3}));
  EXPECT_TRUE(setUcsXOrY(point, 7, false).isEqualTo({6, 2, 7}));
  EXPECT_NEAR(angleInUcs({0, 0, 0}, {0, 0, 4}), OdaPI2, 1e-12);
  // The UCS has its Z along the world's X, so the 3 counts as height: sqrt(9 + 16) = 5.
  EXPECT_NEAR(distanceInUcs({0, 0, 0}, {3, 4, 0}), 5, 1e-12);
}

TEST_F(SharedPrompts, ViewportsTakeSettingsById) {
  OdDbViewport copy;
  EXPECT_EQ(copyViewportSettingsFromId(copy, {}), RTERROR);
  EXPECT_TRUE(CKvUtility::transformPoint({1, 2, 3}).isEqualTo({1, 2, 0})) << "plan view";
}
