// The options of -LAYER that switch layers: ON, OFf, Freeze, Thaw, LOck, Unlock, and the list of "?".
#include "core/units.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "editor/document.h"
#include "editor/selection.h"
#include "layer/layer_command.h"
#include "layer/layers.h"
#include "prompts/name_lists.h"
#include "prompts/prompts.h"
#include "prompts/text_table.h"
#include "windows/resources.h"

static constexpr Text askOn{24856, L"\n输入要打开的图层名列表: "}, askThaw{24862, L"\n输入要解冻的图层名列表: "};
static constexpr Text askOff{24857, L"\n输入要关闭的图层名列表或 <选择对象>: "};
static constexpr Text askFreeze{24861, L"\n输入要冻结的图层名列表或 <选择对象>: "};
static constexpr Text askLock{24859, L"\n输入要锁定的图层名列表或 <选择对象>: "};
static constexpr Text askUnlock{24860, L"\n输入要解锁的图层名列表或 <选择对象>: "};
static constexpr Text askCurrentOff{24858, L"\n确实希望关闭图层“%s”(当前图层)? <N> "};
static constexpr Text currentCantFreeze{24956, L"\n无法冻结图层“%s”。它是当前图层。\n"};
static constexpr Text staysFrozen{24985, L"\n警告: 图层“%s”已冻结。解冻之前不予显示。"};

using Change = std::function<void(OdDbLayerTableRecord&)>;

// Enter asks for objects on the layers, where that is offered. False: there is nothing to change.
static bool askLayers(const OdString& prompt, bool maySelect, ListedLayers& layers) {
  OdString answer;
  if (askNames(prompt, answer) != RTNORM || (answer.empty() && !maySelect)) return false;
  if (!answer.empty()) {
    layers = layersMatching(splitNames(answer));
    if (layers.isEmpty()) tellNoMatch();
    return !layers.isEmpty();
  }
  OdArray<OdString> names;
  layersOfSelection(names);
  for (const ListedLayer& layer : allLayers()) {
    if (names.contains(layer.name)) layers.append(layer);
  }
  return true;
}

static void change(const ListedLayers& layers, const Change& change) {
  for (const ListedLayer& layer : layers) {
    if (auto record = open<OdDbLayerTableRecord>(layer.id, OdDb::kForWrite)) change(*record);
  }
}

static void changeNamed(const Text& prompt, bool maySelect, const Change& what) {
  ListedLayers layers;
  if (askLayers(prompt, maySelect, layers)) change(layers, what);
}

void layerOptionOn() {
  bool warned = false;
  changeNamed(askOn, false, [&](OdDbLayerTableRecord& layer) {
    layer.setIsOff(false);
    if (!layer.isFrozen()) return;
    kvedPromptF(staysFrozen, layer.getName());
    warned = true;
  });
  if (warned) kvedPrompt(L"\n");
}

void layerOptionOff(const LayerOptions& how) {
  clearPickfirst();
  ListedLayers layers;
  if (!askLayers(askOff, how.interactive, layers)) return;
  const OdDbObjectId current = curDatabase()->clayer();
  const auto isCurrent = [&](const ListedLayer& layer) { return layer.id == current; };
  if (std::any_of(layers.begin(), layers.end(), isCurrent) && shortVariable(L"EXPERT") < 1) {
    bool yes = false;
    if (getYesNoByString(formatText(askCurrentOff, currentLayerName()), false, yes) != RTNORM) return;
    if (!yes) std::erase_if(layers, isCurrent);
  }
  change(layers, [](OdDbLayerTableRecord& layer) { layer.setIsOff(true); });
}

void layerOptionFreeze(const LayerOptions& how) {
  changeNamed(askFreeze, how.interactive, [](OdDbLayerTableRecord& layer) {
    if (layer.objectId() == curDatabase()->clayer()) {
      kvedPromptF(currentCantFreeze, layer.getName());
    } else if (!layer.isHidden()) {
      layer.setIsFrozen(true);
    }
  });
}

void layerOptionThaw() {
  changeNamed(askThaw, false, [](OdDbLayerTableRecord& layer) { layer.setIsFrozen(false); });
}

void layerOptionLock(const LayerOptions& how) {
  changeNamed(askLock, how.interactive, [](OdDbLayerTableRecord& layer) { layer.setIsLocked(true); });
}

void layerOptionUnlock(const LayerOptions& how) {
  changeNamed(askUnlock, how.interactive, [](OdDbLayerTableRecord& layer) { layer.setIsLocked(false); });
}

// ---- The list

static constexpr Text askToList{24854, L"\n输入要列出的图层名 <*>: "}, currentIs{24852, L"\n当前图层: %s\n"};
static constexpr Text listHeading{24855,
                                  L"\n    图层名        状态         颜色        线型      线宽       \n-------------- "
                                  L"----------- ------------ ---------- ----------\n"};
static constexpr Text fromReference{24993, L"外部依赖: \"%s\"\n"};
static constexpr Text isOn{24935, L"开"}, isOff{24936, L"关"}, isFrozen{24937, L"冻结"}, byDefault{24946, L"默认"};

static OdString colorText(const OdCmColor& color) {
  const OdString name = color.colorNameForDisplay();
  return color.isByACI() && color.colorIndex() <= 7 ? formatText(L"%d (%s)", color.colorIndex(), name) : name;
}

static OdString lineWeightText(int weight) {
  if (weight == OdDb::kLnWtByLwDefault) return byDefault;
  if (weight < 0) return {};
  return shortVariable(L"LWUNITS", 1) ? formatText(L"%.3f mm.", weight / 100.0)
                                      : formatText(L"%.3f \".", weight / 2540.0);
}

static std::vector<OdString> rowOf(const OdDbLayerTableRecord& layer) {
  const OdString flags = OdString(layer.isLocked() ? L"-L" : L"") + (layer.isPlottable() ? L"-P" : L"");
  const Text state = layer.isFrozen() ? isFrozen : layer.isOff() ? isOff : isOn;
  return {L"\"" + layer.getName() + L"\"", OdString(state), formatText(L"%-4s %s", flags, colorText(layer.color())),
          L"\"" + getSymbolRecordNameChecked(layer.linetypeObjectId()) + L"\"", lineWeightText(layer.lineWeight())};
}

void layerOptionList() {
  OdString answer;
  if (askNames(askToList, answer) != RTNORM) return;
  ListedLayers layers = layersMatching(splitNames(answer.empty() ? OdString(L"*") : answer));
  if (layers.isEmpty()) return tellNoMatch();
  std::erase_if(layers, [](const ListedLayer& layer) { return isHiddenLayer(layer.name); });
  std::sort(layers.begin(), layers.end(),
            [](const ListedLayer& a, const ListedLayer& b) { return compareForSorting(a.name, b.name) < 0; });
  std::vector<std::vector<OdString>> rows;
  for (const ListedLayer& layer : layers) rows.push_back(rowOf(*open<OdDbLayerTableRecord>(layer.id)));
  const TextTable table(listHeading, rows);
  kvutPrintf(L"%s", table.heading);
  for (size_t i = 0; i < table.lines.size(); ++i) {
    kvutPrintf(L"%s\n", table.lines[i]);
    const OdString& name = layers[i].name;
    if (name.find(L'|') != name.npos) kvutPrintf(fromReference, name.left(int(name.rfind(L'|'))));
    if (i % 5 == 4) kvutPrintf(L"\n");
  }
  kvutPrintf(currentIs, currentLayerName());
}
