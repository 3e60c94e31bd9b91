/*
 * Checks what writePage puts into EPS and PDF files: place, scale, visibility, colours, line
 * widths and the messages that go with them. The tests change the fixture's open drawing, write a
 * page into the temporary folder and read it back. EPS pages are read as text, for their bounding
 * box or their drawing operators, and PDF pages are mostly drawn into pixels. The state lies in
 * the drawing and its current layout, so entities and settings from earlier steps still count in
 * later ones unless a helper sets them anew. With tile mode off, new entities go onto the sheet
 * instead of into the model.
 */
#include "../editor/command_line.h"
#include "blocks/block_reference.h"
#include "core/path.h"
#include "core/temporary_folder.h"
#include "core/user_break.h"
#include "core/write_file.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/followed_files.h"
#include "database/layout.h"
#include "database/styles/annotation_scale.h"
#include "database/styles/layer_record.h"
#include "database/styles/view_records.h"
#include "editor/active_viewport.h"
#include "editor/current_space.h"
#include "editor/views.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/solid.h"
#include "entities/viewport.h"
#include "graphics/page_file.h"
#include "graphics/pixels.h"
#include "graphics/view.h"
#include "images/underlay_definition.h"
#include "images/underlay_reference.h"
#include "plot/layout_manager.h"
#include "plot/page_output.h"
#include "plot/plot_settings.h"
#include "services/folders.h"
#include "services/printable_area.h"
#include "solids/solid3d.h"

using Pages = CommandLine;
using Box = std::array<int, 4>;

// Where the drawing lies on its page, in millimetres.
static Box boxOnPage() {
  const OdString path = joinPath(temporaryFolder(), L"page.eps");
  std::string page;
  EXPECT_TRUE(writePage(path) && readFile(path, page));
  const size_t at = page.find("%%BoundingBox:");
  Box box{};
  // In a format string four percent signs stand for two, so this matches the literal
  // %%BoundingBox. A result of 4 means that all sides were read; the box starts as zeros, so a
  // failed scan leaves no random numbers.
  EXPECT_EQ(std::sscanf(page.c_str() + at, "%%%%BoundingBox: %d %d %d %d", &box[0], &box[1], &box[2], &box[3]), 4);
  // A point is 1/72 inch: 28 points are 28 * 25.4 / 72 = 9.88, which rounds to 10 millimetres.
  for (int& side : box) side = int(std::round(side * 25.4 / 72));
  return box;
}

