/*
 * Queues cursor moves, clicks and typed text first, then runs a drag that consumes them, so a drag
 * is tested without anybody at the mouse. The first tests compare where the previewed objects end
 * up with the distance from the base point to the click. The two drawing tests compare pixels: a
 * picture built up in small steps must equal one drawn in a single pass. The last ones check that
 * a value shown during a drag agrees with the one a click returns.
 */
#include "../editor/command_line.h"
#include "drag/corner_jig.h"
#include "drag/preview_entity.h"
#include "drag/size_drag.h"
#include "drag/transform_jig.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/drag.h"
#include "editor/dragged_picture.h"
#include "editor/point_tracking.h"
#include "editor/views.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/picture.h"

using DraggedObjects = CommandLine;

// The cast is unchecked, so this may be called only with previews of lines.
static OdGePoint3d startOf(const OdDbEntity& line) { return static_cast<const OdDbLine&>(line).startPoint(); }

TEST_F(DraggedObjects, MovePreviewsFromTheBasePoint) {
  OdDbObjectIdArray ids;
  for (double x : {1.0, 2.0}) {
    ids.append(lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(x, 0, 0), OdGePoint3d(x, 5, 0))));
  }
  PakEntity preview(ids);
  xformJig jig;
  // Two moves come before the first click. If the preview added up the steps from one cursor
  // position to the next instead of measuring from the base, they would show in the result.
  document->input().move({50, 50, 0});
  document->input().move({7, 8, 0});
  document->input().click({11, 12, 0});
  document->input().click({21, 12, 0});
  for (double moved : {1.0, 11.0}) {  // the second drag goes on, as for one more copy
    // The first round gives the base 10,10 and the second goes on with the same preview and base.
    // The click at 21,12 is 11,2 from the base, so the line at x = 2 lands at 13,2. Counted from
    // where the first round left it, it would land at 14,4.
    EXPECT_EQ(moved == 1 ? jig.dragEntity(preview, {10, 10, 0}) : jig.drag(), KvEdJig::kNormal);
    EXPECT_TRUE(jig.lastPoint() == OdGePoint3d(10 + moved, 12, 0));
    ASSERT_EQ(preview.images().size(), 2u);
    EXPECT_TRUE(startOf(*preview.images()[0]) == OdGePoint3d(2 + moved, 2, 0)) << "the last selected comes first";
  }
  EXPECT_TRUE(startOf(*open<OdDbLine>(ids[0])) == OdGePoint3d(1, 0, 0)) << "the objects themselves stay";

  PakEntity another(ids);  // the same drag begins anew with other objects
  // From the base 10,10 to this click is 0,1, which takes the line at 2,0 to 2,1 with nothing left
  // over from the earlier drags.
  document->input().click({10, 11, 0});
  jig.dragEntity(another, {10, 10, 0});
  EXPECT_TRUE(startOf(*another.images()[0]) == OdGePoint3d(2, 1, 0));
}

TEST_F(DraggedObjects, PreviewAddsUpTransforms) {
  const OdDbObjectId id =
      lmutads::postToDb(std::make_unique<OdDbCircle>(OdGePoint3d(1, 0, 0), OdGeVector3d::kZAxis, 1));
  PakEntity preview(SelectionSet({id}));
  // The order matters. The circle spans x from 0 to 2, is moved to 1 to 3 and then stretched to 2
  // to 6. Stretched first, it would end at 1 to 5.
  preview.transformBy(OdGeMatrix3d::translation({1, 0, 0}));
  preview.transformBy(OdGeMatrix3d::scaling(OdGeScale3d(2, 1, 1)));
  OdGeExtents3d box;
  ASSERT_EQ(preview.getGeomExtents(box), eOk);
  EXPECT_TRUE(box.minPoint.isEqualTo({2, -1, 0}, OdGeTol(1e-6))) << "a stretched circle is an ellipse";
  EXPECT_TRUE(box.maxPoint.isEqualTo({6, 1, 0}, OdGeTol(1e-6)));
}

// What takes longer than the hand waits follows roughly, and looks right when it rests.
TEST_F(DraggedObjects, AreDrawnBitByBitAsTheyWillLook) {
  constexpr uint32_t black = 0xFF000000;
  OdGsView view;
  view.setSize(400, 300);
  // 200 by 150 units on 400 by 300 pixels make two pixels per unit, so the objects below, one unit
  // apart, overlap and the order of drawing can matter.
  view.setView({50, 40, 1}, {50, 40, 0}, OdGeVector3d::kYAxis, 200, 150);
  OdDbObjectIdArray ids;
  for (int i = 0; i < 4000; ++i) {
    // The division is of integers: 80 objects in a row and 50 rows.
    const double x = i % 80, y = i / 80;
    ids.append(i % 2 ? lmutads::postToDb(std::make_unique<OdDbCircle>(OdGePoint3d(x, y, 0), OdGeVector3d::kZAxis, 1))
                     : lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(x, y, 0), OdGePoint3d(x + 3, y, 0))));
  }
  PakEntity preview(ids);
  Pixels bits(400, 300, black), whole = bits;
  GradualDrawing drawing;
  // Counting starts at 1 because the call that finishes the picture ends the loop without being
  // counted. With no time allowed, a call must still get something done, or the loop would not
  // end.
  int steps = 1;
  while (!drawing.drawMore(bits, view, preview, 0)) ++steps;
  drawOnto(whole, view, {&preview}, black, true);
  // With 4000 objects this means at most four per call on average, so the work is really divided.
  EXPECT_GE(steps, 1000);
  EXPECT_TRUE(bits.argb == whole.argb);

  DraggedPicture picture;
  for (double angle : {0.0, 0.5, 1.0}) {
    preview.prepareDragClones();
    preview.transformBy(OdGeMatrix3d::rotation(angle, OdGeVector3d::kZAxis, {50, 40, 0}));
    // No drag is running here to count the change, so it is counted by hand.
    ++Drag::changes;
    Pixels shown(400, 300, black);
    picture.show(shown, view, preview);
    // Refining has to end the roughness at some point. The bitmap starts black again each time,
    // since the finer picture would otherwise lie on top of the rough one.
    while (picture.isRough()) {
      picture.refine(preview);
      shown = Pixels(400, 300, black);
      picture.show(shown, view, preview);
    }
    whole = Pixels(400, 300, black);
    drawOnto(whole, view, {&preview}, black, true);
    EXPECT_TRUE(shown.argb == whole.argb) << angle;
  }
}

