/*
 * Checks that a link from a drawing to a saved extraction list survives a change of place. Each
 * test writes the list into a temporary folder, links it to an open drawing and then moves the
 * files behind the link's back. What fileBehind then answers shows whether the link found the list
 * by itself or needed to be told where it is. The list's own paths are checked by reading it again
 * from the new place.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "core/path.h"
#include "core/run_mode.h"
#include "core/temporary_folder.h"
#include "core/write_file.h"
#include "database/database.h"
#include "database/followed_files.h"
#include "datalink/link_record.h"
#include "datalink/update_links.h"
#include "editor/document.h"
#include "extract/wizard.h"
#include "windows/dialog_script.h"

TEST(Extraction, FindsItsListAndSourcesWhereTheProjectLiesNow) {
  const TemporaryFolder folder(L"moved");
  const OdString before = joinPath(folder.path(), L"before"), now = joinPath(folder.path(), L"now");
  const OdString list = L"lists\\all.dxe", part = L"parts\\a.dxf";
  ASSERT_TRUE(createFolder(joinPath(before, L"lists")) && createFolder(joinPath(before, L"parts")));
  ASSERT_TRUE(writeFile(joinPath(before, part), "x"));
  SavedChoices choices;
  choices.pages[kSourcePage] = {{L"folder", joinPath(before, L"parts"), L"*.dwg", L"111"},
                                {L"drawing", joinPath(before, part)},
                                {L"object", L"2A", joinPath(before, L"plan.dxf")}};
  choices.pages[kOutputPage] = {{L"text", L"1004", joinPath(before, L"new.csv")}};
  ASSERT_TRUE(choices.write(joinPath(before, list)));
  OdDbDatabase& drawing = *kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"plan")->database();
  drawing.setFilename(joinPath(before, L"plan.dxf"));
  const OdDbObjectId link = createDataExtractionLink(joinPath(before, list));

  // The project is copied, so the old list still exists: the link has to prefer the one beside the
  // drawing's present file name.
  std::filesystem::copy(nativePath(before), nativePath(now), std::filesystem::copy_options::recursive);
  drawing.setFilename(joinPath(now, L"plan.dxf"));
  EXPECT_TRUE(isSamePath(fileBehind(link), joinPath(now, list)));
  SavedChoices read;
  ASSERT_TRUE(read.read(joinPath(now, list)));
  // All four paths were saved under "before" and come back under "now". The test writes neither
  // plan.dxf nor new.csv, so the shift must not depend on a file being there.
  EXPECT_EQ(read.pages[kSourcePage][0][1], joinPath(now, L"parts"));
  EXPECT_EQ(read.pages[kSourcePage][1][1], joinPath(now, part));
  EXPECT_EQ(read.pages[kSourcePage][2][2], joinPath(now, L"plan.dxf"));
  EXPECT_EQ(read.pages[kOutputPage][0][2], joinPath(now, L"new.csv"));
}

TEST(Extraction, AsksForItsListWhereThatIsMissing) {
  const TemporaryFolder folder(L"lists");
  const OdString before = joinPath(folder.path(), L"all.dxe"), now = joinPath(folder.path(), L"lists\\all.dxe");
  ASSERT_TRUE(SavedChoices().write(before) && createFolder(folderOf(now)));
  OdDbDatabase& drawing = *kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"plan")->database();
  drawing.setFilename(joinPath(folder.path(), L"plan.dxf"));
  const OdDbObjectId link = createDataExtractionLink(before);
  std::filesystem::rename(nativePath(before), nativePath(now));
  EXPECT_FALSE(extractAgain(link));  // scripts go on
  EXPECT_EQ(fileBehind(link), L"");
  setRunMode(RunMode::kConsole);
  // The answers must be queued before extractAgain, because the question comes up within that
  // call.
  queueWindowLines({L"enter \"File name\" " + fromUtf8(nativePath(now)), L"ok"});
  extractAgain(link);
  // The run mode outlasts the test, so it is set back before the result is checked.
  setRunMode(RunMode::kScript);
  EXPECT_TRUE(isSamePath(fileBehind(link), now));
}