// Where a line of ten units from the origin lies on the page: in points, from its lower left corner.
TEST_F(Pages, SheetsLieOnTheirPaperAsTheyAreSetUp) {
  OdDbDatabase& drawing = *document->database();
  drawing.setTilemode(false);
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(10, 10, 0)));
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(L"Frames");
  layer->setIsPlottable(false);
  drawing.getLayerTable(OdDb::kForWrite)->add(std::move(layer));
  // If this line were plotted, the first box below would end at 110 and 120 instead of 20 and 30.
  auto unseen = std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(100, 100, 0));
  unseen->setLayer(L"Frames");
  lmutads::postToDb(std::move(unseen));
  // Each call starts from fresh settings, so a change does not carry over to the next one. The
  // four margins all differ, so that a mix-up of sides shows in the numbers.
  const auto boxWith = [&](auto change) {
    OdDbPlotSettings::Settings settings;
    settings.paperWidth = 420;
    settings.paperHeight = 297;
    settings.marginLeft = 10;
    settings.marginBottom = 20;
    settings.marginRight = 30;
    settings.marginTop = 40;
    change(settings);
    // The opened layout is a temporary that ends with this statement, before the page is written.
    open<OdDbLayout>(drawing.currentLayoutId(), OdDb::kForWrite)->setSettings(settings);
    return boxOnPage();
  };
  using Settings = OdDbPlotSettings::Settings;
  // The origin lies where the left and bottom margins meet: at one to one, 10 units run from 10 to
  // 20 and from 20 to 30.
  EXPECT_EQ(boxWith([](Settings&) {}), (Box{10, 20, 20, 30}));
  // With paper units 0 a unit is an inch: 10 * 25.4 = 254, so the line ends at 10 + 254 = 264 and
  // 20 + 254 = 274.
  EXPECT_EQ(boxWith([](Settings& s) { s.paperUnits = 0; }), (Box{10, 20, 264, 274}));
  EXPECT_EQ(boxWith([](Settings& s) { s.scaleNumerator = 2; }), (Box{10, 20, 30, 40}));
  EXPECT_EQ(boxWith([](Settings& s) { s.origin = {5, 7}; }), (Box{15, 27, 25, 37}));
  // The lower left corner of the window goes to the margins, so the origin lies 5 units further
  // in: at 10 + 5 = 15 and 20 + 5 = 25.
  EXPECT_EQ(boxWith([](Settings& s) {
              s.plotType = 4;
              s.windowMin = {-5, -5};
              s.windowMax = {20, 20};
            }),
            (Box{15, 25, 25, 35}));
  // This reads the settings that the call just above has left on the layout, so it has to stay
  // directly behind it. The result is in drawing units and equals the window.
  const OdGeExtents2d printed = printablePaperOf(*open<OdDbLayout>(drawing.currentLayoutId()));
  EXPECT_EQ(printed.minPoint, OdGePoint2d(-5, -5));
  EXPECT_EQ(printed.maxPoint, OdGePoint2d(20, 20));
  // Standard scale 0 fits the window into the paper within its margins, 420 - 10 - 30 = 380 by 297
  // - 20 - 40 = 237. The smaller of 380 / 20 = 19 and 237 / 10 = 23.7 wins, so 10 units become
  // 190: 10 + 190 = 200 and 20 + 190 = 210.
  EXPECT_EQ(boxWith([](Settings& s) {
              s.plotType = 4;
              s.windowMax = {20, 10};
              s.standardScale = 0;
            }),
            (Box{10, 20, 200, 210}));
  // Turning the sheet brings other margins to the left and lower edge of the page: after one
  // quarter turn those of the bottom (20) and the right (30), after two those of the right (30)
  // and the top (40).
  EXPECT_EQ(boxWith([](Settings& s) { s.rotation = 1; }), (Box{20, 30, 30, 40}));
  EXPECT_EQ(boxWith([](Settings& s) { s.rotation = 2; }), (Box{30, 40, 40, 50}));
  // A saved view. What somebody looked at when he saved is no part of a sheet.
  const OdGePoint2d corner(5, 0), other(15, 10);
  auto view = std::make_unique<OdDbViewTableRecord>();
  view->setName(L"Half");
  view->setIsPaperspaceView(true);
  // The center is (10, 5), so the view covers x from 5 to 15 and y from 0 to 10. Of the line only
  // the part from (5, 5) to (10, 10) is inside; its end lies at 10 + 5 = 15 and 20 + 10 = 30.
  view->setCenterPoint(lerp(corner, other, 0.5));
  view->setWidth(10);
  view->setHeight(10);
  open<OdDbSymbolTable>(drawing.getViewTableId(), OdDb::kForWrite)->add(std::move(view));
  // The view is stored as "Half" and asked for as "half": case must not matter when it is looked
  // up.
  EXPECT_EQ(boxWith([](Settings& s) {
              s.plotType = 3;
              s.plotViewName = L"half";
            }),
            (Box{10, 24, 15, 30}));
  // A view that does not exist is no failure; the page comes out as with the unchanged settings.
  EXPECT_EQ(boxWith([](Settings& s) {
              s.plotType = 3;
              s.plotViewName = L"Gone";
            }),
            (Box{10, 20, 20, 30}));
  ViewState shown = currentView();
  shown.center = {10, 10};
  shown.height = 20;
  setCurrentView(shown);
  // The view on the screen was just moved, yet the box has to be that of the unchanged settings.
  EXPECT_EQ(boxWith([](Settings& s) { s.plotType = 0; }), (Box{10, 20, 20, 30}));
}

