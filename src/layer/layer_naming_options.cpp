// The options of -LAYER that make, name and remove layers: Make, Set, New, Rename, TEmplate, DELete, rEconcile.
#include "core/variables.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "database/symbol_names.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "layer/layer_command.h"
#include "layer/layers.h"
#include "layer/picked_layer.h"
#include "prompts/name_lists.h"
#include "prompts/prompts.h"

static constexpr Text askMake{24863, L"\n输入新图层的名称 (成为当前图层)<%s>: "},
    askNew{24864, L"\n输入新图层的名称列表: "};
static constexpr Text askSet{24865, L"\n输入要置为当前的图层名或 <选择对象>: "};
static constexpr Text askOldName{24866, L"\n输入旧图层名: "}, askNewName{24867, L"\n输入新图层名: "};
static constexpr Text nameRefused{24958, L"\n图层名无效。"}, thisNameRefused{24961, L"\n“%s”是无效的图层名。\n"};
static constexpr Text exists{24959, L"\n图层“%s”已存在。\n"}, nameTaken{24960, L"\n图层 (名为“%s”)已存在。\n"};
static constexpr Text isFrozen{24962, L"\n图层“%s”已冻结。解冻之前不能设为当前图层。"};
static constexpr Text notFound{24963, L"\n找不到图层“%s”。"}, zeroKeepsName{24964, L"\n无法重命名图层“0”。\n"};
static constexpr Text madeCurrent{24992, L"\n图层“%s”已被置为当前。\n"};
static constexpr Text objectIsLocked{24989, L"\n该对象在锁定的图层上。\n"}, noObject{24988, L"\n未找到对象。\n"};
static constexpr Text noLayer{24990, L"\n无法确定对象的图层。\n"};

static OdDbObjectId layerNamed(const OdString& name) { return lmutads::layerName2Id(name); }

// Asks until the name is one that a layer has or can have. Empty on Enter; false when the user gave up.
static bool askValidName(const OdString& prompt, OdString& name) {
  while (askNames(prompt, name) == RTNORM) {
    if (name.empty() || isValidSymbolName(name) || layerNamed(name)) return true;
    printfTerminalLsp(nameRefused);
  }
  return false;
}

static bool refuseDependent(const OdDbLayerTableRecord& layer) {
  if (layer.isDependent()) kvutPrintf(L"\nLayer \"%s\" belongs to an external reference.\n", layer.getName());
  return layer.isDependent();
}

// A layer that is off comes on with it.
static bool makeCurrent(OdDbObjectId id) {
  auto layer = open<OdDbLayerTableRecord>(id, OdDb::kForWrite);
  if (!layer || refuseDependent(*layer)) return false;
  if (layer->isFrozen()) return printfTerminalLsp(OdString(isFrozen) + L"\n", layer->getName()), false;
  if (layer->isOff()) layer->setIsOff(false);
  return curDatabase()->setClayer(id) == eOk;
}

void layerOptionMake() {
  OdString name;
  if (!askValidName(formatText(askMake, currentLayerName()), name) || name.empty()) return;
  const OdDbObjectId existing = layerNamed(name);
  makeCurrent(existing ? existing : makeLayer(name));
}

void layerOptionSet(const LayerOptions& how) {
  OdString name;
  if (!askValidName(askSet, name)) return;
  if (!name.empty()) {
    const OdDbObjectId layer = layerNamed(name);
    if (layer.isNull()) return printfTerminalLsp(OdString(notFound) + L"\n", name);
    makeCurrent(layer);
    return;
  }
  if (!how.interactive) return;
  const auto isUnlocked = [](OdDbObjectId object) {
    return !lmutads::isObjLocked(object) || (kvedPrompt(objectIsLocked), kvedPrompt(noObject), false);
  };
  OdDbObjectId object;
  if (pickObject({{}, noObject}, isUnlocked, object) != Picked::kObject) return;
  if (isHiddenLayer(getSymbolRecordNameChecked(layerOf(object)))) return kvedPrompt(noLayer);
  if (makeCurrent(layerOf(object))) kvedPromptF(madeCurrent, currentLayerName());
}

void layerOptionNew() {
  OdString answer;
  if (askNames(askNew, answer) != RTNORM) return;
  for (const OdString& name : splitNames(answer)) {
    if (layerNamed(name)) {
      kvutPrintf(exists, name);
    } else if (!makeLayer(name)) {
      kvutPrintf(thisNameRefused, name);
    }
  }
}

