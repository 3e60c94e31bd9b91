// What hatches do when their boundaries change. association.txt tells the common cases.
#include "annotation/hatch.h"
#include "app/module_part.h"
#include "blocks/block_reference.h"
#include "editor/command_stack.h"
#include "entities/ellipse.h"
#include "entities/text.h"
#include "hatch/create_hatch.h"
#include "tests/boundary/picking.h"

namespace {

struct Association : Picking {
  std::unique_ptr<ModulePart> watcher = findRegistered<Maker<ModulePart>>("HatchAssociation")();
  HatchSettings settings;

  OdDbObjectId hatch() {
    settings.associative = true;
    const OdDbObjectIdArray made = builder.createHatch(settings);
    builder.clear();
    return made.isEmpty() ? OdDbObjectId() : made[0];
  }
  OdDbObjectId hatchOf(const OdDbObjectIdArray& objects) {
    builder.addSelectedObjects(objects);
    return hatch();
  }
  template <class Change>
  void change(Change change) {
    const ModelessOperation step(L"Test");
    change();
  }
  void move(OdDbObjectId id, double x, double y) {
    change([&] { open<OdDbEntity>(id, OdDb::kForWrite)->transformBy(OdGeMatrix3d::translation({x, y, 0})); });
  }
  // "area at (x,y) of its lower left corner", "free" when it follows nothing.
  static std::string told(OdDbObjectId id) {
    auto hatch = open<OdDbHatch>(id);
    double area = 0;
    OdGeExtents3d box;
    hatch->getArea(area);
    hatch->getGeomExtents(box);
    char text[80];
    std::snprintf(text, sizeof text, "%.4g at (%.4g,%.4g)%s", area, box.minPoint.x, box.minPoint.y,
                  hatch->associative() ? "" : " free");
    return text;
  }
};

}  // namespace

TEST_F(Association, FollowsAllKindsOfBoundaries) {
  auto block = std::make_unique<OdDbBlockTableRecord>();
  block->setName(L"Box");
  const OdDbObjectId box = curDatabase()->getBlockTable(OdDb::kForWrite)->add(std::move(block))->objectId();
  for (int i = 0; i < 4; ++i) {
    const OdGePoint3d corners[] = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
    open<OdDbBlockTableRecord>(box, OdDb::kForWrite)
        ->appendOdDbEntity(std::make_unique<OdDbLine>(corners[i], corners[(i + 1) % 4]));
  }
  const OdDbObjectId disc = hatchOf({circle(2, 2, 2)});
  OdDbObjectIdArray made;
  ASSERT_TRUE(builder.recreateBoundaryAsRegion(disc, true));
  open<OdDbHatch>(disc)->getAssocObjIds(made);
  const struct {
    OdDbObjectId boundary, hatch;
    const char* moved;
  } cases[] = {
      {made[0], disc, "12.57 at (5,7)"},
      {draw<OdDbBlockReference>(OdGePoint3d(20, 0, 0), box), {}, "100 at (25,7)"},
      {draw<OdDbEllipse>(OdGePoint3d(44, 2, 0), up, OdGeVector3d(4, 0, 0), 0.5), {}, "25.13 at (45,7)"},
  };
  for (const auto& c : cases) {
    const OdDbObjectId hatch = c.hatch ? c.hatch : hatchOf({c.boundary});
    move(c.boundary, 5, 7);
    EXPECT_EQ(told(hatch), c.moved);
    move(c.boundary, -5, -7);
    move(c.boundary, 5, 7);
    EXPECT_EQ(told(hatch), c.moved);
  }
}

TEST_F(Association, OutlivesCommandsWithinOthers) {
  const OdDbObjectId boundary = circle(20, 20, 5), disc = hatchOf({boundary});
  change([&] {
    open<OdDbCircle>(boundary, OdDb::kForWrite)->setCenter({30, 20, 0});
    change([] {});
  });
  EXPECT_EQ(told(disc), "78.54 at (25,15)");
  change([&] {
    change([] {});
    open<OdDbCircle>(boundary, OdDb::kForWrite)->setCenter({40, 20, 0});
  });
  EXPECT_EQ(told(disc), "78.54 at (35,15)");
}