TEST_F(Pages, LeaveOutWhatIsFrozenOnTheirSheet) {
  OdDbDatabase& drawing = *document->database();
  drawing.setTilemode(false);
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(L"Internal");
  const OdDbObjectId internal = drawing.getLayerTable(OdDb::kForWrite)->add(std::move(layer))->objectId();
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(10, 10, 0)));
  auto unseen = std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(100, 100, 0));
  unseen->setLayer(internal);
  lmutads::postToDb(std::move(unseen));
  // This has to be measured before the layer is frozen. It proves that the long line is plotted at
  // all, without which the second width would mean nothing.
  const Box all = boxOnPage();
  addPaperSpaceViewport(drawing.getPaperSpaceId());
  // The first viewport in the array stands for the sheet itself; freezing the layer there hides
  // what lies directly on the sheet.
  const OdDbObjectId sheet = open<OdDbLayout>(drawing.currentLayoutId())->getViewportArray().first();
  open<OdDbViewport>(sheet, OdDb::kForWrite)->freezeLayersInViewport({internal});
  const Box seen = boxOnPage();
  // Only widths are compared, so the test does not depend on where the page setup places the
  // lines.
  EXPECT_EQ(seen[2] - seen[0], 10);
  EXPECT_EQ(all[2] - all[0], 100);
}

// On the screen the sheet covers what its viewports show, whatever a partner's page setup says.
TEST_F(Pages, HideWhatTheSheetCovers) {
  OdDbDatabase& drawing = *document->database();
  // Posted before the layout is switched, the line belongs to the model, and the sheet can show it
  // only through a viewport.
  auto line = std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(100, 100, 0));
  line->setColorIndex(1);
  lmutads::postToDb(std::move(line));
  ASSERT_EQ(layoutManager()->setCurrentLayout(L"Layout1"), eOk);
  const auto sheet = open<OdDbLayout>(drawing.currentLayoutId(), OdDb::kForWrite);
  auto settings = sheet->settings();
  // With this flag cleared the settings ask for viewports to be drawn after the sheet, which would
  // leave the line on top of the solid. The test holds that the page does not follow it.
  settings.flags &= ~OdDbPlotSettings::kDrawViewportsFirst;
  sheet->setSettings(settings);
  const auto showsLine = [] {
    const OdString path = joinPath(temporaryFolder(), L"page.pdf");
    // The proportions are those of the paper, at 5 pixels per millimetre: 420 * 5 = 2100 and 297 *
    // 5 = 1485.
    Pixels page(2100, 1485);
    EXPECT_TRUE(writePage(path) && openPages(pdfReader, path)->draw(0, {}, page));
    // The shift is done before the mask, so this compares red with blue. White, gray and black
    // have equal parts and never pass; the margin of 50 still admits red that is blended with the
    // paper at the edge of a thin line.
    return std::ranges::any_of(page.argb, [](uint32_t argb) { return (argb >> 16 & 255) > (argb & 255) + 50; });
  };
  EXPECT_TRUE(showsLine());
  // The solid covers the whole sheet. A solid takes its corners in zigzag order, with the third
  // above the first; given in order around the edge they would make a bow tie with gaps.
  lmutads::postToDb(std::make_unique<OdDbSolid>(OdGePoint3d(), OdGePoint3d(420, 0, 0), OdGePoint3d(0, 297, 0),
                                                OdGePoint3d(420, 297, 0)));
  EXPECT_FALSE(showsLine());
}

TEST_F(Pages, HoldReferencesFromOtherFolders) {
  const TemporaryFolder folder(L"pages");
  const OdString other = joinPath(folder.path(), L"other\\far.dxf");
  createFolder(folderOf(other));
  {
    // The inner scope ends this database before the written file is attached below.
    OdDbDatabase far;
    open<OdDbBlockTableRecord>(far.getModelSpaceId(), OdDb::kForWrite)
        ->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(100, 100, 0)));
    ASSERT_EQ(far.dxfOut(other, 16, OdDb::k2018), eOk);
  }
  OdDbDatabase& drawing = *document->database();
  // The drawing gets its name before the reference is attached, so that the two lie in different
  // folders when the reference is resolved and the page is written.
  drawing.setFilename(joinPath(folder.path(), L"work\\plan.dxf"));
  drawing.setTilemode(false);
  OdDbPlotSettings::Settings settings;
  settings.paperWidth = 420;
  settings.paperHeight = 297;
  open<OdDbLayout>(drawing.currentLayoutId(), OdDb::kForWrite)->setSettings(settings);
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(10, 10, 0)));
  OdDbObjectId block;
  ASSERT_EQ(attachReference(drawing, other, L"far", false, block), eOk);
  lmutads::postToDb(std::make_unique<OdDbBlockReference>(OdGePoint3d(), block));
  // The drawing's own line reaches only to 10; a box up to 100 shows that the content of the
  // reference was drawn. The margins are left at zero, hence the start at 0.
  EXPECT_EQ(boxOnPage(), (Box{0, 0, 100, 100}));
}

