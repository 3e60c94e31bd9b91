/*
 * Types a row of answers, runs the polyline jig on them and reads the polyline it leaves in the
 * database. The result is turned into a short text, so that vertices, bulges and closing are
 * compared at once. Further tests cover what remains after an unfinished run and how points of a
 * turned UCS reach the world.
 */
#include "drag/polyline_jig.h"
#include "../editor/command_line.h"
#include "editor/coordinates.h"
#include "entities/polyline2d.h"

using PolylineJig = CommandLine;

// "0,0 10,0(1) 10,10 closed": the vertices, with the bulge of the segment that leaves them.
static OdString drawn(OdDbObjectId id) {
  auto polyline = open<OdDbPolyline>(id);
  if (!polyline) return L"nothing";
  OdString told;
  for (int i = 0; i < polyline->numVerts(); ++i) {
    OdGePoint2d p;
    double bulge = 0;
    polyline->getPointAt(i, p);
    polyline->getBulgeAt(i, bulge);
    // Adding 0.0 turns a negative zero into a plain one, which would otherwise be printed as -0.
    const auto rounded = [](double x) { return std::round(x * 1000) / 1000 + 0.0; };
    told += formatText(i ? L" %g,%g" : L"%g,%g", rounded(p.x), rounded(p.y));
    // A bulge is the tangent of a quarter of the arc's angle: 1 is a half circle, 0.414 a quarter,
    // and a negative one runs clockwise.
    if (std::abs(bulge) > 1e-9) told += formatText(L"(%g)", rounded(bulge));
  }
  return polyline->isClosed() ? told + L" closed" : told;
}

TEST_F(PolylineJig, DrawsLinesAndArcs) {
  // Radius 5 over a chord of 8 puts the centre 3 from the chord. The smaller arc rises 5 - 3 = 2
  // over half the chord, 4, giving 0.5; the negative radius takes the larger arc, 8 / 4 = 2. Where
  // 20,0 is too far for radius 5, the radius is dropped: the arc to 13,8 leaves the line
  // tangentially as a quarter circle of radius 8.
  struct {
    const wchar_t* typed;
    const wchar_t* polyline;
  } const cases[] = {
      {L"0,0 10,0 10,10 c\n", L"0,0 10,0 10,10 closed"},
      {L"0,0 @10,0 l 5 99,99 u \n", L"0,0 10,0 15,0"},
      {L"0,0 10,0 a 10,10 \n", L"0,0 10,0(1) 10,10"},
      {L"0,0 10,0 a 20,0 10,10 \n", L"0,0 10,0(1) 10,10"},             // straight ahead is refused
      {L"0,0 10,0 a 10,10 cl\n", L"0,0 10,0(1) 10,10(0.414) closed"},  // tangent to the first point
      {L"0,0 10,0 a 10,10 l 0,10 \n", L"0,0 10,0(1) 10,10 0,10"},
      {L"0,0 10,0 a 10,10 10,20 u \n", L"0,0 10,0(1) 10,10"},
      {L"0,0 a a -90 10,0 \n", L"0,0(-0.414) 10,0"},
      {L"0,0 a a 90 ce 0,10 \n", L"0,0(0.414) 10,10"},
      {L"0,0 a r 5 8,0 \n", L"0,0(0.5) 8,0"},
      {L"0,0 a r -5 8,0 \n", L"0,0(2) 8,0"},
      {L"0,0 5,0 a r 5 20,0 13,8 \n", L"0,0 5,0(0.414) 13,8"},  // longer than the diameter
      {L"0,0 a r 5 a 180 0 \n", L"0,0(1) 10,0"},
      {L"0,0 a d 90 10,0 \n", L"0,0(-1) 10,0"},
      {L"0,0 a s 5,-5 10,0 \n", L"0,0(1) 10,0"},
      {L"0,0 a ce 5,0 9,0 \n", L"0,0(1) 10,0"},
      {L"0,0 a ce 5,0 a -90 \n", L"0,0(-0.414) 5,5"},
      {L"0,0 a ce 5,0 l 10 \n", L"0,0(1) 10,0"},
  };
  for (const auto& c : cases) {
    CKvEdPLineJig jig;
    type(c.typed);
    EXPECT_EQ(jig.run(), RTNORM) << utf8(c.typed);
    EXPECT_EQ(utf8(drawn(jig.polylineId())), utf8(c.polyline)) << utf8(c.typed);
  }
}

TEST_F(PolylineJig, LeavesNothingBehindUnlessItIsFinished) {
  TemporaryVariable elevation(L"ELEVATION", 3.0);
  // A space ends the first case after one point, while in the others the input runs out, which
  // counts as cancelling.
  const struct {
    const wchar_t* typed;
    HostStatus status;
  } cases[] = {{L"0,0,1 \n", RTNONE}, {L"0,0,1 5,5", RTCAN}, {L"", RTCAN}};
  for (const auto& c : cases) {
    OdDbObjectId id;
    {
      // The jig must be gone before the check, so that whatever it clears away at its end is
      // included.
      CKvEdPLineJig jig;
      type(c.typed);
      EXPECT_EQ(jig.run(), c.status) << utf8(c.typed);
      id = jig.polylineId();
    }
    EXPECT_FALSE(open<OdDbEntity>(id)) << utf8(c.typed);
    // The height 1 typed with the first point must not replace the 3 set before.
    EXPECT_EQ(realVariable(L"ELEVATION"), 3);
  }
}

TEST_F(PolylineJig, DrawsInThePlaneOfTheUcs) {
  // X runs to the world's Y, Z to its X.
  kvedSetCurrentUCS(OdGeMatrix3d::coordSystem({100, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}));
  // With 0 the polyline is made in the older form with separate vertices, hence the other class
  // below.
  TemporaryVariable oldKind(L"PLINETYPE", 0);
  CKvEdPLineJig jig;
  type(L"0,0,2 10,0 a 10,10 \n");
  ASSERT_EQ(jig.run(), RTNORM);
  auto polyline = open<OdDb2dPolyline>(jig.polylineId());
  ASSERT_TRUE(polyline);
  OdGePoint3d end;
  polyline->getEndPoint(end);
  // The height 2 goes along the world's X from 100, and 10,10 becomes Y and Z.
  EXPECT_TRUE(end == OdGePoint3d(102, 10, 10));
  double length = 0;
  polyline->getDistAtPoint(end, length);
  // The straight part is 10 long, and the half circle over a chord of 10 adds 5 times pi.
  EXPECT_NEAR(length, 10 + 5 * OdaPI, 1e-9);
}
