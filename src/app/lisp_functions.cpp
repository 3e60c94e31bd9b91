#include "app/lisp_functions.h"

#include "app/command.h"
#include "app/registration.h"
#include "editor/lisp.h"

namespace {
struct LispFunction {
  const wchar_t* name;
  const char* handler;  // name of a registered LispHandler or command class
};
// The index in the table is the function code passed by the host.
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
    Registration::find(lispFunctions[code].handler);  // throws if the handler isn't registered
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
  if (Registration::find(handler).type == typeid(LispHandler))
    return findRegistered<LispHandler>(handler)(kvedGetArgs());
  kvedRetVoid();
  runCommandObject(handler);
  return RTNORM;
}
