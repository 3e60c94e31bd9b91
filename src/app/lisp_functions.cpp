#include "app/lisp_functions.h"

#include "app/announce.h"
#include "app/command.h"
#include "editor/lisp.h"

namespace {
struct LispFunction {
  const wchar_t* name;
  const char* handler;  // an announced LispHandler, or the class of a command. What isn't built yet defines nothing
};
// The place in the table is the code that the host calls.
const LispFunction lispFunctions[] = {
    {L"CAL", "lispCal"},
    {L"BPOLY", "lispBpoly"},
    {L"C:XPLODE", "CKvXplodeCmd"},
    {L"ACET-LAYERP-MODE", "lispAcetLayerpMode"},
    {L"ACET-LAYERP-MARK", "lispAcetLayerpMark"},
    {L"LAYERSTATE-GETLASTRESTORED", "lispLayerStateGetLastRestored"},
    {L"LAYERSTATE-SAVE", "lispLayerStateSave"},
    {L"LAYERSTATE-RENAME", "lispLayerStateRename"},
    {L"ACET-LAYTRANS", "lispAcetLaytrans"},
    {L"LAYERSTATE-ADDLAYERS", "lispLayerStateAddLayers"},
};

const Announcement* handlerOf(int code) {
  if (code < 0 || code >= int(std::size(lispFunctions))) return nullptr;
  return Announcement::find(lispFunctions[code].handler);
}
}  // namespace

void lispDefunTable() {
  for (int code = 0; code < int(std::size(lispFunctions)); ++code) {
    if (handlerOf(code)) kvedDefun(lispFunctions[code].name, code);
  }
}

void lispUndefTable() {
  for (int code = 0; code < int(std::size(lispFunctions)); ++code) {
    if (handlerOf(code)) kvedUndef(lispFunctions[code].name, code);
  }
}

HostStatus lispInvokeFunction() {
  const Announcement* handler = handlerOf(kvedGetFunCode());
  if (!handler) return RTERROR;
  if (handler->type != typeid(Maker<RxCommand>)) return announced<LispHandler>(handler->name)(kvedGetArgs());
  kvedRetVoid();
  runCommandObject(handler->name);
  return RTNORM;
}
