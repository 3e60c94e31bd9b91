#include "editor/snap.h"

#include "blocks/minsert_block.h"
#include "command_line.h"
#include "database/block_record.h"
#include "editor/current_space.h"
#include "editor/views.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "solids/solid3d.h"

class Snaps : public CommandLine {
 protected:
  Snaps() {
    flat = lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(100, 0, 0)));
    steep = lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(30, -20, 0), OdGePoint3d(30, 60, 0)));
    circle = lmutads::postToDb(std::make_unique<OdDbCircle>(OdGePoint3d(60, 40, 0), OdGeVector3d::kZAxis, 10));
  }
  OdDbObjectId flat, steep, circle;
};

TEST_F(Snaps, LeaveATypedDistanceToTheHand) {
  lmutads::setVar(L"ORTHOMODE", 1);
  OdGePoint3d point;
  const OdGePoint3d base(80, 20, 0);
  document->input().move({100, 0, 0}, OdGePoint3d(80.2, 0.5, 0));
  type(L"5\n");
  EXPECT_EQ(kvedGetPoint(&base, L"", point), RTNORM);
  EXPECT_TRUE(point.isEqualTo({80, 15, 0}));
  lmutads::setVar(L"ORTHOMODE", 0);
}

// The mouse has rested on the end of a line and slides along it: that end stays the nearest snap.
TEST_F(Snaps, LeaveATypedDistanceToTheWayFromAMark) {
  lmutads::setVar(L"AUTOSNAP", 16);
  lmutads::setVar(L"OSMODE", 1);
  const OdGePoint3d end(100, 0, 0), base(80, 20, 0);
  for (const OdGePoint3d* from : {static_cast<const OdGePoint3d*>(nullptr), &base}) {
    OdGePoint3d point;
    document->input().rest(end);
    document->input().move(end, OdGePoint3d(60, 0.1, 0));
    type(L"30\n");
    EXPECT_EQ(kvedGetPoint(from, L"", point), RTNORM);
    EXPECT_TRUE(point.isEqualTo({70, 0, 0})) << point.x << "," << point.y;
  }
  OdGePoint3d point;  // at the mark itself it is the aim
  document->input().rest(end);
  document->input().move(end, OdGePoint3d(99.9, 0, 0));
  type(L"10\n");
  EXPECT_EQ(kvedGetPoint(&base, L"", point), RTNORM);
  EXPECT_TRUE(point.isEqualTo(base + (end - base).normal() * 10));
}

TEST_F(Snaps, AreNamedBeforeAPoint) {
  struct {
    const wchar_t* typed;
    OdGePoint3d point;
    Snap snap;
  } const cases[] = {
      {L"end 10,0\n", {0, 0, 0}, Snap::kEnd},
      {L"ENDP 90,0\n", {100, 0, 0}, Snap::kEnd},
      {L"mid 10,0\n", {50, 0, 0}, Snap::kMiddle},
      {L"cen 70,40\n", {60, 40, 0}, Snap::kCenter},
      {L"qua 69,44\n", {70, 40, 0}, Snap::kQuadrant},
      {L"int 30,1\n", {30, 0, 0}, Snap::kIntersection},
      {L"nea 12,0.5\n", {12, 0, 0}, Snap::kNearest},
      {L"per 90,0\n", {20, 0, 0}, Snap::kPerpendicular},  // from the last point
      {L"end,mid 55,0\n", {50, 0, 0}, Snap::kMiddle},
      {L"end 10,30 end 10,0\n", {0, 0, 0}, Snap::kEnd},  // nothing there: asked again
      {L"non 10,0\n", {10, 0, 0}, Snap::kNone},
  };
  for (const auto& c : cases) {
    OdGePoint3d point;
    session().lastPoint = {20, 30, 0};
    type(c.typed);
    EXPECT_EQ(kvedGetPoint(nullptr, L"", point), RTNORM) << utf8(c.typed);
    EXPECT_TRUE(point.isEqualTo(c.point, OdGeTol(1e-6))) << utf8(c.typed) << " " << point.x << "," << point.y;
    OsnapPointRef ref;
    EXPECT_EQ(kvedOsnapPointRef(ref), c.snap != Snap::kNone);
    EXPECT_EQ(ref.snap, c.snap) << utf8(c.typed);
  }
}

TEST_F(Snaps, RunWithClicksOnly) {
  TemporaryVariable modes(L"OSMODE", 1 | 32);
  OdGePoint3d point;
  document->input().click({1, 1, 0});
  kvedGetPoint(nullptr, L"", point);
  EXPECT_TRUE(point == OdGePoint3d(0, 0, 0));
  type(L"1,1\n");
  kvedGetPoint(nullptr, L"", point);
  EXPECT_TRUE(point == OdGePoint3d(1, 1, 0)) << "typed points are exact";
  document->input().click({1, 1, 0});
  kvedInitGet(kNoObjectSnap);
  kvedGetPoint(nullptr, L"", point);
  EXPECT_TRUE(point == OdGePoint3d(1, 1, 0));
  document->input().click({29, 1, 0});
  kvedGetPoint(nullptr, L"", point);
  EXPECT_TRUE(point == OdGePoint3d(30, 0, 0));
  OsnapPointRef ref;
  ASSERT_TRUE(kvedOsnapPointRef(ref));
  EXPECT_EQ(ref.paths.length(), 2) << "both lines";
  EXPECT_EQ(kvedOsnap({1, 1, 0}, L"CEN", point), RTERROR);
  {
    TemporaryVariable more(L"OSMODE", 1024), division(L"OSMODE2", 2), parts(L"OSDIVIDE", 4);
    document->input().click({76, 1, 0});
    kvedGetPoint(nullptr, L"", point);
    EXPECT_TRUE(point == OdGePoint3d(75, 0, 0));
    TemporaryVariable fromEnd(L"OSMODE2", 1), distance(L"OSDISTANCE", 5.0);
    document->input().click({93, 0, 0});
    kvedGetPoint(nullptr, L"", point);
    EXPECT_TRUE(point == OdGePoint3d(95, 0, 0));
  }
}

