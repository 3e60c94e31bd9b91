#include "hatch/create_hatch.h"

#include "annotation/annotative.h"
#include "annotation/hatch.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/picking.h"
#include "entities/text.h"
#include "tests/boundary/picking.h"

namespace {

struct MakingHatches : Picking {
  HatchSettings settings;
  OdDbObjectIdArray made;

  MakingHatches() {
    builder.hatchFn = [](OdDbHatch& hatch) { return hatch.setPattern(OdDbHatch::kPreDefined, L"SOLID") == eOk; };
  }
  // "area:type,type" of each hatch.
  std::string make(OdDbObjectId edited = {}) {
    std::string text;
    made = builder.createHatch(settings, edited);
    for (OdDbObjectId id : made) {
      auto hatch = open<OdDbHatch>(id);
      if (!hatch) return text + "no hatch";
      double area = 0;
      hatch->getArea(area);
      char start[30];
      std::snprintf(start, sizeof start, "%s%.4g:", text.empty() ? "" : " ", area);
      text += start;
      for (int i = 0; i < hatch->numLoops(); ++i) text += (i ? "," : "") + std::to_string(hatch->loopTypeAt(i));
    }
    return text;
  }
};

}  // namespace

TEST_F(MakingHatches, OneOrOneForEachArea) {
  rectangle(10, 10, 30, 30);
  rectangle(15, 15, 10, 10);
  rectangle(60, 10, 20, 20);
  pick(12, 12);
  pick(70, 20);
  EXPECT_EQ(make(), "1200:7,7,22");  // 900 - 100 + 400
  builder.clear();
  pick(12, 12);
  pick(70, 20);
  settings.separate = true;
  EXPECT_EQ(make(), "800:7,22 400:7");
  EXPECT_EQ(objectCount(), 3 + 12 + 3);  // with the outlines of the loops
}

TEST_F(MakingHatches, AnIslandBelongsToTheAreaAroundIt) {
  // Two angles that reach around each other: their boxes overlap, an island in one is none of the other's.
  auto angle = [&](OdGePoint2d corner, double size) {
    auto made = std::make_unique<OdDbPolyline>();
    for (OdGeVector2d v : {OdGeVector2d(0, 0), {1, 0}, {1, 0.2}, {0.2, 0.2}, {0.2, 1}, {0, 1}}) {
      made->addVertexAt(made->numVerts(), corner + v * size);
    }
    made->setClosed(true);
    return appendEntityToCurrentSpace(std::move(made));
  };
  builder.addSelectedObjects({angle({10, 10}, 50), angle({55, 55}, -30), circle(50, 52, 1)});
  settings.separate = true;
  EXPECT_EQ(make(), "900:1 320.9:1,16");
}

TEST_F(MakingHatches, OfSelectedObjectsAndTheirTexts) {
  const OdDbObjectId wall = rectangle(10, 10, 40, 30);
  const OdDbObjectId text = draw<OdDbText>(OdGePoint3d(20, 20, 0), L"room", OdDbObjectId(), 2);
  builder.addSelectedObjects({wall, text});
  settings.associative = true;
  make();
  ASSERT_EQ(made.length(), 1);
  auto hatch = open<OdDbHatch>(made[0]);
  ASSERT_EQ(hatch->numLoops(), 2);
  EXPECT_EQ(hatch->loopTypeAt(1), OdDbHatch::kTextbox | OdDbHatch::kOutermost);
  EXPECT_TRUE(hatch->associative());
  EXPECT_TRUE(open<OdDbPolyline>(wall)->hasPersistentReactor(made[0]));

  builder.clear();
  builder.addSelectedObjects({text});
  EXPECT_EQ(make(), "");  // a text alone encloses nothing
}

TEST_F(MakingHatches, FollowsOnlyWhatStays) {
  builder.addDrawnBoundaries({rectangle(10, 10, 10, 10)}, false);
  settings.associative = true;
  make();
  EXPECT_FALSE(open<OdDbHatch>(made[0])->associative());
}

