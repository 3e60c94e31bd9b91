#include "annotation/dimension_association.h"

#include "annotation/dimension_breaks.h"
#include "annotation/leader.h"
#include "annotation/linear_dimension.h"
#include "annotation/radial_dimension.h"
#include "core/path.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/id_mapping.h"
#include "database/undoable_state.h"
#include "database/unrecorded.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/mtext.h"
#include "entities/polyline.h"
#include "geometry/plane.h"
#include "modify/attached_dimensions.h"
#include "tests/entities/drawing_test.h"

namespace {

using Point = OdGePoint3d;
using Ref = OdDbOsnapPointRef;

Ref snapped(Ref::OsnapType type, OdDbObjectId id, int segment = 0, double param = 0) {
  Ref reference;
  reference.setOsnapType(type);
  reference.setIdPath({id, OdDb::kEdgeSubentType, segment});
  reference.setNearPointParam(param);
  return reference;
}

struct Associations : DrawingTest {
  OdDbDatabase* before = workingDatabase();
  Associations() { setWorkingDatabase(&drawing); }
  ~Associations() override { setWorkingDatabase(before); }

  OdDbObjectId addAligned(const Point& from, const Point& to, const Point& line) {
    auto dimension = std::make_unique<OdDbAlignedDimension>();
    dimension->setXLine1Point(from);
    dimension->setXLine2Point(to);
    dimension->setDimLinePoint(line);
    return add(std::move(dimension));
  }
  OdDbObjectId attach(OdDbObjectId dimension, std::vector<std::pair<int, Ref>> references) {
    auto association = std::make_unique<OdDbDimAssoc>();
    for (const auto& [index, reference] : references) association->setPointRef(index, &reference);
    OdDbObjectId id;
    EXPECT_EQ(OdDbDimAssoc::post(std::move(association), dimension, id), eOk);
    open<OdDbObject>(dimension, OdDb::kForWrite)->addPersistentReactor(id);
    return id;
  }
  template <class T, class Change>
  void change(OdDbObjectId id, Change&& change) {
    change(*open<T>(id, OdDb::kForWrite));
    followUpNow(&drawing);
  }
  std::string show(OdDbObjectId id) {
    auto d = open<OdDbAlignedDimension>(id);
    return sketch(d->xLine1Point()) + " " + sketch(d->xLine2Point()) + " " + sketch(d->dimLinePoint());
  }
};

}  // namespace

// Otherwise a drawing that was saved without what may not go along would count as changed at once.
TEST_F(Associations, WhatWasTakenBackLeavesNothingToFollow) {
  const OdDbObjectId line = add(std::make_unique<OdDbLine>(Point(0, 0, 0), Point(10, 0, 0)));
  const OdDbObjectId dimension = addAligned({0, 0, 0}, {10, 0, 0}, {5, 3, 0});
  attach(dimension, {{0, snapped(Ref::kStart, line)}, {1, snapped(Ref::kEnd, line)}});
  followUpNow(&drawing);
  const uint64_t place = undoPosition(drawing);
  {
    const RevertedAtScopeEnd tried(drawing);
    open<OdDbLine>(line, OdDb::kForWrite)->setEndPoint({20, 0, 0});
  }
  followUpNow(&drawing);
  EXPECT_EQ(undoPosition(drawing), place);
}

TEST_F(Associations, DimensionsFollowALine) {
  const OdDbObjectId line = add(std::make_unique<OdDbLine>(Point(0, 0, 0), Point(10, 0, 0)));
  const OdDbObjectId dimension = addAligned({0, 0, 0}, {10, 0, 0}, {10, 5, 0});
  const OdDbObjectId association = attach(dimension, {{0, snapped(Ref::kStart, line)}, {1, snapped(Ref::kEnd, line)}});
  EXPECT_EQ(kvdbGetDimAssocId(open<OdDbObject>(dimension).get()), association);
  EXPECT_TRUE(open<OdDbObject>(line)->hasPersistentReactor(association));

  change<OdDbLine>(line, [](OdDbLine& l) { l.setEndPoint({0, 20, 0}); });  // the distance stays
  EXPECT_EQ(show(dimension), "0,0 0,20 -5,20");
  change<OdDbLine>(line, [](OdDbLine& l) { l.transformBy(OdGeMatrix3d::translation({3, 0, 0})); });
  EXPECT_EQ(show(dimension), "3,0 3,20 -2,20");
  // Moved alone it stays attached, only its line moves.
  change<OdDbEntity>(dimension, [](OdDbEntity& d) { d.transformBy(OdGeMatrix3d::translation({-4, 0, 0})); });
  EXPECT_EQ(show(dimension), "3,0 3,20 -6,20");

  // The copy of both follows the copy of the line; the copy of the dimension alone follows nothing.
  OdDbIdMapping both, alone;
  ASSERT_EQ(drawing.deepCloneObjects({line, dimension}, drawing.getModelSpaceId(), both), eOk);
  ASSERT_EQ(drawing.deepCloneObjects({dimension}, drawing.getModelSpaceId(), alone), eOk);
  change<OdDbLine>(both.find(line), [](OdDbLine& l) { l.setEndPoint({3, 30, 0}); });
  EXPECT_EQ(show(both.find(dimension)), "3,0 3,30 -6,30");
  change<OdDbLine>(line, [](OdDbLine& l) { l.setEndPoint({3, 40, 0}); });
  EXPECT_EQ(show(dimension), "3,0 3,40 -6,40");
  EXPECT_EQ(show(alone.find(dimension)), "3,0 3,20 -6,20");
  EXPECT_EQ(show(both.find(dimension)), "3,0 3,30 -6,30");

  open<OdDbDimAssoc>(association, OdDb::kForWrite)->removeAssociativity();
  change<OdDbLine>(line, [](OdDbLine& l) { l.setEndPoint({3, 50, 0}); });
  EXPECT_EQ(show(dimension), "3,0 3,40 -6,40");
  EXPECT_FALSE(open<OdDbObject>(line)->hasPersistentReactor(association));
  EXPECT_FALSE(kvdbGetDimAssocId(open<OdDbObject>(dimension).get()));
}

