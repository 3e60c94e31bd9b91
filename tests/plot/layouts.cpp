/*
 * Checks how layouts are made, copied, renamed and deleted, how undo restores the current sheet,
 * and what plot settings accept. The layout manager works on the working database, so the tests
 * that use it set their own drawing first. Layouts and their paper space blocks go together:
 * deleting the sheet last shown has to make another block the paper space.
 */
#include <gtest/gtest.h>

#include "core/path.h"
#include "core/temporary_folder.h"
#include "core/write_file.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/followed_files.h"
#include "database/layout.h"
#include "entities/line.h"
#include "entities/viewport.h"
#include "plot/layout_manager.h"
#include "plot/plot_settings.h"

TEST(LayoutManager, MakesCopiesRenamesAndRemoves) {
  OdDbDatabase drawing;
  setWorkingDatabase(&drawing);
  auto& layouts = *layoutManager();
  OdDbObjectId layout, block;
  EXPECT_EQ(layouts.nextDefaultName(), L"Layout2");
  ASSERT_EQ(layouts.createLayout(L"Plan", layout, block), eOk);
  // Names are compared without regard to case, so PLAN is taken already.
  EXPECT_EQ(layouts.createLayout(L"PLAN", layout, block), eDuplicateKey);
  EXPECT_EQ(layouts.createLayout(L"a*b", layout, block), eInvalidInput);
  // True asks for the active layout with model space included, false for the sheet last shown.
  // Making Plan has switched neither.
  EXPECT_EQ(layouts.activeLayoutName(true), L"Model");
  EXPECT_EQ(layouts.activeLayoutName(false), L"Layout1");

  // This line gives the first window something to show: its box is 1000 by 100, with the middle at
  // 500,50.
  open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
      ->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1000, 100, 0)));
  ASSERT_EQ(layouts.setCurrentLayout(L"plan"), eOk);
  auto plan = open<OdDbLayout>(layouts.findLayout(L"Plan"));
  ASSERT_EQ(plan->getViewportArray().size(), 2u);  // the sheet, and a first window
  auto window = open<OdDbViewport>(plan->getViewportArray()[1]);
  EXPECT_EQ(window->viewCenter(), OdGePoint2d(500, 50));
  // The height of the view times the window's proportions is the width of the view, which must
  // exceed the 1000 of the line.
  EXPECT_GT(window->viewHeight() * window->width() / window->height(), 1000);

  EXPECT_EQ(layouts.copyLayout(L"Plan", L"Plan (2)"), eOk);
  auto copy = open<OdDbLayout>(layouts.findLayout(L"Plan (2)"));
  EXPECT_EQ(copy->getViewportArray().size(), 2u);
  // Model is 0, Layout1 is 1 and Plan is 2, so the copy comes last.
  EXPECT_EQ(copy->getTabOrder(), 3);
  // A name may change in case alone, since the only layout that has it is the one being renamed.
  EXPECT_EQ(layouts.renameLayout(L"Plan", L"PLAN"), eOk);
  EXPECT_EQ(plan->getLayoutName(), L"PLAN");
  EXPECT_EQ(layouts.renameLayout(L"Plan", L"plan (2)"), eDuplicateKey);
  // Deleting changes these objects, so they must not stay open here.
  plan.close();
  copy.close();
  window.close();

  // After each deletion the drawing shows the model and still has a paper space. When the last
  // sheet goes, a new Layout1 takes its place.
  for (const wchar_t* name : {L"Plan", L"Plan (2)", L"Layout1"}) {
    EXPECT_EQ(layouts.deleteLayout(name), eOk) << utf8(name);
    EXPECT_TRUE(drawing.tilemode());
    EXPECT_TRUE(drawing.getPaperSpaceId().isResident());
  }
  EXPECT_TRUE(layouts.findLayout(L"Layout1"));  // there is always one
  EXPECT_EQ(layouts.deleteLayout(L"Model"), eNotApplicable);
  EXPECT_EQ(drawing.setTilemode(false), eOk);
}

TEST(LayoutManager, UndoBringsBackTheSheetLastShown) {
  OdDbDatabase drawing;
  setWorkingDatabase(&drawing);
  OdDbObjectId layout, block;
  ASSERT_EQ(layoutManager()->createLayout(L"Plan", layout, block), eOk);
  const OdDbObjectId before = drawing.getPaperSpaceId();
  // Only the deletion is in the step, so undoing it leaves Plan where it is.
  drawing.beginStep(L"LAYOUT");
  ASSERT_EQ(layoutManager()->deleteLayout(L"Layout1"), eOk);
  EXPECT_EQ(drawing.getPaperSpaceId(), block);
  drawing.endStep();
  EXPECT_EQ(drawing.undoSteps(1), 1);
  EXPECT_EQ(drawing.getPaperSpaceId(), before);  // files write its contents as those of the one called *Paper_Space
}

// A partner's sheet is plotted by the table beside his drawing, and the user's own sheets, which lack theirs, as
// before.
TEST(LayoutManager, SheetsThatComeInKeepTheirPlotStylesForThemselves) {
  const TemporaryFolder folder(L"sheets");
  const OdString table = joinPath(folder.path(), L"partner\\office.ctb");
  // The table exists only beside the partner's drawing; an empty file will do, as it is only
  // looked for.
  ASSERT_TRUE(createFolder(folderOf(table)) && writeFile(table, ""));
  OdDbDatabase plan, theirs;
  plan.setFilename(joinPath(folder.path(), L"plan.dwg"));
  theirs.setFilename(joinPath(folder.path(), L"partner\\plan.dwg"));
  const auto sheetOf = [](OdDbDatabase& drawing) {
    return open<OdDbBlockTableRecord>(drawing.getPaperSpaceId())->getLayoutId();
  };
  // Both sheets store the same bare name, which is looked up beside the drawing. In plan it finds
  // nothing, before and after the insertion, while the sheet that comes in must still lead to the
  // partner's file.
  for (OdDbDatabase* drawing : {&plan, &theirs}) storePath(sheetOf(*drawing), L"office.ctb");
  OdDbObjectId sheet;
  ASSERT_EQ(plan.insert(sheet, L"*Paper_Space", L"*Paper_Space", theirs), eOk);
  EXPECT_EQ(fileBehind(sheetOf(plan)), L"");
  EXPECT_TRUE(isSamePath(fileBehind(open<OdDbBlockTableRecord>(sheet)->getLayoutId()), table));
}

TEST(PlotSettings, TakeOnlyWhatIsOffered) {
  const auto& validator = *plotSettingsValidator();
  OdDbPlotSettings settings;
  EXPECT_EQ(validator.setDevice(settings, L"Plotter"), eKeyNotFound);
  // Devices and papers are found whatever the case of the letters, and the settings take the name
  // as it is offered, PDF.
  EXPECT_EQ(validator.setDevice(settings, L"pdf", L"iso_a3_(420.00_x_297.00_mm)"), eOk);
  double width, height;
  settings.getPlotPaperSize(width, height);
  EXPECT_EQ(width, 420);
  EXPECT_EQ(validator.setRotation(settings, 4), eOutOfRange);
  EXPECT_EQ(validator.setStyleTable(settings, L"missing.ctb"), eKeyNotFound);
  // The refused calls in between have left the device as it was.
  EXPECT_EQ(settings.getPlotCfgName(), L"PDF");
}
