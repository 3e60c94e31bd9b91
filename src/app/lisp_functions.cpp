#include "app/lisp_functions.h"

#include "app/announce.h"
#include "app/command.h"
#include "editor/lisp.h"

namespace {
struct LispFunction {
  const wchar_t* name;
  const char* handler;  // an announced LispHandler; a row whose handler isn't built yet defines nothing
};
// The place in the table is the code that the host calls.
const LispFunction lispFunctions[] = {
    {L"CAL", "lispCal"},
    {L"BPOLY", "lispBpoly"},
    {L"C:XPLODE", "lispXplode"},
    {L"ACET-LAYERP-MODE", "lispAcetLayerpMode"},
    {L"ACET-LAYERP-MARK", "lispAcetLayerpMark"},
    {L"LAYERSTATE-GETLASTRESTORED", "lispLayerStateGetLastRestored"},
    {L"LAYERSTATE-SAVE", "lispLayerStateSave"},
    {L"LAYERSTATE-RENAME", "lispLayerStateRename"},
    {L"ACET-LAYTRANS", "lispAcetLaytrans"},
    {L"LAYERSTATE-ADDLAYERS", "lispLayerStateAddLayers"},
};

LispHandler* handlerOf(int code) {
  if (code < 0 || code >= int(std::size(lispFunctions))) return nullptr;
  return announced<LispHandler>(lispFunctions[code].handler);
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
  LispHandler* handler = handlerOf(kvedGetFunCode());
  return handler ? handler(kvedGetArgs()) : RTERROR;
}