TEST_F(Snaps, WaitForTheNextPoint) {
  OdGePoint3d point;
  DeferredSnap snap;
  type(L"tan 68,46 5,5\n");
  EXPECT_EQ(kvedGetPointEx(Deferred::kBoth, nullptr, L"", point, snap), RTNORM);
  EXPECT_EQ(snap.snap, Snap::kTangent);
  EXPECT_EQ(snap.id, circle);
  EXPECT_TRUE(snap.entity);
  EXPECT_TRUE(point == OdGePoint3d(68, 46, 0));
  EXPECT_EQ(kvedGetPointEx(Deferred::kBoth, nullptr, L"", point, snap), RTNORM);
  EXPECT_EQ(snap.snap, Snap::kNone);
}

// Thousands of lines under the cursor, which all cross each other: nobody waits for all crossings.
TEST_F(Snaps, LookNearTheCursorInAThicket) {
  for (double shift : {0.0, 1e-4}) {
    auto thicket = std::make_unique<OdDbPolyline>();
    for (int i = 0; i < 20000; ++i) {
      const double angle = i * 1e-4;
      thicket->addVertexAt(
          i, OdGePoint2d(300 + shift, 0) + OdGeVector2d(std::cos(angle), std::sin(angle)) * (i % 2 ? 3 : -3));
    }
    lmutads::postToDb(std::move(thicket));
  }
  OdGePoint3d point;
  for (const wchar_t* snap : {L"int 300,0.01\n", L"app 300,0.01\n", L"end 302.9,0\n"}) {
    type(snap);
    ASSERT_EQ(kvedGetPoint(nullptr, L"", point), RTNORM);
    EXPECT_LT(std::abs(point.distanceTo({300, 0, 0}) - (*snap == L'e' ? 3 : 0)), 0.1) << utf8(snap);
  }
}

// Zoomed out, thousands of solids lie under the cursor.
TEST_F(Snaps, LookNearTheCursorInRowsOfSolids) {
  auto pallet = std::make_unique<OdDb3dSolid>();
  pallet->createBox(1, 1, 1);
  std::unique_ptr<OdDbEntity> inner = std::move(pallet);
  for (const wchar_t* name : {L"PALLET", L"RACK", L"HALL"}) {
    auto block = std::make_unique<OdDbBlockTableRecord>();
    block->setName(name);
    const OdDbObjectId id = document->database()->getBlockTable(OdDb::kForWrite)->add(std::move(block))->objectId();
    open<OdDbBlockTableRecord>(id, OdDb::kForWrite)->appendOdDbEntity(std::move(inner));
    auto rows = std::make_unique<OdDbMInsertBlock>();
    rows->setBlockTableRecord(id);
    const double step = *name == L'P' ? 2 : 60;
    rows->setNumRows(30);
    rows->setRowSpacing(step);
    rows->setNumColumns(30);
    rows->setColumnSpacing(step);
    inner = std::move(rows);
  }
  lmutads::postToDb(std::move(inner));
  ViewState view;
  view.center = {900, 900};
  view.height = 1e5;
  setCurrentView(view);
  OdGePoint3d point;
  const auto start = std::clock();
  for (const wchar_t* snap : {L"end,mid,cen,int 900.4,900.4\n", L"per 900,900\n", L"nea 900,900\n"}) {
    type(snap);
    ASSERT_EQ(kvedGetPoint(nullptr, L"", point), RTNORM) << utf8(snap);
    EXPECT_LT(point.distanceTo({900, 900, 0}), 200) << utf8(snap) << "two pixels";
  }
  EXPECT_LT(std::clock() - start, 2 * CLOCKS_PER_SEC);
}

TEST_F(Snaps, FindTheMiddleOfAnArea) {
  auto halfDisc = std::make_unique<OdDbPolyline>();
  halfDisc->addVertexAt(0, {200, 0}, 0);
  halfDisc->addVertexAt(1, {210, 0}, 1);
  halfDisc->setClosed(true);
  lmutads::postToDb(std::move(halfDisc));
  OdGePoint3d point;
  type(L"gce 204,0\n");
  ASSERT_EQ(kvedGetPoint(nullptr, L"", point), RTNORM);
  EXPECT_TRUE(point.isEqualTo({205, 4 * 5 / (3 * OdaPI), 0}, OdGeTol(1e-9))) << point.x << "," << point.y;
}
