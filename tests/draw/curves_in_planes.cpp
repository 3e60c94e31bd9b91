// What the drawing commands do in a turned UCS, and with arcs.
#include "app/command.h"
#include "database/block_record.h"
#include "database/styles/layer_record.h"
#include "draw/line.h"
#include "draw/rectangle.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/selection.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/spline.h"
#include "prompts/last_point.h"
#include "tests/editor/command_line.h"
#include "tests/entities/sketch.h"

// Runs a registered command on typed answers and tells what is in the current space as text, one
// sketch per object. The space is emptied on the way, so several commands can be tried in one test
// without seeing each other's objects.
class DrawingCommand : public CommandLine {
 protected:
  // The objects of the drawing afterwards.
  std::string draw(const char* command, const wchar_t* answers) {
    type(answers);
    findRegistered<Maker<RxCommand>>(command)()->execute();
    std::string all;
    auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
    for (OdDbObjectId id : space->newIterator()) {
      all += (all.empty() ? "" : " | ") + sketch(open<OdDbEntity>(id).get());
      // The object was opened for reading only within the line above and is closed again by now,
      // so it can be opened for writing.
      open<OdDbEntity>(id, OdDb::kForWrite)->erase();
    }
    return all;
  }
};

TEST_F(DrawingCommand, StandsInATurnedUcsAtItsHeight) {
  // A front view: X stays, Y points up, Z toward the viewer.
  kvedSetCurrentUCS(
      OdGeMatrix3d::coordSystem({100, 0, 0}, OdGeVector3d::kXAxis, OdGeVector3d::kZAxis, -OdGeVector3d::kYAxis));
  // A point x,y,z of this UCS is 100+x,-z,y in the world: the centre 3,4,5 of the second circle
  // becomes 103,-5,4. Polylines are told by the points in their own plane, without their height.
  // The area 12 with length 4 gives a width of 3, and a ring from diameter 1 to 3 is a circle of
  // radius 1 drawn 1 wide.
  struct {
    const char* command;
    const wchar_t* answers;
    const char* drawn;
  } const cases[] = {
      {"LineCmd", L"0,0,5 A 90 10\n\n", "line 100,-5 100,-5,10 n0,-1"},
      {"LineCmd", L"0,0,5 L 10 90\n\n", "line 100,-5 100,-5,10 n0,-1"},
      {"CKvCircleCmd", L"0,0,5 3,4\n", "circle 100,-5 r5 n0,-1"},
      {"CKvCircleCmd", L"2P 0,0,5 6,8\n", "circle 103,-5,4 r5 n0,-1"},
      {"CKvCircleCmd", L"3P 5,0,5 0,5 -5,0\n", "circle 100,-5 r5 n0,-1"},
      {"kvrxArcCmd", L"5,0,5 0,5 -5,0\n", "arc 100,-5 r5 0..180 n0,-1"},
      {"CKvRectCmd", L"0,0,5 4,3\n", "poly 100,0 104,0 104,3 100,3 closed n0,-1"},
      {"CKvRectCmd", L"0,0,5 A 12 L 4\n", "poly 100,0 104,0 104,3 100,3 closed n0,-1"},
      {"CKvPlineCmd", L"0,0,5 4,0 A 4,2\n\n", "poly 100,0 104,0 b1 104,2 n0,-1"},
      {"CKvDonutCmd", L"1 3 0,0,5\n\n", "poly 99,0 b1 w1..1 101,0 b1 w1..1 closed n0,-1"},
      {"CKvXlineCmd", L"V 1,2,5\n\n", "xline 101,-5,2 to 0,0,1"},
      {"CKvXlineCmd", L"A 90 1,2,5\n\n", "xline 101,-5,2 to 0,0,1"},
  };
  for (const auto& c : cases) EXPECT_EQ(draw(c.command, c.answers), c.drawn) << utf8(c.answers);
}

TEST_F(DrawingCommand, GoesOnFromAnArcInATurnedUcs) {
  kvedSetCurrentUCS(
      OdGeMatrix3d::coordSystem({100, 0, 0}, OdGeVector3d::kYAxis, -OdGeVector3d::kXAxis, OdGeVector3d::kZAxis));
  // A point x,y is 100-y,x here, so the arc goes from 100,0 to 100,10 and sets out toward the
  // world's negative X. That is clockwise, and as arcs are stored counterclockwise, its end comes
  // first: 90 to 270 degrees.
  EXPECT_EQ(draw("kvrxArcCmd", L"0,0 E 10,0 D 90\n"), "arc 100,5 r5 90..270");
  // The arc before has been erased by now, so its end 100,10 and the direction there must have
  // been remembered apart from the object. Going on along X to 110,20 gives a quarter circle
  // around 100,20.
  EXPECT_EQ(draw("kvrxArcCmd", L"\n20,-10\n"), "arc 100,20 r10 270..360");
}

