// TABLE: a table as its dialog describes it.
#include "app/command.h"
#include "editor/command_stack.h"
#include "editor/coordinates.h"
#include "prompts/prompts.h"
#include "table/insert_dialog.h"
#include "table/table_command_line.h"
#include "windows/resources.h"

namespace {

constexpr Text askPlace{27214, L"\n指定插入点: "}, askCorner{27215, L"\n指定第一个角点: "};
constexpr Text askOtherCorner{27216, L"\n指定第二角点: "};

class CKvTableCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"TableCmd"; }
  int execute() override;
};

int CKvTableCmd::execute() {
  if (lmutads::isCalledLispOrArx()) return insertTableByPrompts();
  CKvTableCmdDlg dialog;
  if (dialog.DoModal() != IDOK) return RTNORM;
  OdGePoint3d place, corner;
  kvedInitGet(kNoEnter);
  if (askPoint(dialog.byWindow() ? askCorner : askPlace, place) != RTNORM) return RTNORM;
  if (dialog.byWindow()) {
    kvedInitGet(kNoEnter);
    if (kvedGetCorner(kvdbWcs2Ucs(place), askOtherCorner, corner) != RTNORM) return RTNORM;
    corner = kvdbUcs2Wcs(corner);
  }
  return dialog.table().insert(place, dialog.byWindow() ? &corner : nullptr);
}

ANNOUNCE_COMMAND(CKvTableCmd);

}  // namespace