void layerOptionRename() {
  OdString oldName, newName;
  OdDbObjectId layer;
  while (layer.isNull()) {
    if (!askValidName(askOldName, oldName) || oldName.empty()) return;
    if (oldName == L"0") return kvutPrintf(zeroKeepsName);
    layer = layerNamed(oldName);
    if (layer.isNull()) printfTerminalLsp(notFound, oldName);
    if (layer && refuseDependent(*open<OdDbLayerTableRecord>(layer))) layer = {};
  }
  if (!askValidName(askNewName, newName) || newName.empty()) return;
  const OdDbObjectId other = layerNamed(newName);
  if (other && other != layer) return kvedPromptF(nameTaken, newName);
  if (open<OdDbLayerTableRecord>(layer, OdDb::kForWrite)->setName(newName) != eOk)
    printfTerminalLsp(OdString(nameRefused) + L"\n");
}

// ---- From a template

static constexpr Text askTemplate{24893, L"\n输入样板图层名称: "}, askFromTemplate{24894, L"\n输入新图层的名称: "};
static constexpr Text cantAdd{24981, L"\n无法添加图层“%s”。\n"};
static constexpr Text askShowUsed{24895, L"\n是否显示使用的图层? [是(Y)/否(N)]:? <N> "};
static constexpr Text askFreezeNew{24896, L"\n是否在所有视口中冻结？[是(Y)/否(N)]:? <N> "};

void layerOptionTemplate() {
  OdString model, name;
  if (askNames(askTemplate, model) != RTNORM || !askValidName(askFromTemplate, name) || name.empty()) return;
  if (layerNamed(name)) return kvedPromptF(cantAdd, name);
  bool showUsed = false, freeze = false;
  if (getYesNoByString(askShowUsed, false, showUsed) == RTNORM && showUsed) {
    for (const ListedLayer& layer : allLayers()) {
      if (!isHiddenLayer(layer.name) && open<OdDbLayerTableRecord>(layer.id)->isInUse())
        kvutPrintf(L"\n%s", layer.name);
    }
  }
  getYesNoByString(askFreezeNew, false, freeze);
  const OdDbObjectId source = layerNamed(model);
  const OdDbObjectId made = makeLayerLike(source ? source : curDatabase()->clayer(), name);
  if (auto layer = open<OdDbLayerTableRecord>(made, OdDb::kForWrite)) layer->setVPDFLT(freeze);
}

// ---- Deleted and reconciled layers

static constexpr Text askDelete{24892, L"\n输入要删除的图层: "}, cantDelete{24980, L"\n无法删除选定的图层。\n"};
static constexpr Text askReconcile{24890, L"\n输入要进行协调的图层名称列表或 <选择对象> 或 [?]: "};
static constexpr Text unreconciledHeading{24891, L"\n未协调图层\n--------------------------\n"};
static constexpr Text noneChosen{24974, L"\n未选定未协调图层。\n"}, allReconciled{24975, L"\n图形中没有未协调图层。\n"};

void layerOptionDelete(const LayerOptions& how) {
  OdString answer;
  if (askNames(askDelete, answer) != RTNORM || (answer.empty() && !how.interactive)) return;
  OdArray<OdString> names = splitNames(answer);
  if (answer.empty() && layersOfSelection(names) == RTCAN) return;
  const ListedLayers layers = layersMatching(names);
  if (layers.isEmpty()) return tellNoMatch();
  OdDbObjectIdArray ids;
  for (const ListedLayer& layer : layers) ids.append(layer.id);
  curDatabase()->purge(ids);
  ids.remove(curDatabase()->clayer());
  ids.remove(curDatabase()->getLayerZeroId());
  std::erase_if(ids, [](OdDbObjectId id) { return open<OdDbLayerTableRecord>(id)->isDependent(); });
  if (ids.length() < layers.length() && answer != L"?") kvedPromptF(cantDelete);
  eraseLayers(ids);
}

void layerOptionReconcile(const LayerOptions& how) {
  OdDbObjectIdArray unreconciled;
  for (const ListedLayer& layer : allLayers()) {
    if (!open<OdDbLayerTableRecord>(layer.id)->isReconciled()) unreconciled.append(layer.id);
  }
  if (unreconciled.isEmpty()) return kvedPromptF(allReconciled);
  OdString answer;
  if (askNames(askReconcile, answer) != RTNORM) return kvutPrintf(noneChosen);
  if (answer == L"?" || answer == L"_?") {
    kvutPrintf(unreconciledHeading);
    for (OdDbObjectId id : unreconciled) kvutPrintf(L"\"%s\"\n", getSymbolRecordNameChecked(id));
    return;
  }
  OdArray<OdString> names = splitNames(answer);
  if (answer.empty() && how.interactive) layersOfSelection(names);
  const ListedLayers layers = layersMatching(names);
  if (layers.isEmpty() && !answer.empty()) tellNoMatch();
  bool changed = false;
  for (const ListedLayer& layer : layers) {
    if (!unreconciled.contains(layer.id)) continue;
    open<OdDbLayerTableRecord>(layer.id, OdDb::kForWrite)->setIsReconciled(true);
    changed = true;
  }
  if (!changed) kvutPrintf(noneChosen);
}
