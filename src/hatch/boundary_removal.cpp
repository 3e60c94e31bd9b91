#include "hatch/boundary_removal.h"

#include "editor/current_space.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "prompts/prompts.h"
#include "windows/resources.h"

namespace {

constexpr Text askRemoved{20830, L"\n选择对象或 [添加边界(A)]: "};
constexpr Text askRemovedOrUndo{20831, L"\n选择对象或 [添加边界(A)/放弃(U)]: "};
constexpr Keywords removeOptions{20206, L"Add _Add"}, removeOrUndoOptions{20205, L"Add Undo _Add Undo"};
constexpr Text notABoundary{20832, L"\n所选对象不是导出的孤岛。"};

}  // namespace

HostStatus askRemovedBoundaries(CKvHatchLoopBuilder& builder) {
  for (;;) {
    const bool canUndo = builder.removeRecordCount();
    OdDbObjectId id;
    OdGePoint3d point;
    kvedInitGet(0, canUndo ? removeOrUndoOptions : removeOptions);
    const HostStatus status = kvedEntSel(canUndo ? askRemovedOrUndo : askRemoved, id, point);
    if (status == RTCAN) return builder.undoAllRemoves(), RTCAN;
    if (status == RTERROR && isErrnoPickFailed()) continue;
    if (status == RTNORM) {
      builder.highlightBoundaryObject(id, false);
      if (!builder.removeBoundaryObject(id)) kvutPrintf(notABoundary);
      continue;
    }
    OdString word;
    if (status == RTKWORD && kvedGetInput(word) == RTNORM && word == L"Undo") {
      builder.undoLastRemove();
      continue;
    }
    builder.discardRemoveRecords();
    return status == RTKWORD ? RTKWORD : RTNONE;
  }
}