TEST_F(Pages, ThatEscEndsAreNotWritten) {
  // No other test here uses this name, as a file left by one would make the last check fail.
  const OdString path = joinPath(temporaryFolder(), L"ended.pdf");
  // The break is set before writing starts and taken back right after, since it is global and
  // would also end whatever is written next.
  userBreak = 1;
  EXPECT_FALSE(writePage(path));
  userBreak = 0;
  EXPECT_FALSE(pathExists(path));
}

TEST_F(Pages, CirclesAreRound) {
  document->database()->setTilemode(false);
  lmutads::postToDb(std::make_unique<OdDbCircle>(OdGePoint3d(150, 100, 0), OdGeVector3d::kZAxis, 80));
  const OdString path = joinPath(temporaryFolder(), L"circle.eps");
  std::string page;
  ASSERT_TRUE(writePage(path) && readFile(path, page));
  std::istringstream words(page);
  std::vector<OdGePoint2d> corners;
  OdGeExtents2d box;
  std::string before, last;
  // In PostScript the operands stand before their operator, so at "m" or "l" the two words before
  // it are x and y. The step expression also runs after continue, which keeps both words up to
  // date.
  for (std::string word; words >> word; before = last, last = word) {
    if (word != "m" && word != "l") continue;
    corners.emplace_back(std::atof(before.c_str()), std::atof(last.c_str()));
    box.addPoint(corners.back());
  }
  // Without enough corners the loop below would check little or nothing and still pass.
  ASSERT_GT(corners.size(), 8u);
  const OdGePoint2d center = lerp(box.minPoint, box.maxPoint, 0.5);
  const double radius = (box.maxPoint.x - box.minPoint.x) / 2;
  // The middle of a chord is where a polygon is furthest from its circle, by r * (1 - cos(pi /
  // n)). The limit of 0.03 points is about 0.0106 millimetres; at a radius of 200 points it takes
  // some 182 corners.
  for (size_t i = 1; i < corners.size(); ++i)
    EXPECT_NEAR(lerp(corners[i - 1], corners[i], 0.5).distanceTo(center), radius, 0.03) << "hundredths of a millimeter";
}

