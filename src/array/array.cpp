#include "app/command.h"
#include "array/array_loops.h"
#include "array/classic_command_line.h"
#include "array/finishing.h"
#include "core/translation.h"
#include "core/variables.h"
#include "editor/command_stack.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/selection.h"

namespace {

constexpr Text typeNames[] = {{52912, L"Rectangular"}, {52910, L"Path"}, {52911, L"Polar"}};
constexpr Text askType{52913, L"\nEnter array type [Rectangular/PAth/POlar] <%s>: "};
constexpr Keywords typeOptions{L"Rectangular PAth POlar"};

class CKvNewArrayCmd final : public RxCommand {
  int execute() override;

  bool selectObjects();
  HostStatus askArrayType();

  ArrayRun run_;
  OdDbObjectIdArray sources_;
};

// Repeats the selection if it contained only clipping objects of viewports.
bool CKvNewArrayCmd::selectObjects() {
  const OdResBufList filter = arrayableObjects();
  for (bool implied = true; sources_.isEmpty(); implied = false) {
    RxSelectSet selection = RxSelectSet::editable();
    selection.setSubentity(false);
    if (!(implied && selection.impliedSelect(filter) == kSelected) && selection.userSelect(filter) != kSelected)
      return false;
    sources_ = selection.ids();
    filterViewportClipObjects(sources_);
  }
  lmutads::sortAarryByDrawOrder(sources_);
  return true;
}

HostStatus CKvNewArrayCmd::askArrayType() {
  const Highlighted highlighted{SelectionSet(sources_)};
  const bool isKnown = run_.arrayType == kPathArray || run_.arrayType == kPolarArray;
  kvedInitGet(0, typeOptions);
  OdString word;
  const HostStatus status = kvedGetKword(formatText(askType, typeNames[isKnown ? run_.arrayType : 0]), word);
  if (status == RTNONE) return RTNORM;
  if (equalNoCase(word, L"Rectangular")) run_.arrayType = kRectangularArray;
  if (equalNoCase(word, L"PAth")) run_.arrayType = kPathArray;
  if (equalNoCase(word, L"POlar")) run_.arrayType = kPolarArray;
  return status;
}

int CKvNewArrayCmd::execute() {
  if (refuseLockedCurrentLayer()) return RTCAN;
  if (!takeDialogRequest()) return runCommandLineArray();
  if (!selectObjects()) return RTCAN;
  run_.arrayType = shortVariable(L"ARRAYTYPE");
  run_.associative = shortVariable(L"ARRAYASSOCIATIVITY") != 0;
  if (HostStatus status = askArrayType(); status != RTNORM) return status;

  const OdDbObjectId array = run_.arrayType == kPathArray    ? runPathArrayLoop(run_, sources_)
                             : run_.arrayType == kPolarArray ? runPolarArrayLoop(run_, sources_)
                                                             : runRectArrayLoop(run_, sources_);
  if (!array) return RTNORM;
  finishArray(array, run_, sources_, true);
  rememberArrayType(run_);
  return RTNORM;
}

REGISTER_COMMAND(CKvNewArrayCmd);

}  // namespace