TEST_F(Associations, EachSnapFindsItsPoint) {
  auto shape = std::make_unique<OdDbPolyline>();
  shape->addVertexAt(0, {0, 0});
  shape->addVertexAt(1, {10, 0}, -1);
  shape->addVertexAt(2, {10, 10}, 1);
  shape->addVertexAt(3, {10, 20});
  const OdDbObjectId polyline = add(std::move(shape));
  const OdDbObjectId arc = add(std::make_unique<OdDbArc>(Point(0, 0, 0), 5, 0, OdaPI2));
  const OdDbObjectId line = add(std::make_unique<OdDbLine>(Point(-10, 3, 0), Point(20, 3, 0)));
  Ref crossing = snapped(Ref::kInt, arc);
  crossing.setIntIdPath({line, OdDb::kEdgeSubentType, 1});
  Ref foot = snapped(Ref::kPerp, line);
  foot.setLastPointRef(snapped(Ref::kCen, arc));
  const struct {
    Ref reference;
    const char* expected;
  } cases[] = {
      {snapped(Ref::kStart, polyline, 1), "0,0"},
      {snapped(Ref::kEnd, polyline, 1), "10,0"},
      {snapped(Ref::kNear, polyline, 1, 0.25), "2.5,0"},
      {snapped(Ref::kEnd, polyline, 2), "10,0"},  // clockwise: stored with its ends exchanged
      {snapped(Ref::kEnd, polyline, 3), "10,20"},
      {snapped(Ref::kCen, polyline, 3), "10,15"},
      {snapped(Ref::kNear, polyline, 3, Oda2PI + OdaPI2), "15,15"},
      {snapped(Ref::kMid, line), "5,3"},
      {snapped(Ref::kNear, line, 1, 0.1), "-7,3"},
      {snapped(Ref::kNear, arc, 0, OdaPI2), "0,5"},
      {crossing, "4,3"},
      {foot, "0,3"},
  };
  for (const auto& c : cases) {
    Ref::Place place;
    ASSERT_TRUE(c.reference.find({1, 1, 0}, place)) << c.expected;
    EXPECT_EQ(sketch(place.point), c.expected);
  }
}

TEST_F(Associations, ARadiusFollowsItsCircleAndFilesKeepIt) {
  const OdDbObjectId circle = add(std::make_unique<OdDbCircle>(Point(0, 0, 0), OdGeVector3d::kZAxis, 5));
  auto radius = std::make_unique<OdDbRadialDimension>();
  radius->setChordPoint({0, 5, 0});
  const OdDbObjectId dimension = add(std::move(radius));
  attach(dimension, {{1, snapped(Ref::kCen, circle)}});

  const OdString path = makeTemporaryFile(L"dxf");
  ASSERT_EQ(drawing.dxfOut(path, 16, OdDb::k2018), eOk);
  OdDbDatabase back(false);
  ASSERT_EQ(back.dxfIn(path), eOk);
  removeFile(path);
  for (OdDbDatabase* where : {&drawing, &back}) {
    open<OdDbCircle>(where->getOdDbObjectId(circle.handle()), OdDb::kForWrite)->setRadius(8);
    open<OdDbCircle>(where->getOdDbObjectId(circle.handle()), OdDb::kForWrite)->setCenter({1, 0, 0});
    followUpNow(where);
    auto measured = open<OdDbRadialDimension>(where->getOdDbObjectId(dimension.handle()));
    EXPECT_NEAR(measured->measurement(), 8, 1e-9);
    EXPECT_EQ(sketch(measured->chordPoint()), "1,8");
  }
}

