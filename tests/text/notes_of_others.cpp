/*
 * Edits a remote text whose file belongs to another project, driving the command line and windows
 * from a script. The other project's file must keep its bytes throughout, and new words must end
 * up in a file beside the drawing.
 */
#include "annotation/remote_text.h"
#include "core/path.h"
#include "core/temporary_folder.h"
#include "database/block_record.h"
#include "editor/command_line.h"
#include "text/remote_text_editing.h"
#include "windows/driver.h"
#include "windows/named_files.h"

using LinkedNotes = CommandLine;

TEST_F(LinkedNotes, OfAnotherProjectCanBeReadWithoutACopy) {
  const PassingFolder folder(L"jobs");
  // The folder of each file is created first, since villa and castle don't exist in the fresh
  // temporary folder.
  const auto make = [&](const wchar_t* name) {
    const OdString path = joinPath(folder.path(), name);
    EXPECT_TRUE(createFolder(folderOf(path)) && writeFile(path, "theirs"));
    return path;
  };
  const OdString plan = make(L"villa\\plan.dxf"), theirs = make(L"castle\\notes.txt"),
                 own = joinPath(folderOf(plan), L"notes.txt");
  letUseToo(plan, {{make(L"castle\\plan.dxf"), theirs}});
  OdDbDatabase& drawing = *document->database();
  drawing.setFilename(plan);
  const OdDbObjectId id = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                              ->appendOdDbEntity(std::make_unique<RText>())
                              ->objectId();
  open<RText>(id, OdDb::kForWrite)->setStringContents(L"..\\castle\\notes.txt");
  // The other project's file is read again after each edit, so a write in either round shows up.
  const auto edit = [&](std::initializer_list<std::wstring_view> answers) {
    askInWindows(true), answerWindows(answers), type(L"Edit\n\n");
    EXPECT_EQ(editRemoteText(id), RTNORM);
    askInWindows(false);
    std::string text;
    readFile(theirs, text);
    EXPECT_EQ(text, "theirs");
  };
  // Confirming without typing anything must not leave a copy in villa.
  edit({L"ok"});
  EXPECT_FALSE(fileExists(own));
  // What was typed stays until it has a place.
  edit({L"enter 59492 \"ours\"", L"ok", L"Don't change", L"cancel", L"ok", L"Don't change", L"ok"});
  std::string text;
  EXPECT_TRUE(readFile(own, text));
  EXPECT_EQ(text, "ours");
  // The new path is stored relative to the drawing's folder: villa\notes.txt beside villa\plan.dxf
  // becomes .\notes.txt.
  EXPECT_EQ(open<RText>(id)->getStringContents(), L".\\notes.txt");
}
