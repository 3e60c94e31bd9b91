// VPMAX and VPMIN: work inside one viewport of a sheet as large as the screen, and back.
#include "app/command.h"
#include "app/variable_store.h"
#include "core/variables.h"
#include "editor/command_stack.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "editor/views.h"
#include "entities/viewport.h"
#include "view/view_fitting.h"
#include "windows/resources.h"

namespace {

constexpr Text noneIsMaximized{26950, L"当前没有已最大化的视口。"},
    notInModelTabMin{26951, L"** 该命令不允许在模型选项卡中使用 **"};
constexpr Text askViewport{26952, L"选择要最大化的视口: "}, needsOne{26953, L"选择无效，请选择单个视口。"};
constexpr Text notInModelTab{26954, L"** 该命令不允许在模型选项卡中使用 **"};

struct Maximized {
  OdDbObjectId viewport;
  OdDbViewport::View view;  // as the sheet shows it
};
Maximized& maximized() {
  return KvGlobalVarManager::instance().getOrCreateObject<Maximized>(KvGlobalVarManager::kPerDocument,
                                                                     L"MaximizedViewport");
}

bool isModelTab() { return shortVariable(L"TILEMODE", 1) == 1; }

struct CKvVPMaxCmd final : RxCommand {
  const wchar_t* internalName() const override { return L"VPMaxCMD"; }
  int execute() override;
};

int CKvVPMaxCmd::execute() {
  if (isModelTab()) {
    kvutPrintf(L"%s", OdString(notInModelTab));
    return RTNORM;
  }
  OdDbObjectId chosen;
  while (chosen.isNull()) {
    SelectionPrompts prompts;
    prompts.add = prompts.remove = askViewport;
    SelectionSet set;
    if (kvedSSGet(L":$:S-G", prompts, set) != RTNORM) return RTERROR;
    if (set.length() == 1 && open<OdDbViewport>(set[0].id)) {
      chosen = set[0].id;
    } else {
      kvutPrintf(L"%s", OdString(needsOne));
      noteRefusal();
    }
  }
  int number = 0;
  {
    const auto viewport = open<OdDbViewport>(chosen);
    maximized() = {chosen, viewport->view()};
    number = viewport->number();
  }
  if (kvedSetCurrentVPort(number) != RTNORM) return RTERROR;
  lmutads::setVar(L"VPMAXIMIZEDSTATE", 1, true);
  if (!open<OdDbViewport>(chosen)->isLocked()) zoomExtentsQuietly();
  lmutads::KvedRegen();
  kvutPrintf(L"success");
  return RTNORM;
}
ANNOUNCE_COMMAND(CKvVPMaxCmd);

struct CKvVPMinCmd final : RxCommand {
  const wchar_t* internalName() const override { return L"VPMinCMD"; }
  int execute() override;
};

int CKvVPMinCmd::execute() {
  if (isModelTab()) {
    kvutPrintf(L"%s", OdString(notInModelTabMin));
  } else if (!shortVariable(L"VPMAXIMIZEDSTATE")) {
    kvutPrintf(L"%s", OdString(noneIsMaximized));
  } else {
    lmutads::setVar(L"VPMAXIMIZEDSTATE", 0, true);
    if (auto viewport = open<OdDbViewport>(maximized().viewport, OdDb::kForWrite, kOpenOnLockedLayer))
      viewport->setView(maximized().view);
    kvedPspace();
  }
  return RTNORM;
}
ANNOUNCE_COMMAND(CKvVPMinCmd);

}  // namespace