// A table for colours: black and pale for red, one millimetre wide; everything else as it is.
TEST_F(Pages, PlotStyleTablesRuleColoursAndWidths) {
  OdDbDatabase& drawing = *document->database();
  OdString folder;
  kvedGetEnv(L"PrinterStyleSheetDir", folder);
  // The variable can hold several folders, separated by semicolons; the first one gets the tables.
  folder = SplitPahtUseSemicolon(folder).front();
  createFolder(folder);
  // Color_1 is printed at a screen of 60 percent, and its lineweight 2 picks the entry 2=1.00.
  // Color_2 keeps its own colour and width. Color_3 asks for a linetype, which is to be reported.
  writeFile(
      joinPath(folder, L"office.ctb"),
      "PIAFILEVERSION_2.0,CTBVER1\nplot_style{\n 0{\n  name=\"Color_1\n  color=-1040187392\n  mode_color=-1040187392\n"
      "  screen=60\n  lineweight=2\n }\n 1{\n  name=\"Color_2\n  color=-1\n  lineweight=0\n"
      "  linetype=31\n }\n 2{\n  name=\"Color_3\n  color=-1\n  linetype=4\n }\n}\n"
      "custom_lineweight_table{\n 0=0.00\n 1=0.05\n 2=1.00\n}\n");
  for (int color : {1, 2}) {
    auto line = std::make_unique<OdDbLine>(OdGePoint3d(0, color, 0), OdGePoint3d(10, color, 0));
    line->setColorIndex(color);
    lmutads::postToDb(std::move(line));
  }
  const auto pageWith = [&](const wchar_t* table) {
    const auto layout = open<OdDbLayout>(drawing.currentLayoutId(), OdDb::kForWrite);
    auto settings = layout->settings();
    settings.styleSheet = table;
    layout->setSettings(settings);
    const OdString path = joinPath(temporaryFolder(), L"page.eps");
    std::string page;
    EXPECT_TRUE(writePage(path) && readFile(path, page));
    // Pages are also compared as a whole further down; a time in them would make any two differ.
    return page.substr(page.find("%%Pages"));  // without the time
  };
  const auto has = [](const std::string& page, const char* words) { return page.find(words) != page.npos; };
  const std::string plain = pageWith(L""), styled = pageWith(L"office.ctb");
  EXPECT_TRUE(has(plain, "1 0 0 rg") && has(plain, "1 1 0 rg"));
  // Black at 60 percent becomes the gray 1 - 0.6 = 0.4, while yellow stays as it is.
  EXPECT_TRUE(!has(styled, "1 0 0 rg") && has(styled, "0.4 g") && has(styled, "1 1 0 rg"));
  // One millimetre is 72 / 25.4 = 2.834646 points.
  EXPECT_TRUE(!has(plain, "2.834646 w") && has(styled, "2.834646 w"));
  // Color_2 has linetype=31 and is not in the message, so that value does not count as a linetype
  // of its own.
  EXPECT_TRUE(wasShown(L"Linetypes in office.ctb are ignored for these plot styles: Color_3"));
  // When the table is not found, the page is still written, in the objects' own colours.
  EXPECT_TRUE(has(pageWith(L"missing.ctb"), "1 0 0 rg"));
  // Whoever chooses a table gets it, also where none was used.
  {
    const auto layout = open<OdDbLayout>(drawing.currentLayoutId(), OdDb::kForWrite);
    auto settings = layout->settings();
    settings.flags &= ~OdDbPlotSettings::kPlotPlotStyles;
    layout->setSettings(settings);
    EXPECT_EQ(plotSettingsValidator()->setStyleTable(*layout, L"office.ctb"), eOk);
  }
  // The helper changes only the name of the table and keeps the flags, so the gray can appear only
  // if setStyleTable has turned plot styles on again.
  EXPECT_TRUE(has(pageWith(L"office.ctb"), "0.4 g"));
  // Two tables that sheets of other programs count on are there from the beginning.
  const std::string black = pageWith(L"monochrome.ctb"), gray = pageWith(L"grayscale.ctb");
  // "rg" sets a colour and "g" a gray, so a page in black alone has no "rg" at all.
  EXPECT_FALSE(has(black, " rg"));
  EXPECT_TRUE(!has(gray, "1 0 0 rg") && gray != black);

  // One for styles with names: an object has its own, or that of its layer.
  writeFile(joinPath(folder, L"office.stb"),
            "PIAFILEVERSION_2.0,STBVER1\nplot_style{\n 0{\n  name=\"Normal\n  color=-1\n }\n 1{\n  name=\"Pale\n"
            "  color=-1040187392\n  mode_color=-1040187392\n  screen=60\n }\n}\n");
  const OdDbObjectId pale = drawing.getPlotStyleNameDictionary(OdDb::kForWrite)
                                ->setAt(L"Pale", std::make_unique<OdDbPlaceHolder>())
                                ->objectId();
  // The red and the yellow line have no style of their own and so take "Pale" from layer 0. The
  // green one names "Normal" itself and keeps its colour.
  open<OdDbLayerTableRecord>(drawing.getLayerZeroId(), OdDb::kForWrite)->setPlotStyleName(pale);
  auto usual = std::make_unique<OdDbLine>(OdGePoint3d(0, 5, 0), OdGePoint3d(10, 5, 0));
  usual->setColorIndex(3);
  const OdDbObjectId id = lmutads::postToDb(std::move(usual));
  open<OdDbLine>(id, OdDb::kForWrite)->setPlotStyleName(L"Normal");
  const std::string named = pageWith(L"office.stb");
  EXPECT_TRUE(!has(named, "1 0 0 rg") && has(named, "0.4 g") && has(named, "0 1 0 rg"));
}

