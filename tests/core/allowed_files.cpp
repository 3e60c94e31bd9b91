/*
 * Checks which files a drawing may read and write: those in its own folder, those the user has
 * chosen or agreed to, and those in the folders of a project. Each test starts with the same small
 * tree of files in a temporary folder.
 */
#include "core/allowed_files.h"
#include "core/run_mode.h"
#include "core/write_file.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "core/path.h"
#include "core/temporary_folder.h"
#include "windows/ask_for_files.h"
#include "windows/dialog_script.h"

struct AllowedFiles : testing::Test {
  const TemporaryFolder home{L"home"};
  OdString make(const wchar_t* name) const {
    const OdString path = joinPath(home.path(), name);
    EXPECT_TRUE(createFolder(folderOf(path)) && writeFile(path, "x"));
    return path;
  }
  // These members stay below the temporary folder, because make() already needs it when they are
  // initialized.
  const OdString plan = make(L"plans\\plan.dxf"), other = make(L"plans\\other.dxf"), door = make(L"parts\\door.dxf"),
                 prices = make(L"tables\\prices.csv"), parts = make(L"tables\\parts.csv");
  // The run mode outlives the fixture, so it is set back for the next test.
  ~AllowedFiles() override { setRunMode(RunMode::kScript); }
};

TEST_F(AllowedFiles, LieInTheFolderOfTheDrawing) {
  EXPECT_TRUE(mayRead({plan, make(L"plans\\notes\\a.txt")}) && mayWrite({plan, make(L"plans\\b.txt")}));
  // A folder whose name starts with a dot stays closed, even below that of the drawing.
  EXPECT_FALSE(mayRead({plan, make(L"plans\\.settings\\keys.txt")}));
  EXPECT_FALSE(mayRead({plan, prices}) || mayRead({{}, prices}) || mayRead({L"*Drawing1", prices}));
  // The link lies beside the drawing but leads to another folder, and it is the target that
  // counts.
  std::filesystem::create_symlink(nativePath(prices), nativePath(joinPath(home.path(), L"plans\\link.csv")));
  EXPECT_FALSE(mayRead({plan, joinPath(home.path(), L"plans\\link.csv")}));
  const OdString mailed = make(L"mailed.dxf");  // right among the temporary files of a program
  EXPECT_FALSE(mayRead({mailed, make(L"notes.txt")}));
}

TEST_F(AllowedFiles, AreThoseThatTheUserHasChosen) {
  allow({plan, prices});
  // The choice of prices for plan opens both folders to each other for reading, so other may read
  // parts. Writing stays with the chosen pair.
  EXPECT_TRUE(mayWrite({plan, prices}) && mayRead({other, parts}));
  EXPECT_FALSE(mayWrite({other, parts}) || mayRead({door, prices}));
  allowCopy(door, {plan, prices});
  EXPECT_TRUE(mayWrite({door, prices}));
  // The copy takes over the right to prices, but not to its neighbors.
  EXPECT_FALSE(mayRead({door, parts}));
  const OdString reader = make(L"readers\\plan.dxf");
  allowReading({reader, prices});
  // The reader could only read prices before, and the copy raises that to writing.
  allowCopy(reader, {plan, prices});
  EXPECT_TRUE(mayWrite({reader, prices}));
}

TEST_F(AllowedFiles, AreAskedAboutOnce) {
  EXPECT_FALSE(askToRead({{plan, prices}}));  // a script
  setRunMode(RunMode::kConsole);
  // Four answers serve six requests. A refusal is not remembered, so the same pair is asked about
  // again, while after a consent the neighbor other needs no question.
  queueWindowLines({L"Don't read", L"Read", L"Don't write", L"Write"});
  EXPECT_FALSE(askToRead({{plan, prices}}));
  EXPECT_TRUE(askToRead({{plan, prices}, {door, parts}}) && askToRead({{other, parts}}));
  EXPECT_FALSE(askToWrite({{plan, prices}}));
  EXPECT_TRUE(askToWrite({{plan, prices}}) && askToWrite({{other, prices}}));
}

TEST_F(AllowedFiles, LieInTheFoldersOfAProject) {
  // One folder is given with a separator at its end and one without, and both must work. They may
  // be read across, but not written, and door lies in neither.
  allowFolders({joinPath(home.path(), L"plans"), joinPath(home.path(), L"tables\\")});
  EXPECT_TRUE(mayRead({plan, prices}) && !mayWrite({plan, prices}) && !mayRead({door, prices}));
}
