/*
 * Runs the file dialog on a temporary folder that holds one drawing, and checks what it prints and
 * how it ends for names that exist and names that do not. Printed text is caught in a string that
 * is emptied before each run.
 */
#include "controls/command_file_dialog.h"

#include <gtest/gtest.h>

#include "core/path.h"
#include "core/write_file.h"
#include "windows/dialog_script.h"

namespace {

OdString printed;

TEST(CommandFileDialog, TellsWhatIsMissing) {
  const OdString folder = makeTemporaryFile(L"files");
  // The temporary file is removed first, so that a folder can take its name.
  ASSERT_TRUE(removeFile(folder) && createFolder(folder) && writeFile(folder + L"\\Door.dwg", "x"));
  printText = [](const wchar_t* text) { printed += text; };
  const auto choose = [&](std::initializer_list<std::wstring_view> answers, bool creating = false, bool trim = true) {
    printed.clear();
    CKvUiCmdNavDialog dialog(CNavFilterArray{{L"Drawing", L"*.dwg"}});
    dialog.SetDialogCaption(L"Select Drawing");
    dialog.SetForceInitialFolder(folder);
    dialog.SetCreatingFile(creating);
    dialog.trimExtension = trim;
    dialog.addEntry(folder + L"\\Door.dwg", L"A door of oak");
    dialog.addEntry(folder + L"\\Door.dwg", L"A second remark");
    queueWindowLines(answers);
    return dialog.DoModal();
  };
  // A missing file leaves the dialog open behind a message: Close ends the message, cancel the
  // dialog.
  EXPECT_EQ(choose({L"enter 12 Window.dwg", L"ok", L"press Close", L"cancel"}), IDCANCEL);
  EXPECT_NE(printed.find(L"[Select Drawing - File not found] File Window was not found"), printed.npos)
      << utf8(printed);
  // Without trimming, the message names Window.dwg although only Window was entered.
  EXPECT_EQ(choose({L"enter 12 Window", L"ok", L"press Close", L"enter 12 Door", L"ok"}, false, false), IDOK);
  EXPECT_NE(printed.find(L"File Window.dwg was not found"), printed.npos) << utf8(printed);
  EXPECT_NE(printed.find(L"A door of oak\n"), printed.npos) << utf8(printed);
  // A file that is to be created need not exist.
  EXPECT_EQ(choose({L"enter 12 Window", L"ok"}, true), IDOK);
}

}  // namespace