TEST_F(MakingHatches, PutsTheOriginIntoTheBox) {
  builder.addSelectedObjects({rectangle(0, 0, 10, 4)});
  settings.origin = HatchOrigin::kCenter;
  make();
  EXPECT_TRUE(open<OdDbHatch>(made[0])->originPoint() == OdGePoint2d(5, 2));
  settings.origin = HatchOrigin::kLowerRight;
  make();
  EXPECT_TRUE(settings.originPoint == OdGePoint2d(10, 0));
  // Lower right as the user sees it, in the plane of the hatch.
  kvedSetCurrentUCS(OdGeMatrix3d::translation({100, 0, 0}) * OdGeMatrix3d::rotation(OdaPI / 2, up));
  make();
  EXPECT_TRUE(open<OdDbHatch>(made[0])->originPoint().isEqualTo(OdGePoint2d(10, 4)));
  kvedSetCurrentUCS({});
}

TEST_F(MakingHatches, TakesItsPlaceInTheDrawOrder) {
  const OdDbObjectId wall = rectangle(10, 10, 10, 10), above = circle(15, 15, 40);
  builder.addSelectedObjects({wall});
  const struct {
    DrawOrder order;
    int place;
  } cases[] = {{kBehindAll, 0}, {kBelowReference, 0}, {kAboveReference, 1}, {kInFrontOfAll, 2}};
  for (const auto& c : cases) {
    settings.drawOrder = c.order;
    make();
    OdDbObjectIdArray all{made[0], wall, above};
    lmutads::sortAarryByDrawOrder(all);
    EXPECT_EQ(all.find(made[0]), c.place) << c.order;
    const OdDbObjectId picked = objectsAt({10, 15, 0}, 0)[0].id;  // at the edge of both
    EXPECT_EQ(picked, c.place == 0 ? wall : made[0]) << c.order;
    open<OdDbHatch>(made[0], OdDb::kForWrite)->erase();
  }
}

TEST_F(MakingHatches, LeavesNothingWhenItFails) {
  rectangle(10, 10, 10, 10);
  pick(15, 15);
  const int before = objectCount();
  builder.hatchFn = [](OdDbHatch&) { return false; };
  EXPECT_EQ(make(), "");
  EXPECT_EQ(objectCount(), before);
}

TEST_F(MakingHatches, ExplodesIntoItsLines) {
  builder.addSelectedObjects({rectangle(10, 10, 10, 10)});
  builder.hatchFn = [](OdDbHatch& hatch) {
    hatch.setPatternSpace(4);
    return hatch.setPattern(OdDbHatch::kUserDefined, L"_U") == eOk;
  };
  settings.explode = true;
  settings.originPoint = {10, 11};
  make();
  EXPECT_EQ(made.length(), 3);  // at 11, 15 and 19
  for (OdDbObjectId id : made) EXPECT_TRUE(open<OdDbLine>(id));
}

TEST_F(MakingHatches, EditsAHatch) {
  const OdDbObjectId wall = rectangle(10, 10, 10, 10), island = rectangle(14, 14, 2, 2);
  builder.addSelectedObjects({wall});
  settings.associative = true;
  EXPECT_EQ(make(), "100:1");
  const OdDbObjectId hatch = made[0];
  builder.clear();

  settings.layer = L"0";
  settings.annotative = true;  // only its properties
  EXPECT_EQ(make(hatch), "100:1");
  EXPECT_EQ(made[0], hatch);
  EXPECT_TRUE(getObjectIdAnnotative(hatch));
  settings.annotative = false;
  EXPECT_TRUE(open<OdDbHatch>(hatch)->associative());
  settings.associative = false;
  make(hatch);
  EXPECT_FALSE(open<OdDbHatch>(hatch)->associative());

  builder.loadHatchLoops(*open<OdDbHatch>(hatch), 0, outlines);  // a loop more
  pick(15, 15);
  EXPECT_EQ(make(hatch), "96:1,22");
  builder.clear();

  builder.addSelectedObjects({wall, island, rectangle(30, 10, 5, 5)});  // other boundaries
  settings.separate = true;
  EXPECT_EQ(make(hatch), "96:1,22 25:1");
  EXPECT_EQ(made[0], hatch);
}
