#include "../editor/command_line.h"
#include "core/path.h"
#include "database/layout.h"
#include "database/styles/layer_record.h"
#include "editor/current_space.h"
#include "entities/line.h"
#include "services/page_output.h"
#include "services/printable_area.h"

using Pages = CommandLine;

// Where a line of ten units from the origin lies on the page: in points, from its lower left corner.
TEST_F(Pages, SheetsLieOnTheirPaperAsTheyAreSetUp) {
  OdDbDatabase& drawing = *document->database();
  drawing.setTilemode(false);
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(10, 10, 0)));
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(L"Frames");
  layer->setIsPlottable(false);
  drawing.getLayerTable(OdDb::kForWrite)->add(std::move(layer));
  auto unseen = std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(100, 100, 0));
  unseen->setLayer(L"Frames");
  lmutads::postToDb(std::move(unseen));
  const auto boxWith = [&](auto change) {
    OdDbPlotSettings::Settings settings;
    settings.paperWidth = 420, settings.paperHeight = 297;
    settings.marginLeft = 10, settings.marginBottom = 20, settings.marginRight = 30, settings.marginTop = 40;
    change(settings);
    open<OdDbLayout>(drawing.currentLayoutId(), OdDb::kForWrite)->setSettings(settings);
    const OdString path = joinPath(temporaryFolder(), L"page.eps");
    std::string page;
    EXPECT_TRUE(writePage(path) && readFile(path, page));
    const size_t at = page.find("%%BoundingBox:");
    std::array<int, 4> box{};
    EXPECT_EQ(std::sscanf(page.c_str() + at, "%%%%BoundingBox: %d %d %d %d", &box[0], &box[1], &box[2], &box[3]), 4);
    for (int& side : box) side = int(std::round(side * 25.4 / 72));
    return box;
  };
  using Settings = OdDbPlotSettings::Settings;
  using Box = std::array<int, 4>;
  EXPECT_EQ(boxWith([](Settings&) {}), (Box{10, 20, 20, 30}));
  EXPECT_EQ(boxWith([](Settings& s) { s.paperUnits = 0; }), (Box{10, 20, 264, 274}));
  EXPECT_EQ(boxWith([](Settings& s) { s.scaleNumerator = 2; }), (Box{10, 20, 30, 40}));
  EXPECT_EQ(boxWith([](Settings& s) { s.origin = {5, 7}; }), (Box{15, 27, 25, 37}));
  EXPECT_EQ(boxWith([](Settings& s) {
              s.plotType = 4, s.windowMin = {-5, -5}, s.windowMax = {20, 20};
            }),
            (Box{15, 25, 25, 35}));
  EXPECT_EQ(boxWith([](Settings& s) {
              s.plotType = 4, s.windowMax = {20, 10}, s.standardScale = 0;
            }),
            (Box{10, 20, 200, 210}));
  EXPECT_EQ(boxWith([](Settings& s) { s.rotation = 1; }), (Box{20, 30, 30, 40}));
  EXPECT_EQ(boxWith([](Settings& s) { s.rotation = 2; }), (Box{30, 40, 40, 50}));
}
