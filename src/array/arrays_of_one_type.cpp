// ARRAYRECT, ARRAYPOLAR and ARRAYPATH: like ARRAY without the question for the type.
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
  int makeArray(Loop* loop, bool filtersViewports);

 private:
  static bool selectObjects(bool filtersViewports, OdDbObjectIdArray& sources);
};

bool ArrayOfOneType::selectObjects(bool filtersViewports, OdDbObjectIdArray& sources) {
  OdResBufList filter;
  if (filtersViewports) filter = {{-4, L"<NOT"}, {0, L"VIEWPORT"}, {-4, L"NOT>"}};
  while (sources.isEmpty()) {
    RxSelectSet selection;
    selection.setRejectNonCurrentSpace(true);
    selection.setRejectPaperSpaceViewport(true);
    selection.setFilterLockedLayer(true, true);
    if (selection.userSelect(filter) != kSelected) return false;
    sources = selection.ids();
    if (filtersViewports) filterViewportClipObjects(sources);
  }
  lmutads::sortAarryByDrawOrder(sources);
  return true;
}

int ArrayOfOneType::makeArray(Loop* loop, bool filtersViewports) {
  OdDbObjectIdArray sources;
  if (isCurrentLayerLocked() || !selectObjects(filtersViewports, sources)) return 0;
  ArrayRun run;
  run.associative = shortVariable(L"ARRAYASSOCIATIVITY") != 0;
  finishArray(loop(run, sources), run, sources, false);
  rememberArrayType(run);
  return RTNORM;
}

class CKvArrayRectCmd final : public ArrayOfOneType {
  const wchar_t* internalName() const override { return L"ARRAYRECTCMD"; }
  int execute() override { return makeArray(runRectArrayLoop, true); }
};
class CKvArrayPolarCmd final : public ArrayOfOneType {
  const wchar_t* internalName() const override { return L"ARRAYPOLARCMD"; }
  int execute() override { return makeArray(runPolarArrayLoop, true); }
};
class CKvArraypathCmd final : public ArrayOfOneType {
  const wchar_t* internalName() const override { return L"ARRAYPATHCMD"; }
  int execute() override { return makeArray(runPathArrayLoop, false); }
};

ANNOUNCE_COMMAND(CKvArrayRectCmd);
ANNOUNCE_COMMAND(CKvArrayPolarCmd);
ANNOUNCE_COMMAND(CKvArraypathCmd);

}  // namespace