// One object may take longer than anybody waits. Where its parts meet nothing is drawn twice.
TEST_F(DraggedObjects, LargeOnesAreDrawnBitByBit) {
  struct LargeShapes : OdGiDrawable {
    bool subWorldDraw(OdGiWorldDraw* draw) const override {
      OdGePoint3dArray line;
      // A zigzag between x = 0 and 90 that climbs 0.02 per point, up to y = 79.98: a single object
      // with thousands of segments.
      for (int i = 0; i < 4000; ++i) line.push_back({i % 2 * 90.0, i * 0.02, 0});
      draw->geometry().polyline(line);
      // Holds for what is drawn after it. In a transparent area a pixel painted twice differs from
      // one painted once, so overlapping parts would show in the comparison.
      draw->subEntityTraits().setTransparency(OdCmTransparency::fromPercent(60));
      OdGiArea area;
      area.loops = {line};
      draw->geometry().area(area);
      draw->subEntityTraits().setLineWeight(OdDb::kLnWt211);
      // The mirrored zigzag runs between 10 and 100. The area above must be drawn before this, as
      // the points are changed in place.
      for (OdGePoint3d& p : line) p.x = 100 - p.x;
      draw->geometry().polyline(line);
      area.loops = {{{20, 20, 0}, {80, 20, 0}, {80, 60, 0}, {20, 60, 0}}};
      area.inBackgroundColor = true;
      draw->geometry().area(area);
      return true;
    }
  } const shapes;
  // Without this the line weight set in the shapes would not be shown, and the joints of wide
  // lines would go untested.
  lmutads::setVar(L"LWDISPLAY", 1);
  OdGsView view;
  view.setSize(400, 300);
  view.setView({50, 40, 1}, {50, 40, 0}, OdGeVector3d::kYAxis, 200, 150);
  Pixels bits(400, 300, 0xFF000000), whole = bits;
  GradualDrawing drawing;
  int steps = 1;
  while (!drawing.drawMore(bits, view, shapes, 0)) ++steps;
  // The time allowed is so long that one call draws everything.
  GradualDrawing().drawMore(whole, view, shapes, 1e9);
  EXPECT_GT(steps, 10);
  EXPECT_TRUE(bits.argb == whole.argb);
}

TEST_F(DraggedObjects, CornerIsInTheUcs) {
  // The UCS is turned by one radian, so a corner given back in world coordinates could not be 4,3.
  kvedSetCurrentUCS(OdGeMatrix3d::rotation(1, OdGeVector3d::kZAxis));
  OdGePoint3d corner;
  type(L"4,3\n");
  EXPECT_EQ(getCornerByJig({1, 1, 0}, L"\nCorner: ", corner), RTNORM);
  EXPECT_TRUE(corner == OdGePoint3d(4, 3, 0));
  // Nothing is left to read, which cancels the question, and the corner keeps its former value.
  EXPECT_EQ(getCornerByJig({1, 1, 0}, L"\nCorner: ", corner), RTCAN);
  EXPECT_TRUE(corner == OdGePoint3d(4, 3, 0));
}

// The cursor 10 behind the base, seen at a slope of 2, is 20 above it.
TEST_F(DraggedObjects, HeightIsShownAsAClickGivesIt) {
  ViewState view = currentView();
  // The line of sight through 0,10,0 runs along 0,-1,2. After ten such steps it is above the base
  // at 0,0,20.
  view.direction = {0, -1, 2};
  setCurrentView(view);
  std::optional<double> shown;
  SizeDrag drag([&](const SizeDrag&) {
    // Read while the question is still being asked, since the value shown belongs to the running
    // question. No preview is needed, hence the null.
    shown = session().question->rules().given;
    return nullptr;
  });
  document->input().click({0, 10, 0});
  EXPECT_EQ(drag.askHeight(L"\nHeight: ", {}, 0), KvEdJig::kNormal);
  EXPECT_NEAR(drag.size(), 20, 1e-9);
  EXPECT_NEAR(shown.value_or(0), 20, 1e-9);
}

TEST_F(DraggedObjects, AngleIsShownAsAClickGivesIt) {
  struct FromSlope final : KvEdJig {
    double angle = 0;
    std::optional<double> shown;
    int sampler() override {
      const int status = acquireAngle(angle, OdGePoint3d());
      // The value can be read only after the angle has been acquired, as that call puts the
      // question.
      shown = session().question->rules().given;
      return status;
    }
    // The click at 0,10 lies in the direction of 90 degrees, which this turns into 45. Both the
    // result and the value shown must have gone through it.
    double pickedAngle(double direction) const override { return direction - OdaPI / 4; }
  } jig;
  document->input().click({0, 10, 0});
  EXPECT_EQ(jig.drag(), KvEdJig::kNormal);
  EXPECT_NEAR(jig.angle, OdaPI / 4, 1e-9);
  EXPECT_NEAR(jig.shown.value_or(0), OdaPI / 4, 1e-9);
}
