// VPMAX and VPMIN: work inside one viewport of a sheet as large as the screen, and back.
#include "app/command.h"
#include "app/module_part.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/dictionary.h"
#include "editor/command_stack.h"
#include "editor/current_space.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "editor/views.h"
#include "entities/viewport.h"
#include "view/view_fitting.h"
#include "viewport/maximized.h"
#include "viewport/sheet_viewports.h"
#include "windows/resources.h"

namespace {

constexpr Text noneIsMaximized{26950, L"当前没有已最大化的视口。"},
    notInModelTabMin{26951, L"** 该命令不允许在模型选项卡中使用 **"};
constexpr Text askViewport{26952, L"选择要最大化的视口: "}, needsOne{26953, L"选择无效，请选择单个视口。"};
constexpr Text notInModelTab{26954, L"** 该命令不允许在模型选项卡中使用 **"};

// The drawing keeps the view that the sheet shows: it comes back also after saving, and U takes it back with the rest.
constexpr wchar_t keptView[] = L"MaximizedViewport";

OdDbObjectId keptViewOf(OdDbObjectId viewport) {
  const auto entity = open<OdDbEntity>(viewport);
  const auto extension = open<OdDbDictionary>(entity ? entity->extensionDictionary() : OdDbObjectId());
  return extension ? extension->getAt(keptView) : OdDbObjectId();
}

void keepView(OdDbObjectId id) {
  if (keptViewOf(id)) return;
  auto viewport = open<OdDbViewport>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  const OdDbViewport::View& view = viewport->view();
  viewport->createExtensionDictionary();
  const auto extension = open<OdDbDictionary>(viewport->extensionDictionary(), OdDb::kForWrite);
  extension->setAt(keptView, std::make_unique<OdDbXrecord>())
      ->setFromRbChain({OdResBuf(10, OdGePoint3d(view.center.x, view.center.y, 0)), OdResBuf(11, view.target),
                        OdResBuf(12, OdGePoint3d() + view.direction), OdResBuf(40, view.height),
                        OdResBuf(50, view.twist)});
}

void restoreView(OdDbObjectId id) {
  OdResBufList kept;
  if (const auto record = open<OdDbXrecord>(keptViewOf(id))) kept = record->rbChain();
  auto viewport = open<OdDbViewport>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (kept.size() == 5) {
    OdDbViewport::View view = viewport->view();
    view.center = kept[0].point().convert2d(), view.target = kept[1].point();
    view.direction = kept[2].point().asVector(), view.height = kept[3].real(), view.twist = kept[4].real();
    viewport->setView(view);
  }
  const OdDbObjectId record = keptViewOf(id);
  open<OdDbDictionary>(viewport->extensionDictionary(), OdDb::kForWrite)->remove(keptView);
  open<OdDbXrecord>(record, OdDb::kForWrite)->erase();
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
  // Within a viewport no other one can be picked.
  OdDbObjectId chosen = lmutads::isModelSpace() ? kvedGetCurViewportObjectId() : OdDbObjectId();
  while (chosen.isNull()) {
    SelectionPrompts prompts;
    prompts.add = prompts.remove = askViewport;
    SelectionSet set;
    if (kvedSSGet(L":$:S-G", prompts, set) != RTNORM) return RTERROR;
    const OdDbObjectId picked = set.length() == 1 ? set[0].id : OdDbObjectId();
    const auto viewport = open<OdDbViewport>(open<OdDbViewport>(picked) ? picked : findViewportByClipEntity(picked));
    if (viewport && viewport->number() > 1) {  // one that is off has none
      chosen = viewport->objectId();
    } else {
      kvutPrintf(L"\n%s", OdString(needsOne));
      noteRefusal();
    }
  }
  if (const OdDbObjectId former = maximizedViewport(); former && former != chosen) restoreView(former);
  keepView(chosen);
  const int number = open<OdDbViewport>(chosen)->number();
  if (kvedSetCurrentVPort(number) != RTNORM) return RTERROR;
  if (!open<OdDbViewport>(chosen)->isLocked()) zoomExtentsQuietly();
  lmutads::KvedRegen();
  kvutPrintf(L"\nsuccess");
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
  } else if (const OdDbObjectId viewport = maximizedViewport(); !viewport) {
    kvutPrintf(L"%s", OdString(noneIsMaximized));
  } else {
    restoreView(viewport);
    kvedPspace();
  }
  return RTNORM;
}
ANNOUNCE_COMMAND(CKvVPMinCmd);

struct MaximizedViewport final : ModulePart {
  MaximizedViewport() {
    computeVariable(L"VPMAXIMIZEDSTATE", [] { return OdResBuf(RTSHORT, !isModelTab() && maximizedViewport()); });
  }
  ~MaximizedViewport() override { computeVariable(L"VPMAXIMIZEDSTATE", {}); }
};
ANNOUNCE_PART(MaximizedViewport);

}  // namespace

OdDbObjectId maximizedViewport() {
  const auto sheet = open<OdDbBlockTableRecord>(lmutads::getCurrentPSpaceId());
  for (OdDbObjectId id : sheet ? sheet->viewports() : OdDbObjectIdArray())
    if (keptViewOf(id)) return id;
  return {};
}
