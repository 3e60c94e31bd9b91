#include "hatch/hatch_preview.h"

#include "annotation/hatch.h"
#include "core/variables.h"
#include "editor/input_queue.h"
#include "entities/text.h"
#include "tests/boundary/picking.h"

namespace {

struct HatchPreview : Picking {
  OdDbHatch hatch;
  double areaAt(double x, double y) {
    double area = 0;
    if (finder.previewLoopsAt(hatch, {x, y, 0})) hatch.getArea(area);
    return area;
  }
  CHpRepviewLoops finder{builder};
};

}  // namespace

TEST_F(HatchPreview, ShowsWhatAPickWouldHatch) {
  rectangle(10, 10, 40, 30);
  rectangle(12, 12, 5, 4);
  rectangle(13, 13, 1, 1);
  draw<OdDbText>(OdGePoint3d(30, 30, 0), L"room", OdDbObjectId(), 2);
  EXPECT_EQ(areaAt(100, 100), 0);
  EXPECT_GT(areaAt(20, 20), 1200 - 20 - 100);
  EXPECT_EQ(hatch.numLoops(), 3);  // without what lies within islands
  EXPECT_DOUBLE_EQ(areaAt(12.5, 15), 19);
  EXPECT_EQ(areaAt(100, 100), 0);
  EXPECT_EQ(hatch.numLoops(), 0);

  const int before = objectCount();
  pick(20, 20);  // its outlines don't count
  EXPECT_GT(objectCount(), before);
  look({50, 50}, 121);
  EXPECT_DOUBLE_EQ(areaAt(12.5, 15), 19);
  look({12, 12}, 2);  // the walls lie beyond it
  EXPECT_GT(areaAt(11.5, 11.5), 1200 - 20 - 100);
  look({200, 200}, 1);  // nothing on the screen
  EXPECT_EQ(areaAt(20, 20), 0);
}

TEST_F(HatchPreview, AsksForAPoint) {
  rectangle(10, 10, 40, 30);
  int drawn = 0;
  builder.hatchFn = [&](OdDbHatch& hatch) {
    ++drawn;
    return hatch.setHatchStyle(OdDbHatch::kIgnore) == eOk;
  };
  for (int preview : {1, 0}) {
    lmutads::setVar(L"COMMANDPREVIEW", preview);
    const struct {
      const wchar_t* typed;
      HostStatus status;
      int keyword;
    } cases[] = {{L"20,20\n", RTNORM, 0}, {L"\n", RTNONE, 0}, {L"S\n", RTKWORD, 2}};
    for (const auto& c : cases) {
      kvDocManagerPtr()->curDocument()->input().type(c.typed);
      OdGePoint3d point;
      int keyword = -1;
      const HostStatus status =
          acquirePointWithHatchPreview(builder, nullptr, L"\nPoint: ", L"Undo Select _Undo Select", point, &keyword);
      EXPECT_EQ(status, c.status) << utf8(c.typed);
      EXPECT_EQ(keyword, c.keyword);
      EXPECT_TRUE(point == (status == RTNORM ? OdGePoint3d(20, 20, 0) : OdGePoint3d()));
    }
    kvDocManagerPtr()->curDocument()->input().escape();
    OdGePoint3d point;
    EXPECT_EQ(acquirePointWithHatchPreview(builder, nullptr, L"", L"", point), RTCAN);
  }
  EXPECT_EQ(drawn, 4);  // once for each prompt with a preview
}
