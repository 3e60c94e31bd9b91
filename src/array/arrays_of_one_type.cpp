// ARRAYRECT, ARRAYPOLAR and ARRAYPATH: like ARRAY with a fixed type.
#include "app/command.h"
#include "array/array_loops.h"
#include "array/finishing.h"
#include "core/variables.h"
#include "editor/output.h"
#include "editor/selection.h"

namespace {

class ArrayOfOneType : public RxCommand {
 protected:
  using Loop = OdDbObjectId(ArrayRun&, const OdDbObjectIdArray&);
  int makeArray(Loop* loop);

 private:
  static bool selectObjects(OdDbObjectIdArray& sources);
};

bool ArrayOfOneType::selectObjects(OdDbObjectIdArray& sources) {
  while (sources.isEmpty()) {
    RxSelectSet selection;
    selection.setRejectNonCurrentSpace(true);
    selection.setRejectPaperSpaceViewport(true);
    selection.setFilterLockedLayer(true, true);
    if (selection.userSelect(arrayableObjects()) != kSelected) return false;
    sources = selection.ids();
    filterViewportClipObjects(sources);
  }
  lmutads::sortAarryByDrawOrder(sources);
  return true;
}

int ArrayOfOneType::makeArray(Loop* loop) {
  OdDbObjectIdArray sources;
  if (refuseLockedCurrentLayer() || !selectObjects(sources)) return 0;
  ArrayRun run;
  run.associative = shortVariable(L"ARRAYASSOCIATIVITY") != 0;
  finishArray(loop(run, sources), run, sources, false);
  rememberArrayType(run);
  return RTNORM;
}

class CKvArrayRectCmd final : public ArrayOfOneType {
  int execute() override { return makeArray(runRectArrayLoop); }
};
class CKvArrayPolarCmd final : public ArrayOfOneType {
  int execute() override { return makeArray(runPolarArrayLoop); }
};
class CKvArraypathCmd final : public ArrayOfOneType {
  int execute() override { return makeArray(runPathArrayLoop); }
};

REGISTER_COMMAND(CKvArrayRectCmd);
REGISTER_COMMAND(CKvArrayPolarCmd);
REGISTER_COMMAND(CKvArraypathCmd);

}  // namespace
