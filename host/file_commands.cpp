// NEW, OPEN, SAVE, SAVEAS, CLOSE and QUIT.
#include "core/path.h"
#include "drawings.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "host_commands.h"
#include "windows/message_box.h"

static KvApDocument* current() { return kvDocManagerPtr()->curDocument(); }

static int ask(const OdString& question, UINT buttons) {
  return KvUiMessageBox(nullptr, question.c_str(), buttons | MB_ICONQUESTION);
}

static OdString problemOfScript;
const OdString& fileProblem() { return problemOfScript; }

// True when there is none.
static bool tell(const OdString& problem) {
  if (problem.empty()) return true;
  kvutPrintf(L"\n%s", problem);
  if (problemOfScript.empty()) problemOfScript = problem;
  return false;
}

static void openCommand() {
  OdString path;
  kvedInitGet(kNoEnter);
  if (kvedGetString(true, L"\nFile to open: ", path) != RTNORM) return;
  tell(openDrawing(path));
}

// True when it is written.
static bool saveAs(KvApDocument* document, const OdString& path) {
  if (!tell(saveDrawing(document, path))) return false;
  kvutPrintf(L"\nSaved as %s", nativePath(document->fileName()));
  return true;
}

static bool askNameAndSave(KvApDocument* document) {
  OdString path;
  kvedInitGet(kNoEnter);
  if (kvedGetString(true, L"\nSave as: ", path) != RTNORM) return false;
  const bool replaces = fileExists(path) && !isSamePath(path, document->fileName());
  if (replaces && ask(formatText(L"%s exists. Replace it?", path), MB_YESNO) != IDYES) return false;
  return saveAs(document, path);
}

static bool save(KvApDocument* document) {
  const OdString path = document->fileName();
  return path.empty() ? askNameAndSave(document) : saveAs(document, fromUtf8(nativePath(path)));
}

// False when the user wants to keep the drawing open.
static bool mayClose(KvApDocument* document) {
  if (!isChanged(document)) return true;
  const int answer = ask(formatText(L"Save the changes of %s?", document->title()), MB_YESNOCANCEL);
  return answer == IDNO || (answer == IDYES && save(document));
}

static void closeCommand() {
  if (!mayClose(current())) return;
  kvDocManagerPtr()->close(current());
  if (!current()) newDrawing();
}

static bool quitting = false;
bool quitRequested() { return quitting; }

static void quit() {
  for (const auto& document : kvDocManagerPtr()->documents()) {
    if (!mayClose(document.get())) return;
  }
  quitting = true;
}

void addFileCommands() {
  addHostCommand(
      L"NEW", [] { newDrawing(); }, kNotInsideOthers);
  addHostCommand(L"OPEN", openCommand, kNotInsideOthers);
  addHostCommand(L"SAVE", [] { save(current()); });
  addHostCommand(L"QSAVE", [] { save(current()); });
  addHostCommand(L"SAVEAS", [] { askNameAndSave(current()); });
  addHostCommand(L"CLOSE", closeCommand, kNotInsideOthers);
  addHostCommand(L"QUIT", quit, kNotInsideOthers);
  addHostCommand(L"EXIT", quit, kNotInsideOthers);
}