TEST_F(Pages, ShowTheModelAtTheScaleOfItsTexts) {
  OdDbDatabase& drawing = *document->database();
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(0, 8000, 0)));
  const auto heightAt = [&](const OdDbAnnotationScale& scale) {
    // The scale is added to the drawing's list before it is made the current one.
    OdDbObjectContextCollection(&drawing).addContext(scale);
    drawing.setCannoscale(&scale);
    const Box box = boxOnPage();
    return box[3] - box[1];
  };
  // At 1:10 the 8000 units become 800 millimetres, at 1:50 they become 160. The tolerance of 1
  // allows for the rounding of both edges in boxOnPage.
  EXPECT_NEAR(heightAt({L"1:10", 1, 10}), 800, 1);
  EXPECT_NEAR(heightAt({L"1:50", 1, 50}), 160, 1);
  EXPECT_NEAR(heightAt({L"1:1", 1, 1}), 283, 1) << "fitted: no paper is that large";
}

TEST_F(Pages, ShowTheCornerOfALargePdfPageInFull) {
  OdDbDatabase& drawing = *document->database();
  const OdString plan = absolutePath(visiblePath("tests/underlay/edit/plan.pdf"));
  auto definition = std::make_unique<OdDbPdfDefinition>();
  definition->setSourceFileName(plan);
  definition->setItemName(L"1");
  auto shown = std::make_unique<OdDbPdfReference>();
  shown->setDefinitionId(open<OdDbDictionary>(drawing.getDictionaryId(pdfDefinitionsKey, true), OdDb::kForWrite)
                             ->setAt(L"plan - 1", std::move(definition))
                             ->objectId());
  drawing.setTilemode(false);
  constexpr double scale = 1e5;  // its red square begins below the bar
  // The red square starts at half a unit of the page, so its left edge falls on x = 100, the
  // middle of the bar from 95 to 105. A shift of more than 5 units, or 0.005 percent of the scale,
  // would bring the edge out from under the bar.
  shown->setPosition({100 - 0.5 * scale, -scale, 0});
  shown->setScaleFactors(OdGeScale3d(scale));
  lmutads::postToDb(std::move(shown));
  auto bar = std::make_unique<OdDbSolid>(OdGePoint3d(95, 0, 0), OdGePoint3d(105, 0, 0), OdGePoint3d(95, 200, 0),
                                         OdGePoint3d(105, 200, 0));
  bar->setColorIndex(5);
  lmutads::postToDb(std::move(bar));
  const OdString path = joinPath(temporaryFolder(), L"corner.pdf");
  Pixels page(1000, 700);
  ASSERT_TRUE(writePage(path) && openPages(pdfReader, path)->draw(0, {}, page));
  // The loops close in on the blue bar from both sides along the middle row. If there is no blue,
  // they meet, and the assertion below stops the test.
  int left = 0, right = 999;
  while (left < right && page.at(left, 350) != 0xFF0000FF) ++left;
  while (left < right && page.at(right, 350) != 0xFF0000FF) --right;
  ASSERT_LT(left, right);
  // Two pixels of distance skip the blended edge of the bar: nothing is painted on its left, and
  // the red square shows on its right.
  EXPECT_EQ(page.at(left - 2, 350), 0u);
  EXPECT_EQ(page.at(right + 2, 350), 0xFFFF0000);
}

TEST_F(Pages, TellWhereASheetIsNotPrintedInFullSize) {
  document->database()->setTilemode(false);
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(10, 10, 0)));
  const auto printWith = [&](int units, double scale) {
    const auto sheet = open<OdDbLayout>(document->database()->currentLayoutId(), OdDb::kForWrite);
    OdDbPlotSettings::Settings settings = sheet->settings();
    settings.paperWidth = 420;
    settings.paperHeight = 297;
    settings.paperUnits = units;
    settings.scaleNumerator = scale;
    sheet->setSettings(settings);
    boxOnPage();
  };
  printWith(1, 1);
  printWith(0, 1);
  // In all three cases a unit is printed at a natural size: a millimetre, an inch by paper units,
  // and an inch by 25.4 millimetres.
  printWith(1, 25.4);  // also when it is drawn in inches
  EXPECT_FALSE(wasShown(L"is printed at"));
  printWith(1, 0.98);
  EXPECT_TRUE(wasShown(L"Layout1 is printed at 98 % of its actual size."));
}

