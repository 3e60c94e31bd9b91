#include "app/lisp_functions.h"

#include "app/announce.h"
#include "app/command.h"
#include "editor/lisp.h"

namespace {
struct LispFunction {
  const wchar_t* name;
  const char* handler;  // an announced LispHandler, or the class of a command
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

}  // namespace

void lispDefunTable() {
  for (int code = 0; code < int(std::size(lispFunctions)); ++code) {
    Announcement::find(lispFunctions[code].handler);  // a wrong name ends the start
    kvedDefun(lispFunctions[code].name, code);
  }
}

void lispUndefTable() {
  for (int code = 0; code < int(std::size(lispFunctions)); ++code) kvedUndef(lispFunctions[code].name, code);
}

HostStatus lispInvokeFunction() {
  const int code = kvedGetFunCode();
  if (code < 0 || code >= int(std::size(lispFunctions))) return RTERROR;
  const char* handler = lispFunctions[code].handler;
  if (Announcement::find(handler).type == typeid(LispHandler)) return announced<LispHandler>(handler)(kvedGetArgs());
  kvedRetVoid();
  runCommandObject(handler);
  return RTNORM;
}
