#include "app/command.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "editor/document.h"
#include "editor/views.h"
#include "layer/layers.h"
#include "layer/picked_layer.h"
#include "prompts/name_lists.h"
#include "prompts/prompts.h"

namespace {

constexpr Text settingsNow{21087, L"\n当前设置: 视口=%s，块嵌套级别=%s\n"};
constexpr Text askObject{21078, L"\n选择要冻结的图层上的对象或 [设置(S)/放弃(U)]: "};
constexpr Text askSettingKind{21079, L"\n输入设置类型 [视口(V)/块选择(B)]: "};
constexpr Text askNesting{21080, L"\n输入块选择嵌套级别 [块(B)/图元(E)/无(N)] <%s>: "};
constexpr Text askViewports{21081, L"\n在图纸空间视口使用 [冻结(F)/视口冻结(V)] <%s>: "};
constexpr Text nothingSelected{21082, L"\n未选择对象。\n"};
constexpr Text currentCantFreeze{21083, L"\n无法冻结图层“%s”。它是当前图层。\n"};
constexpr Text layerFrozen{21084, L"\n图层“%s”已冻结。\n"};
constexpr Text frozenInViewport{21085, L"\n图层“%s”已在该视口中冻结。\n"};
constexpr Text allUndone{21086, L"\n已放弃所有操作。\n"};
constexpr Text inViewport{21088, L"视口冻结"}, levelBlock{21089, L"块"}, levelNone{21090, L"无"};
constexpr Text askCurrent{21091, L"\n图层“%s”为当前图层，是否视口冻结它？ [是(Y)/否(N)] <否(N)>: "};
constexpr Text noneDefault{21092, L"无(N)"}, entityDefault{21093, L"图元(E)"}, blockDefault{21094, L"块(B)"};
constexpr Text freezeDefault{21095, L"冻结(F)"}, viewportDefault{21096, L"视口冻结(V)"};
constexpr Keywords options{25068, L"S O U _Settings Options Undo"};
constexpr Keywords settingKinds{25065, L"V B _Viewports Block"};
constexpr Keywords nestingWords{25066, L"B E N _ Block Entity None"};
constexpr Keywords viewportWords{25067, L"F V _ Freeze Vpfreeze"};

constexpr LayerToolSetting nesting{L"FRZ_BlockNesting", 2, kInBlock, kInBlock};
constexpr LayerToolSetting inThisViewport{L"FRZ_Vpfreeze", 1, 1, 1};

class CKvLayfrzCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"LAYFRZCMD"; }
  int execute() override;
  bool takeOption();
  bool freezeLayerOf(OdDbObjectId object);
  void undo();

  struct Frozen {
    OdDbObjectId layer, viewport;  // null: everywhere
  };
  std::vector<Frozen> frozen_;
};

bool setFrozen(OdDbObjectId layer, OdDbObjectId viewport, bool frozen) {
  if (viewport) return kvedVPLayer(viewport, {layer}, !frozen) == RTNORM;
  auto record = open<OdDbLayerTableRecord>(layer, OdDb::kForWrite);
  return record && record->setIsFrozen(frozen) == eOk;
}

HostStatus askBlockNesting() {
  return askSetting(nesting, askNesting, nestingWords, {kInBlock, kInnermost, kOutermost},
                    {noneDefault, blockDefault, entityDefault});
}

int CKvLayfrzCmd::execute() {
  const OdString levels[] = {levelNone, levelBlock, L"Entity"};
  kvutPrintf(settingsNow, inThisViewport.get() ? OdString(inViewport) : OdString(L"Off"), levels[nesting.get()]);
  pickObjectsForLayer(
      {askObject, options, nesting, nothingSelected}, [&](OdDbObjectId object) { return freezeLayerOf(object); },
      [&] { return takeOption(); });
  return RTCAN;
}

// False: the command ends.
bool CKvLayfrzCmd::takeOption() {
  enum Option { kSettings = 1, kOptions, kUndo };
  switch (chosenKeyword(options)) {
    case kUndo:
      undo();
      return true;
    case kOptions:
      return askBlockNesting() != RTCAN;
    case kSettings: {
      kvedInitGet(0, settingKinds);
      OdString word;
      const HostStatus status = kvedGetKword(askSettingKind, word);
      if (status != RTNORM) return status != RTCAN;
      if (word == L"Block") return askBlockNesting() != RTCAN;
      return askSetting(inThisViewport, askViewports, viewportWords, {0, 1}, {freezeDefault, viewportDefault}) != RTCAN;
    }
  }
  return true;
}

bool CKvLayfrzCmd::freezeLayerOf(OdDbObjectId object) {
  const OdDbObjectId layer = layerOf(object);
  if (layer.isNull()) return false;
  const OdString name = getSymbolRecordNameChecked(layer);
  const OdDbObjectId viewport =
      worksInViewport() && inThisViewport.get() ? kvedGetCurViewportObjectId() : OdDbObjectId();
  if (layer == curDatabase()->clayer()) {
    if (!viewport) return kvutPrintf(currentCantFreeze, name), true;
    bool yes = false;
    if (askYesNo(formatText(askCurrent, name), false, yes) != RTNORM) return false;
    if (!yes) return true;
  }
  if (!setFrozen(layer, viewport, true)) return false;
  frozen_.push_back({layer, viewport});
  kvutPrintf(viewport ? frozenInViewport : layerFrozen, name);
  return true;
}

void CKvLayfrzCmd::undo() {
  if (frozen_.empty()) return kvutPrintf(allUndone);
  setFrozen(frozen_.back().layer, frozen_.back().viewport, false);
  frozen_.pop_back();
  lmutads::KvedRegenAll();
}

ANNOUNCE_COMMAND(CKvLayfrzCmd);

}  // namespace
