#include "app/command.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/layout.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/views.h"
#include "entities/viewport.h"
#include "layer/layers.h"
#include "layer/picked_layer.h"
#include "prompts/name_lists.h"
#include "prompts/prompts.h"
#include "prompts/refusals.h"

namespace {

constexpr Text onlyOnSheets{21127, L"\n除非 TILEMODE 设定为 0 (零)，否则不允许执行命令\n"};
constexpr Text needsTwoViewports{21128, L"\n命令需要两个或更多视口才可执行。\n"};
constexpr Text noViewport{21129, L"\n没有活动的模型空间视口。\n"};
constexpr Text settingsNow{21123, L"\n当前设置: 布局=%s，块嵌套级别=%s\n"};
constexpr Text thisLayout{21124, L"当前布局"}, levelBlock{21125, L"块"}, levelNone{21126, L"无"};
constexpr Text askObject{21122, L"\n选择要在视口中隔离的图层上的对象或 [设置(S)/放弃(U)]: "};
constexpr Text nothingSelected{21130, L"\n未选择对象。\n"}, allUndone{21131, L"\n已放弃所有操作。\n"};
constexpr Text hiddenCantChange{52155, L"\n无法修改隐藏图层。\n"};
constexpr Text isolated{21140, L"\n图层 %s 已在除当前视口之外的所有视口中冻结。"};
constexpr Text askSettingKind{21132, L"\n输入设置类型 [布局(L)/块选择(B)]: "};
constexpr Text askNesting{21133, L"输入块选择嵌套级别 [块(B)/图元(E)/无(N)] <%s>: "};
constexpr Text blockDefault{21134, L"块(B)"}, entityDefault{21135, L"图元(E)"}, noneDefault{21136, L"无(N)"};
constexpr Text askLayouts{21137, L"在当前除视口之外的所有视口中隔离图层 [所有布局(A)/当前布局(C)] <%s>: "};
constexpr Text allDefault{21138, L"所有布局(A)"}, thisDefault{21139, L"当前布局(C)"};
constexpr Keywords options{25081, L"Settings Options Undo _Settings Options Undo"};
constexpr Keywords settingKinds{25078, L"Layouts Selection Block _ Layouts Selection Block"};
constexpr Keywords layoutWords{25079, L"All Current _ All Current"};
constexpr Keywords nestingWords{25080, L"Block Entity None _ Block Entity None"};

constexpr LayerToolSetting onlyThisLayout{L"VPI_Layout", 1, 0, 0};
constexpr LayerToolSetting nesting{L"VPI_BlockNesting", 2, kOutermost, kOutermost};

class CKvLayvpiCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"LAYVPICMD"; }
  int execute() override;
  bool takeOption();
  void isolateLayerOf(OdDbObjectId object);
  void undo();

  struct Isolation {
    OdDbObjectId layer;
    OdDbObjectIdArray viewports;
  };
  std::vector<Isolation> isolations_;
};

// The viewports into the model, of one sheet or of all.
OdDbObjectIdArray viewportsOf(bool allLayouts) {
  OdDbObjectIdArray viewports;
  const OdDbDatabase* database = curDatabase();
  for (const auto& [name, id] : database->getLayoutDictionary()->entries()) {
    const auto layout = open<OdDbLayout>(id);
    if (!layout || layout->modelType() || (!allLayouts && id != database->currentLayoutId())) continue;
    OdDbObjectIdArray ofLayout = layout->getViewportArray();
    if (!ofLayout.isEmpty()) ofLayout.removeAt(0);  // the sheet itself
    viewports.append(ofLayout);
  }
  return viewports;
}

int CKvLayvpiCmd::execute() {
  if (curDatabase()->tilemode()) return kvutPrintf(onlyOnSheets), RTCAN;
  if (viewportsOf(true).length() < 2) return kvutPrintf(needsTwoViewports), RTCAN;
  if (viewportsOf(false).isEmpty()) return kvutPrintf(noViewport), RTCAN;
  const OdString levels[] = {levelNone, levelBlock, L"Entity"};
  kvutPrintf(settingsNow, onlyThisLayout.get() ? OdString(thisLayout) : OdString(L"All"), levels[nesting.get()]);
  if (!worksInViewport()) kvedMspace();
  const auto onObject = [&](OdDbObjectId object) {
    if (nesting.get() == kOutermost && refuseLocked(object)) return true;
    return isolateLayerOf(object), true;
  };
  pickObjectsForLayer({askObject, options, nesting, nothingSelected}, onObject, [&] { return takeOption(); });
  return RTCAN;
}

bool CKvLayvpiCmd::takeOption() {
  constexpr int kUndo = 3;
  if (chosenKeyword(options) == kUndo) return undo(), true;
  kvedInitGet(0, settingKinds);
  OdString kind;
  const HostStatus status = kvedGetKword(askSettingKind, kind);
  if (status != RTNORM) return status != RTCAN;
  if (kind == L"Layouts") {
    return askSetting(onlyThisLayout, askLayouts, layoutWords, {0, 1}, {allDefault, thisDefault}) != RTCAN;
  }
  return askSetting(nesting, askNesting, nestingWords, {kInBlock, kInnermost, kOutermost},
                    {noneDefault, blockDefault, entityDefault}) != RTCAN;
}

void CKvLayvpiCmd::isolateLayerOf(OdDbObjectId object) {
  const OdDbObjectId layer = layerOf(object);
  const OdString name = getSymbolRecordNameChecked(layer);
  if (isHiddenLayer(name)) return kvedPrompt(hiddenCantChange);
  Isolation isolation{layer, {}};
  for (OdDbObjectId id : viewportsOf(!onlyThisLayout.get())) {
    auto viewport = open<OdDbViewport>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!viewport || id == kvedGetCurViewportObjectId() || viewport->isLayerFrozenInViewport(layer)) continue;
    viewport->freezeLayersInViewport({layer});
    isolation.viewports.append(id);
  }
  isolations_.push_back(isolation);
  kvutPrintf(isolated, name);
}

void CKvLayvpiCmd::undo() {
  if (isolations_.empty()) return kvutPrintf(allUndone);
  for (OdDbObjectId id : isolations_.back().viewports) {
    if (auto viewport = open<OdDbViewport>(id, OdDb::kForWrite, kOpenOnLockedLayer)) {
      viewport->thawLayersInViewport({isolations_.back().layer});
    }
  }
  isolations_.pop_back();
  lmutads::KvedRegenAll();
}

ANNOUNCE_COMMAND(CKvLayvpiCmd);

}  // namespace