TEST_F(Associations, ALeaderComesToItsText) {
  auto words = std::make_unique<OdDbMText>();
  words->setTextHeight(2);
  words->setContents(L"Text");
  words->setLocation({20, 10, 0});
  words->setAttachment(OdDbMText::kMiddleLeft);
  const OdDbObjectId text = add(std::move(words));
  auto made = std::make_unique<OdDbLeader>();
  EXPECT_EQ(made->appendVertex({0, 0, 0}), eOk);
  EXPECT_NE(made->appendVertex({0, 0, 5}), eOk);  // the same in the plane
  made->appendVertex({10, 10, 0});
  made->setDimtad(0);
  made->setDimgap(1);
  const OdDbObjectId leader = add(std::move(made));
  open<OdDbLeader>(leader, OdDb::kForWrite)->attachAnnotation(text);
  change<OdDbLeader>(leader, [](OdDbLeader& l) { l.evaluateLeader(); });
  EXPECT_EQ(sketch(open<OdDbLeader>(leader)->lastVertex()), "19,10");
  change<OdDbMText>(text, [](OdDbMText& t) { t.setLocation({30, 12, 0}); });
  EXPECT_EQ(sketch(open<OdDbLeader>(leader)->lastVertex()), "29,12");
  OdDbEntityArray parts;
  open<OdDbEntity>(leader)->explode(parts);
  ASSERT_EQ(parts.size(), 2u);  // the arrowhead and one polyline, with a level end before the text
  EXPECT_TRUE(sketch(parts[1].get()).ends_with("26.5,12 29,12")) << sketch(parts[1].get());

  OdDbIdMapping alone;
  ASSERT_EQ(drawing.deepCloneObjects({leader}, drawing.getModelSpaceId(), alone), eOk);
  followUpNow(&drawing);
  EXPECT_FALSE(open<OdDbLeader>(alone.find(leader))->annotationObjId());
  EXPECT_EQ(open<OdDbLeader>(leader)->annotationObjId(), text);
}

TEST_F(Associations, AMirroredArcKeepsWhatIsAttachedToItsEnds) {
  const OdDbObjectId arc = add(std::make_unique<OdDbArc>(Point(0, 0, 0), 5, 0, OdaPI2));
  const OdDbObjectId dimension = addAligned({5, 0, 0}, {0, 5, 0}, {5, 5, 0});
  attach(dimension, {{0, snapped(Ref::kStart, arc)}, {1, snapped(Ref::kEnd, arc)}});
  const OdGeMatrix3d mirror = OdGeMatrix3d::mirroring(OdGePlane(Point(), OdGeVector3d::kXAxis));
  for (OdDbObjectId id : {arc, dimension}) open<OdDbEntity>(id, OdDb::kForWrite)->transformBy(mirror);
  reattachMirrored({arc, dimension});
  followUpNow(&drawing);
  EXPECT_EQ(show(dimension), "-5,0 0,5 -2.5,7.5");
}

TEST_F(Associations, LinesOfDimensionsAreBrokenWhereOthersCross) {
  const OdDbObjectId dimension = addAligned({0, 0, 0}, {40, 0, 0}, {40, 10, 0});
  const OdDbObjectId line = add(std::make_unique<OdDbLine>(Point(12, 0, 0), Point(12, 20, 0)));
  const auto gaps = [&] {  // in the dimension line and in the first extension line
    std::string all;
    OdDbEntityArray parts;
    open<OdDbEntity>(dimension)->explode(parts);
    for (const auto& part : parts) {
      const std::string shape = sketch(part.get());
      if (castTo<OdDbLine>(part.get()) && shape.find("line 40") == shape.npos) all += shape.substr(5) + " | ";
    }
    return all;
  };
  open<OdDbEntity>(dimension, OdDb::kForWrite)->createExtensionDictionary();
  {
    auto dictionary = open<OdDbDictionary>(open<OdDbEntity>(dimension)->extensionDictionary(), OdDb::kForWrite);
    auto data = dictionary->setAt(OdDbBreakData::kDictionaryKey, std::make_unique<OdDbBreakData>());
    data->setDimObjId(dimension);
    OdDbBreakPointRef crossing, between;
    crossing.setBreakPointId({line, OdDb::kEdgeSubentType, 0});
    between.setPointType(OdDbBreakPointRef::kTwoPoints);
    between.setLineIndex(0);
    between.setBreakPoint({0, 3, 0});
    between.setBreakPoint2({0, 5, 0});
    data->addBreakPointRef(crossing);
    data->addBreakPointRef(between);
    open<OdDbEntity>(line, OdDb::kForWrite)->addPersistentReactor(data->objectId());
  }
  open<OdDbDimension>(dimension, OdDb::kForWrite)->recomputeDimBlock(true);
  EXPECT_EQ(gaps(), "2.5,10 10.125,10 | 13.875,10 37.5,10 | 0,0.625 0,3 | 0,5 0,11.25 | ");
  change<OdDbLine>(line, [](OdDbLine& l) { l.transformBy(OdGeMatrix3d::translation({10, 0, 0})); });
  EXPECT_EQ(gaps(), "2.5,10 20.125,10 | 23.875,10 37.5,10 | 0,0.625 0,3 | 0,5 0,11.25 | ");
}