TEST_F(DrawingCommand, GoesOnAlongTheEndOfAnArc) {
  // Stands in for an arc just drawn that ends at 10,0 heading up. The Enter takes that point, and
  // the 7 is a length along that heading, so the line reaches 10,7.
  setLastEntityPoint({10, 0, 0}, {0, 1, 0}, LastDrawn::kArc, true);
  EXPECT_EQ(draw("LineCmd", L"\n7 5,5\n\n"), "line 10,0 10,7 | line 10,7 5,5");
  EXPECT_TRUE(wasShown(L"Length of line: "));
}

TEST_F(DrawingCommand, OfLineGivesAnEdgeWithoutDrawingIt) {
  OdGePoint3d first, second;
  type(L"1,1 A 90 5\n");
  EXPECT_EQ(pickRectangleEdge(first, second), RTNORM);
  EXPECT_EQ(sketch({first, second}), "1,1 1,6");
  // Enter instead of a second point ends the question without an edge, which differs from
  // cancelling.
  type(L"1,1\n\n");
  EXPECT_EQ(pickRectangleEdge(first, second), RTNONE);
  // The space is told as a whole, so the empty text also shows that the edges picked above left no
  // line behind.
  EXPECT_EQ(draw("LineCmd", L"5,5 ^C"), "");
}

TEST_F(DrawingCommand, MakesTheCircleOfAnArcWithItsProperties) {
  auto arc = std::make_unique<OdDbArc>(OdGePoint3d(1, 2, 0), 5, 0, OdaPI2);
  arc->setColor(OdCmColor::fromIndex(3));
  lmutads::postToDb(std::move(arc));
  lmutads::postToDb(std::make_unique<OdDbCircle>(OdGePoint3d(50, 0, 0), OdGeVector3d::kZAxis, 1));
  // 51,0 lies on the circle and is refused with a message, after which 6,2, the start of the arc,
  // is taken.
  type(L"A 51,0 6,2\n");
  findRegistered<Maker<RxCommand>>("CKvCircleCmd")()->execute();
  EXPECT_TRUE(wasShown(L"An arc is required here"));
  SelectionSet last;
  ASSERT_EQ(kvedSSGet(L"L", last), RTNORM);
  auto circle = open<OdDbEntity>(last[0].id);
  EXPECT_EQ(sketch(circle.get()), "circle 1,2 r5");
  EXPECT_EQ(circle->color().colorIndex(), 3);
  // The radius taken from the arc becomes the default for the next circle, as a typed one would.
  EXPECT_EQ(realVariable(L"CIRCLERAD"), 5);
  // The circle has to be closed here, since telling the drawing opens it for writing to erase it.
  circle.close();
  type(L"^C");
  // The cancel typed above comes first, so this command adds nothing and just lists what the
  // earlier one left.
  EXPECT_EQ(draw("CKvCircleCmd", L"\n"), "circle 50,0 r1 | circle 1,2 r5") << "the arc is gone";
}

TEST_F(DrawingCommand, MakesSplinesOfSplineFitPolylines) {
  const OdGePoint3dArray frame{{0, 0, 0}, {5, 10, 0}, {10, 0, 0}, {15, 10, 0}};
  // The same frame serves as a plain polyline and as a quadratic and a cubic one. Only the last
  // two have a spline to take over.
  for (const auto type : {OdDb::k2dSimplePoly, OdDb::k2dQuadraticPoly, OdDb::k2dCubicPoly}) {
    auto polyline = std::make_unique<OdDb2dPolyline>(OdDb::k2dSimplePoly, frame, 7);
    ASSERT_EQ(polyline->convertToPolyType(type), eOk);
    lmutads::postToDb(std::move(polyline));
  }
  // With 1 the converted polylines are erased, so that a polyline found afterwards must be the one
  // refused.
  const TemporaryVariable deletes(L"DELOBJ", 1);
  type(L"O ALL\n\n");
  findRegistered<Maker<RxCommand>>("SPlineCmd")()->execute();
  EXPECT_TRUE(wasShown(L"could not be converted: 1"));
  OdArray<int> degrees;
  int polylines = 0;
  auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
  for (OdDbObjectId id : space->newIterator()) {
    auto spline = open<OdDbSpline>(id);
    polylines += !spline;
    if (!spline) continue;
    degrees.append(spline->degree());
    // Both splines keep the frame as their control points, including the height 7.
    EXPECT_EQ(sketch(spline->curve().controlPoints()), "0,0,7 5,10,7 10,0,7 15,10,7");
  }
  EXPECT_EQ(polylines, 1) << "the one without a spline";
  EXPECT_EQ(degrees, (OdArray<int>{3, 2})) << "the last one first";
}

