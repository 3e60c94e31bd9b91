// REDRAW, REGEN and PICTURE.
#include "core/path.h"
#include "editor/command_stack.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/screen_picture.h"
#include "graphics/image_file.h"
#include "host_commands.h"

namespace {

void picture() {
  OdString file;
  kvedInitGet(kNoEnter);
  if (kvedGetString(true, L"\nFile for a picture of the view: ", file) != RTNORM) return;
  const bool saved = saveImage(absolutePath(file), pictureOfScreen());
  kvutPrintf(saved ? L"\n%s shows the view." : L"\nThe picture %s can't be written.", file);
}

}  // namespace

void addViewCommands() {
  constexpr unsigned whileSelected = kTransparentCommand | kUsesPickSet | kRedrawCommand;  // what is selected stays so
  addHostCommand(L"PICTURE", picture, whileSelected);
  addHostCommand(
      L"REDRAW", [] { kvedRedraw(); }, whileSelected);
  addHostCommand(L"REGEN", lmutads::KvedRegen);
  addHostCommand(L"REGENALL", lmutads::KvedRegenAll);
}
