// What shows on the screen beside the drawing.
#include "blocks/minsert_block.h"
#include "command_line.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/input.h"
#include "editor/jig.h"
#include "editor/output.h"
#include "editor/screen_picture.h"
#include "editor/selection_set.h"
#include "entities/line.h"
#include "entities/picture.h"
#include "solids/solid3d.h"

namespace {

class Screen : public CommandLine {
 protected:
  static bool isLit(const OdGePoint3d& point) {
    const Pixels picture = renderScreen();
    const OdGePoint2d at = lmtfWorld2Screen(point);
    for (int y = -1; y <= 1; ++y) {
      if (picture.argb[size_t((int(at.y) + y) * picture.width + int(at.x))] != 0xFF000000) return true;
    }
    return false;
  }
};

class LineJig final : public KvEdJig {
 public:
  OdDbLine line{{0, 20, 0}, {0, 20, 0}};

 private:
  int sampler() override {
    OdGePoint3d end;
    const int status = acquirePoint(end);
    if (status == kNormal) line.setEndPoint(end);
    return status;
  }
  OdDbEntity* entity() const override { return const_cast<OdDbLine*>(&line); }
};

TEST_F(Screen, ShowsTemporaryVectorsUntilTheyAreDrawnAgain) {
  kvedGrDraw({0, 0, 0}, {50, 0, 0}, -1);
  EXPECT_TRUE(isLit({25, 0, 0}));
  EXPECT_FALSE(isLit({25, 10, 0}));
  kvedGrDraw({0, 0, 0}, {50, 0, 0}, -1);
  EXPECT_FALSE(isLit({25, 0, 0}));
}

TEST_F(Screen, ShowsWhatIsDraggedWhileItWaits) {
  bool lit = false;
  command(L"LOOK", kTransparentCommand, [&] { lit = isLit({25, 20, 0}); });
  document->input().move({50, 20, 0});
  type(L"'LOOK 50,20\n");
  LineJig jig;
  EXPECT_EQ(jig.drag(), KvEdJig::kNormal);
  EXPECT_TRUE(lit);
  EXPECT_FALSE(isLit({25, 20, 0})) << "it was not added to the drawing";
  const TemporaryVariable off(L"DRAGMODE", 0);
  document->input().move({50, 20, 0});
  type(L"'LOOK 50,20\n");
  EXPECT_EQ(LineJig().drag(), KvEdJig::kNormal);
  EXPECT_FALSE(lit);
}

TEST_F(Screen, ShowsTheWayFromTheBaseToTheCursor) {
  bool line = false, window = false;
  command(L"LOOK", kTransparentCommand, [&] {
    line = isLit({25, 20, 0});
    window = isLit({50, 10, 0});
  });
  const OdGePoint3d base(0, 20, 0);
  OdGePoint3d point;
  document->input().move({50, 20, 0});
  type(L"'LOOK 50,20\n");
  EXPECT_EQ(kvedGetPoint(&base, L"", point), RTNORM);
  EXPECT_TRUE(line && !window);
  document->input().move({50, 0, 0});
  type(L"'LOOK 50,0\n");
  EXPECT_EQ(kvedGetCorner(base, L"", point), RTNORM);
  EXPECT_TRUE(line && window);
  EXPECT_FALSE(isLit({25, 20, 0}));
}

TEST_F(Screen, AllHighlightedEdgesStandOut) {
  auto box = std::make_unique<OdDb3dSolid>();
  box->createBox(50, 50, 50);
  box->transformBy(OdGeMatrix3d::translation({100, 100, 0}));
  const OdDbObjectId id = lmutads::postToDb(std::move(box));
  for (int edge = 1; edge <= 12; ++edge)
    open<OdDb3dSolid>(id)->highlight(OdDbFullSubentPath(id, OdDb::kEdgeSubentType, edge));
  const Pixels picture = renderScreen();
  for (const OdGePoint3d& middle : {OdGePoint3d(75, 100, 0), {125, 100, 0}, {100, 75, 0}, {100, 125, 0}}) {
    const OdGePoint2d at = lmtfWorld2Screen(middle);
    EXPECT_NE(picture.at(int(at.x) + 2, int(at.y) + 2), 0xFF000000) << "beside " << middle.x << "," << middle.y;
  }
}

TEST_F(Screen, ManySelectedObjectsStandOut) {
  SelectionSet all;
  const double dot = 0.001;
  for (int i = 0; i < 1500; ++i)
    all.add(lmutads::postToDb(
        std::make_unique<OdDbLine>(OdGePoint3d(100, 100, 0), OdGePoint3d(100 + (i ? dot : 50), 100, 0))));
  const auto isMarked = [](const OdGePoint3d& point) {
    const OdGePoint2d at = lmtfWorld2Screen(point);
    return renderScreen().at(int(at.x), int(at.y) + 3) != 0xFF000000;
  };
  EXPECT_FALSE(isMarked({100, 100, 0}) || isMarked({125, 100, 0}));
  kvedRedraw(all, kHighlightEntity);
  EXPECT_TRUE(isMarked({100, 100, 0}) && isMarked({125, 100, 0}));
  kvedRedraw(all, kUnhighlightEntity);
  EXPECT_FALSE(isMarked({100, 100, 0}) || isMarked({125, 100, 0}));
}

// A block with a whole plan in it keeps nobody waiting, and none of it is drawn twice or left out.
TEST_F(Screen, LargeBlocksAreDrawnBitByBit) {
  OdDbDatabase& drawing = *workingDatabase();
  const auto addBlock = [&](const wchar_t* name) {
    auto block = std::make_unique<OdDbBlockTableRecord>();
    block->setName(name);
    return drawing.getBlockTable(OdDb::kForWrite)->add(std::move(block))->objectId();
  };
  const auto fill = [](OdDbObjectId block, int count, const std::function<std::unique_ptr<OdDbEntity>(int)>& make) {
    const auto record = open<OdDbBlockTableRecord>(block, OdDb::kForWrite);
    for (int i = 0; i < count; ++i) record->appendOdDbEntity(make(i));
  };
  const OdDbObjectId room = addBlock(L"Room"), house = addBlock(L"House"), space = drawing.getModelSpaceId();
  fill(room, 70, [](int i) { return std::make_unique<OdDbLine>(OdGePoint3d(i, 0, 0), OdGePoint3d(i + 3, 9, 0)); });
  fill(house, 10, [&](int i) { return std::make_unique<OdDbBlockReference>(OdGePoint3d(0, 10 * i, 0), room); });
  fill(space, 1, [&](int) {
    auto street = std::make_unique<OdDbMInsertBlock>();
    street->setBlockTableRecord(house);
    street->setNumColumns(3);
    street->setColumnSpacing(80);
    return street;
  });
  const OdGsView view = viewOfAll(space, 300, 200);
  ProgressivePicture bits(view, space, 300, 200);
  int steps = 1;
  while (bits.runSlice(0)) ++steps;
  EXPECT_GT(steps, 100);
  EXPECT_TRUE(bits.take().argb == drawPicture(view, space, 300, 200).argb);
}

}  // namespace