TEST_F(DrawingCommand, TouchesOneSegmentOfAPolyline) {
  auto corner = std::make_unique<OdDbPolyline>();
  // Each point is put in front of the others, so the polyline runs from 100,0 over the corner to
  // 0,100.
  for (const OdGePoint2d p : {OdGePoint2d(0, 100), OdGePoint2d(0, 0), OdGePoint2d(100, 0)}) corner->addVertexAt(0, p);
  corner->setElevation(7);
  lmutads::postToDb(std::move(corner));
  // The two picks meet different segments of the same polyline. A circle of radius 10 touching
  // both has its centre 10 from each, at 10,10.
  EXPECT_EQ(draw("CKvCircleCmd", L"TTR tan 50,0 tan 0,50 10\n"), "poly 100,0 0,0 0,100 | circle 10,10 r10");
}

// Whatever a command draws in a tilted UCS is what it draws in the world, moved there.
TEST_F(DrawingCommand, DrawsTheSameInEveryUcs) {
  // The cross product is upright to x but not of length 1, so it is normalized. Then z and x are
  // unit vectors at right angles, and their product completes a right-handed system without
  // stretching.
  const OdGeVector3d x = OdGeVector3d(1, 2, 0.5).normal(), z = x.crossProduct({0, 1, 3}).normal();
  const OdGeMatrix3d ucs = OdGeMatrix3d::coordSystem({10, -20, 30}, x, z.crossProduct(x), z);
  struct {
    const char* command;
    const wchar_t* answers;
  } const cases[] = {
      {"LineCmd", L"1,2,3 5,5 A 30 4 A P 20 3 A I 60 2 L 5 45 L 2 P 10 C\n"},
      {"CKvPlineCmd", L"0,0,3 W 1 2 10,0 A 10,4 CE 12,4 A 90 R 5 14,9 S 20,9 20,3 D 90 15,3 L N R 30 4 L 2 C\n"},
      {"CKvPlineCmd", L"0,0 A A 90 CE 3,0 A 60 R 4 20 R 3 A 45 10 CL\n"},
      {"_3DPolyCmd", L"0,0 5,5,5 2,1,-3 7,7 U C\n"},
      {"CKvCircleCmd", L"1,2,3 D 5\n"},
      {"CKvCircleCmd", L"2P 1,2,3 5,5\n"},
      {"CKvCircleCmd", L"3P 1,2,3 5,5 0,9\n"},
      {"CKvCircleCmd", L"C 1,2,3 4 5 ^C\n"},
      {"kvrxArcCmd", L"1,2,3 5,5 7,1\n"},
      {"kvrxArcCmd", L"C 1,2,3 5,5 A 100\n"},
      {"kvrxArcCmd", L"C 1,2,3 5,5 L 4\n"},
      {"kvrxArcCmd", L"1,2,3 E 5,5 A -100\n"},
      {"kvrxArcCmd", L"1,2,3 E 5,5 D 10\n"},
      {"kvrxArcCmd", L"1,2,3 E 5,5 R 7\n"},
      {"kvrxArcCmd", L"1,2,3 E 5,5 9,0\n"},
      {"CKvEllipseCmd", L"1,2,3 5,5 R 30\n"},
      {"CKvEllipseCmd", L"A C 1,2,3 5,5 9 0,7 5,0\n"},
      {"CKvEllipseCmd", L"A 1,2,3 5,5 9 P 20 I 60\n"},
      {"CKvEllipseCmd", L"A 1,2,3 5,5 1 30 A 9,9\n"},
      {"CKvDonutCmd", L"1 3 1,2,3 4,4\n\n"},
      {"CKvTraceCmd", L"0.5 1,2,3 5,5 0,9\n\n"},
      {"CKvSolidCmd", L"1,2,3 5,5 0,4 3,8\n\n"},
      {"PointCmd", L"1,2,3\n"},
      {"CKvPolygonCmd", L"5 1,2,3 C 4\n"},
      {"CKvPolygonCmd", L"5 1,2,3 I 4,4\n"},
      {"CKvPolygonCmd", L"5 E 1,2,3 4,4\n"},
      {"CKvRectCmd", L"1,2,3 R 20 7,9\n"},
      {"CKvRectCmd", L"F 1 1,2,3 D 7 5 -3,0\n"},
      {"CKvRectCmd", L"O 1,2,3 5,5\n 4\n"},
      {"CKvRayCmd", L"1,2,3 5,5 0,1,7\n\n"},
      {"CKvXlineCmd", L"1,2,3 5,5\n\n"},
      {"CKvXlineCmd", L"B 1,2,3 5,5 0,9\n\n"},
      {"CKvXlineCmd", L"H 1,2,3\n\n"},
      {"SPlineCmd", L"1,2,3 5,5 9,1\n\n3,3\n"},
      {"SPlineCmd", L"1,2,3 5,5 9,1 C 4,4\n"},
      {"CKvHelixCmd", L"1,2,3 4 2 T 5 8\n"},
      {"CKvHelixCmd", L"1,2,3 5,5 2 W CW 8\n"},
  };
  // Moves the objects by the given matrix, tells their shapes and extents, and erases them so that
  // the next run starts with an empty space.
  const auto tell = [&](const OdGeMatrix3d& place) {
    std::string all;
    auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
    for (OdDbObjectId id : space->newIterator()) {
      auto entity = open<OdDbEntity>(id, OdDb::kForWrite);
      EXPECT_EQ(entity->transformBy(place), eOk);
      OdGeExtents3d box;
      entity->getGeomExtents(box);
      all += sketch(entity.get()) + " from " + sketch(box.minPoint) + " to " + sketch(box.maxPoint) + "\n";
      entity->erase();
    }
    return all;
  };
  for (const auto& c : cases) {
    std::string drawn[2];
    // The first run draws in the world and is moved to the UCS afterwards. The second draws in the
    // UCS itself and stays where it is, so the two texts must agree.
    for (const bool tilted : {false, true}) {
      kvedSetCurrentUCS(tilted ? ucs : OdGeMatrix3d());
      type(c.answers);
      findRegistered<Maker<RxCommand>>(c.command)()->execute();
      drawn[tilted] = tell(tilted ? OdGeMatrix3d() : ucs);
    }
    // Two runs that both drew nothing would agree as well, so this rules them out.
    EXPECT_FALSE(drawn[0].empty()) << utf8(c.answers);
    EXPECT_EQ(drawn[1], drawn[0]) << c.command << utf8(c.answers);
  }
}

