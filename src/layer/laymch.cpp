#include "app/command.h"
#include "core/variables.h"
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/selection.h"
#include "entities/entity.h"
#include "layer/layer_name_dialog.h"
#include "layer/layers.h"
#include "layer/picked_layer.h"
#include "layer/typed_layer.h"
#include "prompts/name_lists.h"
#include "prompts/prompts.h"

namespace {

constexpr Text askObjects{21208, L"\n选择要更改的对象: "};
constexpr Text manyToCurrent{21209, L"\n%d 个对象更改到图层“%s”上 (当前图层)。"};
constexpr Text oneToCurrent{21210, L"\n一个对象已更改到图层“%s”上 (当前图层)。"};
constexpr Text manyChanged{21211, L"\n%d 个对象更改到图层“%s”"}, oneChanged{21212, L"\n一个对象已更改到图层“%s”上"};
constexpr Text askTarget{21213, L"\n选择目标图层上的对象或 [名称(N)]: "};
constexpr Text noneSelected{21214, L"\n未选择任何对象。"}, missed{21216, L"\n未选择对象。"};
constexpr Text askUseCurrent{21215, L"\n是否使用当前图层？ [是(Y)/否(N)] <是(Y)>: "};
constexpr Keywords targetOptions{25071, L"T N _Type-it Name"};

class CKvLaymchCmd : public RxCommand {
  const wchar_t* internalName() const override { return L"LAYMCHCMD"; }
  int execute() override;
  bool askTargetLayer(OdString& name);

 protected:
  bool calledBack_ = false;                      // from an expression
  virtual bool nameTargetLayer(OdString& name);  // false: nothing changes
};

int CKvLaymchCmd::execute() {
  calledBack_ = lmutads::isCalledLispOrArx() && !kvedInitDialog();
  RxSelectSet selection;
  selection.setRejectNonCurrentSpace(true);
  selection.setFilterLockedLayer(true);
  if (!shortVariable(L"PICKFIRST")) clearPickfirst();
  if (selection.impliedSelect() != kSelected && selection.userSelect(askObjects) != kSelected) return RTCAN;
  OdString name;
  if (!askTargetLayer(name)) return RTCAN;
  int count = 0;
  for (OdDbObjectId id : selection.ids()) {
    auto entity = open<OdDbEntity>(id, OdDb::kForWrite);
    if (entity && entity->setLayer(name) == eOk) ++count;
  }
  const bool toCurrent = equalNoCase(name, currentLayerName());
  if (count == 1) {
    kvutPrintf(toCurrent ? oneToCurrent : oneChanged, name);
  } else {
    kvutPrintf(toCurrent ? manyToCurrent : manyChanged, count, name);
  }
  return RTNORM;
}

bool CKvLaymchCmd::askTargetLayer(OdString& name) {
  const auto isUsable = [&](OdDbObjectId object) { return takeLayerName(object, name); };
  for (OdDbObjectId object;;) {
    const Picked picked = pickObject({askTarget, missed, targetOptions}, isUsable, object);
    if (picked == Picked::kKeyword) return nameTargetLayer(name);
    if (picked != Picked::kEnter) return picked == Picked::kObject && !name.empty();
    kvutPrintf(noneSelected);
    bool yes = false;
    if (askYesNo(askUseCurrent, true, yes) != RTNORM) return false;
    if (yes) return name = currentLayerName(), true;
  }
}

bool CKvLaymchCmd::nameTargetLayer(OdString& name) {
  if (calledBack_) return askOrMakeLayer(name);
  LayerNameDialog dialog(LayerNameDialog::kChangeTo);
  const bool chosen = dialog.DoModal() == IDOK;
  name = dialog.layerName;
  return chosen;
}

class CKvSubLaymchCmd final : public CKvLaymchCmd {
  const wchar_t* internalName() const override { return L"-LAYMCHCMD"; }
  bool nameTargetLayer(OdString& name) override { return askOrMakeLayer(name); }
};

ANNOUNCE_COMMAND(CKvLaymchCmd);
ANNOUNCE_COMMAND(CKvSubLaymchCmd);

}  // namespace
