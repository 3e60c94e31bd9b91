/*
 * Checks where a multiline draws its elements by exploding it and comparing the pieces as text.
 * The fixture's path runs 10 to the right and then 10 up, with two elements 2 apart. Tests that
 * alter a vertex read its parameters into an array, change them and write them back. The first
 * number places the element at that vertex, and the following ones switch drawing on and off along
 * the segment that starts there.
 */
#include "database/dictionary.h"
#include "database/styles/mline_style.h"
#include "entities/mline.h"
#include "geometry/plane.h"
#include "tests/entities/drawing_test.h"

namespace {
struct Multilines : DrawingTest {
  OdDbMline mline;

  void SetUp() override {
    mline.setStyle(drawing.getMLStyleDictionary()->getAt(L"Standard"));  // ±0.5
    mline.setScale(2);
    for (const OdGePoint3d& point : {OdGePoint3d(0, 0, 0), {10, 0, 0}, {10, 10, 0}}) mline.appendSeg(point);
  }
  std::string pieces() {
    OdDbEntityArray all;
    mline.explode(all);
    return sketch(all);
  }
};
}  // namespace

TEST_F(Multilines, ElementsFollowTheJustification) {
  // An element that lies d to the left of the path runs at y = d and then at x = 10 - d. For kTop
  // the offsets are 0 and -2, so the lower line meets its corner at (12,-2).
  const std::pair<OdDbMline::Justification, std::string> cases[] = {
      {OdDbMline::kTop, "line 0,0 10,0 | line 0,-2 12,-2 | line 10,0 10,10 | line 12,-2 12,10"},
      {OdDbMline::kZero, "line 0,1 9,1 | line 0,-1 11,-1 | line 9,1 9,10 | line 11,-1 11,10"},
      {OdDbMline::kBottom, "line 0,2 8,2 | line 0,0 10,0 | line 8,2 8,10 | line 10,0 10,10"},
  };
  for (const auto& [justification, expected] : cases) {
    mline.setJustification(justification);
    EXPECT_EQ(pieces(), expected);
  }
  // The last case left the elements at 2 and 0. The first point lies on the second element, and
  // the other lies between the two and hits neither.
  EXPECT_EQ(mline.element({5, 0, 0}), 1);
  EXPECT_EQ(mline.element({5, 1, 0}), -1);
}

// MLEDIT cuts elements through these numbers.
TEST_F(Multilines, BreaksSurviveEverything) {
  mline.setJustification(OdDbMline::kZero);
  OdArray<OdMLSegment> elements;
  ASSERT_EQ(mline.getParametersAt(0, elements), eOk);
  // Keeps the place at the vertex, then draws from 0 to 2 and again from 5 onwards.
  elements[0].params = {elements[0].params[0], 0, 2, 5};  // a gap from 2 to 5
  elements[1].params.resize(1);                           // not drawn
  mline.setParametersAt(0, elements);
  EXPECT_EQ(pieces(), "line 0,1 2,1 | line 5,1 9,1 | line 9,1 9,10 | line 11,-1 11,10");
  mline.transformBy(OdGeMatrix3d::mirroring(OdGePlane({}, OdGeVector3d::kXAxis)));
  mline.transformBy(OdGeMatrix3d::scaling(2));
  EXPECT_EQ(pieces(), "line 0,2 -4,2 | line -10,2 -18,2 | line -18,2 -18,20 | line -22,-2 -22,20");
  // Whichever end moves, a gap keeps its distance from the other one; what lies beyond an end is gone.
  mline.moveVertexAt(2, {-20, 30, 0});
  EXPECT_EQ(pieces(), "line 0,2 -4,2 | line -10,2 -18,2 | line -18,2 -18,30 | line -22,-2 -22,30");
  // The start moves by 2, yet the gap stays between -4 and -10, so its stored distances have to
  // shrink by 2. Moving the start into the gap, as next, leaves no first piece at all.
  mline.moveVertexAt(0, {-2, 0, 0});
  EXPECT_EQ(pieces(), "line -2,2 -4,2 | line -10,2 -18,2 | line -18,2 -18,30 | line -22,-2 -22,30");
  mline.moveVertexAt(0, {-7, 0, 0});
  EXPECT_EQ(pieces(), "line -10,2 -18,2 | line -18,2 -18,30 | line -22,-2 -22,30");
}

