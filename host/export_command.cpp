// The command TARNXOUT: writes the whole drawing as a page.
#include <stdexcept>

#include "core/path.h"
#include "core/translation.h"
#include "editor/input.h"
#include "host_commands.h"
#include "picture.h"

static void exportCommand() {
  kvedInitGet(kNoEnter, L"EPS PDF");
  OdString form, objects, path;
  if (kvedGetKword(Text{0, L"\nFormat [EPS/PDF]: "}, form) != RTNORM) return;
  if (kvedGetString(false, Text{0, L"\nObjects <all>: "}, objects) != RTNORM) return;
  kvedInitGet(kNoEnter);
  if (kvedGetString(true, Text{0, L"\nFile to write: "}, path) != RTNORM) return;
  if (!objects.empty()) throw std::runtime_error(utf8(Text{0, L"only the whole drawing can be exported"}));
  const OdString extension = L"." + form.lower();
  const OdString problem = savePicture(equalNoCase(fileExtension(path), extension) ? path : path + extension);
  if (!problem.empty()) throw std::runtime_error(utf8(problem));
}

void addExportCommand() { addHostCommand(L"TARNXOUT", exportCommand); }
