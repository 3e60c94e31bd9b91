/*
 * Makes bodies from three circles and breaks off during the second, then checks that nothing but
 * the circles is left in the drawing.
 */
#include "core/user_break.h"
#include "database/block_record.h"
#include "editor/current_space.h"
#include "entities/circle.h"
#include "solidedit/profile.h"
#include "solids/modeller.h"
#include "tests/editor/command_line.h"

// Thousands of profiles take minutes.
TEST_F(CommandLine, EscEndsTheMakingOfManyBodiesAndLeavesNone) {
  std::vector<BodyProfile> profiles(3);
  for (int i = 0; i < 3; ++i) {
    // Circles of radius 1 stand 9 apart, so their profiles don't touch.
    auto circle = std::make_unique<OdDbCircle>(OdGePoint3d(9 * i, 0, 0), OdGeVector3d(0, 0, 1), 1);
    const OdDbObjectId id = lmutads::postToDb(std::move(circle));
    ASSERT_TRUE(profileOf(*open<OdDbEntity>(id), profiles[size_t(i)]));
  }
  int asked = 0;
  const MadeBodies bodies = makeBodies(
      profiles,
      [&](const BodyProfile& profile) {
        // The break is raised while the second body is being made: that one is still asked for,
        // the third no longer is.
        userBreak = ++asked == 2;
        return modeller().extrude(profile.shape, {0, 0, 1}, 0);
      },
      L"", L"");
  // The flag is global and would end later work, too.
  userBreak = 0;
  EXPECT_EQ(asked, 2);
  EXPECT_TRUE(bodies.made.isEmpty());
  int left = 0;
  lmutads::travelBlockTableRecord(lmutads::getCurrentSpaceId(), [&](OdDbEntity*) { ++left; });
  EXPECT_EQ(left, 3);
}
