// The commands REDRAW, REGEN and PICTURE.
#include "core/missing_files.h"
#include "core/path.h"
#include "core/run_mode.h"
#include "core/translation.h"
#include "core/write_file.h"
#include "core/writing_failed.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/refusal.h"
#include "editor/screen_picture.h"
#include "graphics/image_file.h"
#include "host_commands.h"
#include "plot/page_output.h"
#include "tables/text_fields.h"
#include "windows/message_box.h"
#include "windows/replaced_file.h"

namespace {

void picture() {
  OdString file;
  kvedInitGet(kNoEnter);
  if (kvedGetString(true, Text{0, L"\nFile for a picture of the view: "}, file) != RTNORM) return;
  const OdString problem = problemWithOutput(file, L".png .jpg .jpeg .bmp .tif .tiff");
  if (!problem.empty()) return void(refuse(L"\n%s", problem));
  constexpr Text askReplace{25378, L"\"%s\" already exists. Replace it?"};
  noteExistingFile(file);  // scripts replace the image without a prompt
  if (isInteractive() && !mayReplace(file, askReplace)) return;
  takeMissingFiles();  // discard files that the window recorded as missing
  const Pixels picture = renderScreen();
  printMissingParts(file);
  if (saveImage(absolutePath(file), picture))
    kvutPrintf(Text{0, L"\n%s shows the view."}, file);
  else
    refuse(L"\n%s", writingFailed(file));
}

}  // namespace

void addViewCommands() {
  constexpr unsigned whileSelected = kTransparentCommand | kUsesPickSet | kRedrawCommand;  // keeps the selection
  addHostCommand(L"PICTURE", picture, whileSelected);
  addHostCommand(
      L"REDRAW", [] { kvedRedraw(); }, whileSelected);
  const auto regenerate = [](void (*regen)()) {
    return [regen] {
      updateTextFields(*curDatabase(), kWhenRegenerated);
      beginSearchRound();
      regen();
    };
  };
  addHostCommand(L"REGEN", regenerate(lmutads::KvedRegen));
  addHostCommand(L"REGENALL", regenerate(lmutads::KvedRegenAll));
}