TEST_F(DrawingCommand, OfRectangleServesOtherModules) {
  OdGePoint3d other;
  type(L"-4,3\n");
  // The typed corner has no height of its own and takes the 5 of the first one.
  EXPECT_EQ(procCopyM({1, 1, 5}, other), RTNORM);
  EXPECT_EQ(sketch(other), "-4,3,5");
  SelectionSet last;
  ASSERT_EQ(kvedSSGet(L"L", last), RTNORM);
  auto rectangle = open<OdDbPolyline>(last[0].id);
  EXPECT_EQ(sketch(rectangle.get()), "poly 1,1 -4,1 -4,3 1,3 closed");
  // The sketch of a polyline leaves out its height, so that is checked separately.
  EXPECT_EQ(rectangle->elevation(), 5);
  type(L"^C");
  EXPECT_EQ(procCopyM({1, 1, 5}, other), RTCAN);
}

TEST_F(DrawingCommand, DrawsOnALockedLayerAndRefersToNothingThere) {
  const OdDbObjectId layer = curDatabase()->clayer();
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(10, 0, 0)));
  // Locked only after the line is there, so that the line is what the offset below tries to refer
  // to.
  open<OdDbLayerTableRecord>(layer, OdDb::kForWrite)->setIsLocked(true);
  type(L"O 1 5,0 ^C");
  findRegistered<Maker<RxCommand>>("CKvXlineCmd")()->execute();
  EXPECT_TRUE(wasShown(L"on a locked layer"));
  type(L"0,5 5,5 5,9\n\n");
  findRegistered<Maker<RxCommand>>("CKvPlineCmd")()->execute();
  // Drawing the polyline must leave the lock as it was, even if it had to be lifted for a moment.
  EXPECT_TRUE(open<OdDbLayerTableRecord>(layer)->isLocked());
  // The lock has to go before the last step, which refers to the line and then erases everything.
  open<OdDbLayerTableRecord>(layer, OdDb::kForWrite)->setIsLocked(false);
  EXPECT_EQ(draw("CKvXlineCmd", L"O 1 5,0 5,3\n\n"), "line 0,0 10,0 | poly 0,5 5,5 5,9 | xline 0,1 to 1,0");
}