TEST_F(Pages, OfTheModelTellWhereTheirSetupLeavesSomethingOut) {
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(100, 50, 0)));
  const auto printTo = [&](double right) {
    const auto model = open<OdDbLayout>(document->database()->currentLayoutId(), OdDb::kForWrite);
    OdDbPlotSettings::Settings settings = model->settings();
    settings.paperWidth = 420;
    settings.paperHeight = 297;
    settings.plotType = 4;
    // The window starts at the origin: up to 100 it holds the whole line, up to 60 it cuts off the
    // last 40 units.
    settings.windowMax = {right, 50};
    model->setSettings(settings);
    boxOnPage();
  };
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(L"Helpers");
  layer->setIsPlottable(false);
  document->database()->getLayerTable(OdDb::kForWrite)->add(std::move(layer));
  // This line reaches far out of both windows. Its layer is not plotted, so it must not bring up
  // the message.
  auto unseen = std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(900, 0, 0));
  unseen->setLayer(L"Helpers");
  lmutads::postToDb(std::move(unseen));
  printTo(100);
  EXPECT_FALSE(wasShown(L"only part"));
  printTo(60);
  EXPECT_TRUE(wasShown(L"only part"));
}

// A view with hidden lines consists of lines on the page: of a box, three edges less than in a wireframe.
TEST_F(Pages, HiddenLinesStayLines) {
  auto box = std::make_unique<OdDb3dSolid>();
  ASSERT_EQ(box->createBox(100, 100, 100), eOk);
  lmutads::postToDb(std::move(box));
  const auto linesIn = [&](int mode) {
    withActiveViewport(OdDb::kForWrite, [&](auto& viewport) {
      ViewValues view = viewport.view();
      // No component is zero, so no edge is seen end on and all twelve keep a length on the page.
      view.direction = {1, -2, 1};
      view.renderMode = mode;
      viewport.setView(view);
    });
    const OdString path = joinPath(temporaryFolder(), L"lines.eps");
    std::string page;
    EXPECT_TRUE(writePage(path) && readFile(path, page));
    // What comes before the page may hold an "l" that draws nothing. If the mark is missing, find
    // returns npos and everything is erased, so the count is 0 and the test fails.
    page.erase(0, page.find("%%EndPageSetup"));
    std::istringstream words(page);
    return std::count(std::istream_iterator<std::string>(words), {}, "l");
  };
  EXPECT_EQ(linesIn(OdGsView::k2DOptimized), 12);
  // Three faces are seen; the three edges that meet in the corner behind them are hidden, 12 - 3 =
  // 9.
  EXPECT_EQ(linesIn(OdGsView::kHiddenLine), 9);
}

TEST_F(Pages, HaveTheSizeOfTheirPaper) {
  const OdString path = joinPath(temporaryFolder(), L"page.pdf");
  std::string page;
  ASSERT_TRUE(writePage(path) && readFile(path, page));
  // This is 297 by 210 millimetres in points: 297 * 72 / 25.4 = 841.8898 and 210 * 72 / 25.4 =
  // 595.2756.
  EXPECT_NE(page.find("/MediaBox [0 0 841.8898 595.2756]"), page.npos) << page.substr(page.find("/MediaBox"), 40);
}

// In its file a sheet that nobody has set up has the size of its limits, and still follows them when it is opened.
TEST_F(Pages, SheetsTellOtherProgramsTheirPaper) {
  const OdString path = joinPath(temporaryFolder(), L"sheet.dxf");
  std::string file;
  ASSERT_EQ(document->database()->dxfOut(path, 16, OdDb::k2018), eOk);
  ASSERT_TRUE(readFile(path, file));
  // Without carriage returns the search for groups 44 and 45, the paper's width and height, works
  // with either kind of line end.
  std::erase(file, '\r');
  EXPECT_NE(file.find("\n 44\n420.0\n 45\n297.0\n"), file.npos);
  OdDbDatabase back(false);
  ASSERT_EQ(back.dxfIn(path), eOk);
  const auto sheet = open<OdDbLayout>(layoutManager()->findLayout(L"Layout1", &back), OdDb::kForWrite);
  OdDbLayout::Space space = sheet->space();
  space.limitsMax = {594, 420};
  // The limits are changed both in the header variable and in the space of the layout, before the
  // paper is asked for.
  back.setHeaderVar(L"PLIMMAX", {RT3DPOINT, OdGePoint3d(594, 420, 0)});
  sheet->setSpace(space);
  EXPECT_EQ(paperOf(*sheet).maxPoint, OdGePoint2d(594, 420));
}