TEST_F(Association, FollowsUpToAThousandBoundaries) {
  for (int count : {1000, 1001}) {
    OdDbObjectIdArray sides;
    auto corner = [&](int i) {
      return OdGePoint3d(50, 50, 0) + OdGeVector3d(std::cos(i * Oda2PI / count), std::sin(i * Oda2PI / count), 0) * 40;
    };
    for (int i = 0; i < count; ++i) sides.append(draw<OdDbLine>(corner(i), i + 1 < count ? corner(i + 1) : corner(0)));
    const OdDbObjectId ring = hatchOf(sides);
    change([&] { open<OdDbLine>(sides[7], OdDb::kForWrite)->setThickness(1); });
    EXPECT_EQ(open<OdDbHatch>(ring)->associative(), count == 1000);
    for (OdDbObjectId id : sides) open<OdDbLine>(id, OdDb::kForWrite)->erase();
  }
}

TEST_F(Association, LosesIslandsWithTheirObjects) {
  rectangle(10, 10, 40, 40);
  const OdDbObjectId sides[] = {line(20, 20, 30, 20), line(30, 20, 30, 30), line(30, 30, 20, 20)};
  pick(15, 15);
  const OdDbObjectId room = hatch();
  EXPECT_EQ(told(room), "1550 at (10,10)");
  change([&] {  // two lines still cut nothing out
    open<OdDbLine>(sides[0], OdDb::kForWrite)->erase();
  });
  EXPECT_EQ(told(room), "1600 at (10,10)");
  change([&] { open<OdDbLine>(sides[0], OdDb::kForWrite, kOpenErased)->erase(false); });
  EXPECT_EQ(open<OdDbHatch>(room)->numLoops(), 1);  // it has forgotten the island
}

TEST_F(Association, WorksInEveryPlane) {
  const OdGeVector3d side(1, 0, 0);
  const OdDbObjectId boundary = draw<OdDbCircle>(OdGePoint3d(7, 10, 10), side, 5);
  auto made = std::make_unique<OdDbHatch>();
  made->setNormal(side);
  made->setElevation(7);
  made->setAssociative(true);
  made->appendLoop(OdDbHatch::kExternal, {{5, 10}, {15, 10}}, {1, 1});
  const OdDbObjectId disc = appendEntityToCurrentSpace(std::move(made));
  open<OdDbHatch>(disc, OdDb::kForWrite)->setAssocObjIdsAt(0, {boundary});
  change([&] { open<OdDbCircle>(boundary, OdDb::kForWrite)->setCenter({9, 20, 40}); });
  OdGeExtents3d box;
  open<OdDbHatch>(disc)->getGeomExtents(box);
  EXPECT_TRUE(box.minPoint.isEqualTo({9, 15, 35}, OdGeTol(1e-2)) && box.maxPoint.isEqualTo({9, 25, 45}, OdGeTol(1e-2)));
}

TEST_F(Association, HoldsUntilTheBoundaryIsOpen) {
  line(10, 5, 10, 35);
  line(5, 10, 35, 10);
  line(30, 5, 30, 35);
  const OdDbObjectId top = line(5, 30, 35, 30);  // they all overshoot
  pick(20, 20);
  const OdDbObjectId room = hatch();
  const struct {
    double end;
    const char* told;
  } cases[] = {
      {30, "400 at (10,10)"}, {35, "400 at (10,10)"}, {25, "400 at (10,10) free"}, {30, "400 at (10,10) free"}};
  for (const auto& c : cases) {
    change([&] { open<OdDbLine>(top, OdDb::kForWrite)->setEndPoint({c.end, 30, 0}); });
    EXPECT_EQ(told(room), c.told) << c.end;
  }
}