TEST_F(Multilines, ShowAlsoWithoutTheirStyle) {
  auto style = std::make_unique<OdDbMlineStyle>(*open<OdDbMlineStyle>(mline.style()));
  const OdDbObjectId gone = drawing.getMLStyleDictionary(OdDb::kForWrite)->setAt(L"Gone", std::move(style))->objectId();
  ASSERT_EQ(mline.setStyle(gone), eOk);
  // The multiline still holds the id of the erased style and must find its extents without it.
  open<OdDbObject>(gone, OdDb::kForWrite)->erase();
  OdGeExtents3d box;
  EXPECT_EQ(mline.getGeomExtents(box), eOk);
}

// Another program, or a style of the same name, may have drawn it 250 wide where the style says 240.
TEST_F(Multilines, WhatMovesStaysAsWideAsItIs) {
  mline.setJustification(OdDbMline::kZero);
  for (int vertex = 0; vertex < 3; ++vertex) {
    OdArray<OdMLSegment> elements;
    ASSERT_EQ(mline.getParametersAt(vertex, elements), eOk);
    // Moves the elements from 1 to 1.5 off the path while style and scale still say 1.
    for (OdMLSegment& element : elements) element.params[0] *= 1.5;
    mline.setParametersAt(vertex, elements);
  }
  mline.moveVertexAt(2, {10, 20, 0});
  EXPECT_EQ(pieces(), "line 0,1.5 8.5,1.5 | line 0,-1.5 11.5,-1.5 | line 8.5,1.5 8.5,20 | line 11.5,-1.5 11.5,20");
  mline.setAxis({{0, 0, 0}, {10, 0, 0}});
  EXPECT_EQ(pieces(), "line 0,1.5 10,1.5 | line 0,-1.5 10,-1.5");
  // A new scale goes back to the style: 0.5 times 4 gives 2, not the 3 that doubling the altered
  // width would give.
  mline.setScale(4);
  EXPECT_EQ(pieces(), "line 0,2 10,2 | line 0,-2 10,-2");
}

// A damaged file may leave out where an element lies at a corner.
TEST_F(Multilines, ElementsWithoutAPlaceMeetAtTheCorner) {
  open<OdDbMlineStyle>(mline.style(), OdDb::kForWrite)->setShowMiters(true);
  mline.setJustification(OdDbMline::kZero);
  OdArray<OdMLSegment> elements;
  ASSERT_EQ(mline.getParametersAt(1, elements), eOk);
  // Without a place the element loses its lines at this corner, and the miter there starts from
  // the path's own vertex (10,0).
  elements[0].params.clear();
  mline.setParametersAt(1, elements);
  EXPECT_EQ(pieces(), "line 0,-1 11,-1 | line 11,-1 11,10 | line 10,0 11,-1");
}

TEST_F(Multilines, RoundCapsBulgeOutwards) {
  auto style = open<OdDbMlineStyle>(mline.style(), OdDb::kForWrite);
  style->setStartRoundCap(true);
  style->setEndSquareCap(true);
  mline.setJustification(OdDbMline::kZero);
  // The path leaves the origin to the right, so the start cap must take the left half of its
  // circle, 90° to 270°.
  EXPECT_NE(pieces().find("arc 0,0 r1 90..270 | line 9,10 11,10"), std::string::npos) << pieces();
  // The multiline's own setting overrules the style, which still asks for the round cap.
  mline.setSupressStartCaps(true);
  EXPECT_EQ(pieces().find("arc"), std::string::npos);
}
