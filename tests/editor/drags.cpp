/*
 * Tests dragging: a jig samples the cursor or typed text, updates its entity for each new value
 * and returns how the drag ended. Moves, clicks and text are queued first, and drag then works
 * through them until one of them answers or none is left. Later tests call a jig's input functions
 * directly, without a drag.
 */
#include "command_line.h"
#include "editor/jig.h"
#include "editor/monitors.h"
#include "entities/circle.h"

namespace {

struct RadiusJig : KvEdJig {
  int sampler() override {
    // An unchanged radius is reported as kNoChange, so that the entity isn't updated again for it.
    // The start value -1 is no distance, so the first sample always differs.
    const double before = radius;
    setKeywordList(L"dummy Diameter _dummy Diameter");
    const int status = acquireDistEx(radius, center, point, picked);
    return status == kNormal && radius == before ? int(kNoChange) : status;
  }
  bool update() override {
    circle.setRadius(radius);
    sizes.push_back(radius);
    return true;
  }
  // The function is const but has to hand out a pointer that can change the circle, hence the
  // cast.
  OdDbEntity* entity() const override { return const_cast<OdDbCircle*>(&circle); }

  OdGePoint3d center{1, 1, 0}, point;
  OdDbCircle circle;
  double radius = -1;
  bool picked = false;
  std::vector<double> sizes;
};

// Notes how each prompt ended: the point after a normal end, otherwise the text that was given.
struct Ends : KvEdInputContextReactor {
  void endGetPoint(HostStatus status, const OdGePoint3d& p, const OdString& text) override {
    told += status == RTNORM ? formatText(L"%g,%g ", p.x, p.y) : text + L" ";
  }
  OdString told;
};

}  // namespace

using Drags = CommandLine;

TEST_F(Drags, FollowTheCursorToTheAnswer) {
  Ends ends;
  document->addInputContextReactor(&ends);
  OdString typed;
  RadiusJig jig;
  jig.setDispPrompt(L"\nRadius of %d: ", 7);
  // Measured from the centre (1,1), the move gives radius 2 and the click 4.
  document->input().move({1, 3, 0});
  document->input().click({5, 1, 0});
  EXPECT_EQ(jig.drag(), KvEdJig::kNormal);
  EXPECT_EQ(jig.radius, 4);
  EXPECT_TRUE(jig.picked);
  EXPECT_TRUE(jig.point == OdGePoint3d(5, 1, 0));
  // Further previews may come earlier, so only the last two are fixed.
  ASSERT_GE(jig.sizes.size(), 2u);
  EXPECT_EQ(jig.sizes.end()[-2], 2) << "the move was previewed";
  EXPECT_EQ(jig.sizes.back(), 4);
  EXPECT_TRUE(wasShown(L"\nRadius of 7: "));
  EXPECT_EQ(jig.acquireString(typed), KvEdJig::kNormal);
  EXPECT_EQ(typed, L"");

  type(L"2.5\n");
  EXPECT_EQ(jig.drag(), KvEdJig::kNormal);
  EXPECT_EQ(jig.radius, 2.5);
  EXPECT_FALSE(jig.picked);
  jig.acquireString(typed);
  EXPECT_EQ(typed, L"2.5");
  type(L"d\n");
  // The list is "dummy Diameter", and the unused first word still takes number 1.
  EXPECT_EQ(jig.drag(), 2) << "placeholders count";
  EXPECT_EQ(ends.told, L"5,1 2.5 d ");
  document->removeInputContextReactor(&ends);
}

TEST_F(Drags, RefuseWhatTheControlsForbid) {
  // Refused entries are skipped, not returned: in "-1 0 3" with both bans the drag goes on until
  // the 3. A radius of 0 in the table means that the radius isn't compared.
  struct {
    int controls;
    const wchar_t* typed;
    int status;
    double radius;
  } const cases[] = {
      {KvEdJig::kNoNegativeAccepted | KvEdJig::kNoZeroAccepted, L"-1 0 3\n", KvEdJig::kNormal, 3},
      {0, L"\nabc 3\n", KvEdJig::kNormal, 3},
      {KvEdJig::kAcceptEnter, L"\n", KvEdJig::kNull, 0},
      {KvEdJig::kAcceptOtherText, L"abc\n", KvEdJig::kOther, 0},
      {0, L"", KvEdJig::kCancel, 0},
  };
  for (const auto& c : cases) {
    RadiusJig jig;
    jig.setUserInputControls(c.controls);
    type(c.typed);
    EXPECT_EQ(jig.drag(), c.status) << utf8(c.typed);
    EXPECT_TRUE(!c.radius || jig.radius == c.radius) << jig.radius;
  }
}

TEST_F(Drags, PointsFallOntoTheElevation) {
  TemporaryVariable elevation(L"ELEVATION", 7.0);
  KvEdJig jig;
  OdGePoint3d point;
  // One line for each of the four calls. By default the typed Z of 3 gives way to the elevation 7;
  // with kAccept3dPoints it is kept; with kBaseElevation "1,2" takes the 4 of the base point.
  type(L"1,2,3\n1,2,3\n1,2\n5\n");
  EXPECT_EQ(jig.acquirePoint(point), KvEdJig::kNormal);
  EXPECT_TRUE(point == OdGePoint3d(1, 2, 7));
  jig.setUserInputControls(KvEdJig::kAccept3dPoints);
  EXPECT_EQ(jig.acquirePoint(point), KvEdJig::kNormal);
  EXPECT_TRUE(point == OdGePoint3d(1, 2, 3));
  jig.setUserInputControls(KvEdJig::kBaseElevation);
  EXPECT_EQ(jig.acquirePoint(point, OdGePoint3d(0, 0, 4)), KvEdJig::kNormal);
  EXPECT_TRUE(point == OdGePoint3d(1, 2, 4));
  EXPECT_EQ(jig.acquirePoint(point, OdGePoint3d(1, 2, 4)), KvEdJig::kNormal) << "a distance along the cursor";
}
