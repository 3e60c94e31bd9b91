// The layers of one layer state, each with the properties that the state holds. A click on a property changes it for
// all selected layers.
#include "core/variables.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "database/symbol_names.h"
#include "editor/document.h"
#include "layer/layers.h"
#include "layerstate/state_dialogs.h"
#include "prompts/name_lists.h"
#include "windows/color_dialog.h"
#include "windows/list_view.h"
#include "windows/menu.h"
#include "windows/message_box.h"
#include "windows/notification.h"
#include "windows/property_combo_boxes.h"
#include "windows/resources.h"

namespace {

constexpr Text yesText{24933, L"是"}, noText{24934, L"否"}, description{25332, L"说明"}, name{25331, L"名称"};
constexpr Text titleOf{25412, L"编辑图层状态：%s"}, cantFreezeCurrent{25333, L"不能冻结当前图层\n"};
constexpr Text addTitle{25410, L"图层状态 - 添加图层"}, closeCaption{25343, L"关闭(&C)"};
constexpr Text allAreIn{25411, L"所有图层都已包含在此图层状态中。没有可添加的图层。"};
constexpr Text cantBeCurrent{25415, L"选定的图层依赖外部参照且不能设置为当前层"};

enum Column {
  kName,
  kOn,
  kThawed,
  kUnlocked,
  kColor,
  kLinetype,
  kWeight,
  kTransparency,
  kPlotStyle,
  kPlots,
  kNewViewports
};
constexpr struct {
  Text heading;
  int width;
  int flag;  // that the column switches; 0: it holds a value
  bool isYesWhenSet;
} columns[] = {{{25331, L"名称"}, 130, 0, false},
               {{28000, L"开"}, 45, LayerInState::kOff, false},
               {{25334, L"在所有视口中冻结"}, 60, LayerInState::kFrozen, true},
               {{25335, L"锁定"}, 50, LayerInState::kLocked, true},
               {{25336, L"颜色"}, 70, 0, false},
               {{25337, L"线型"}, 90, 0, false},
               {{25338, L"线宽"}, 70, 0, false},
               {{40127, L"透明度"}, 60, 0, false},
               {{25339, L"打印样式"}, 70, 0, false},
               {{25340, L"打印"}, 45, LayerInState::kPlottable, true},
               {{25341, L"新视口冻结"}, 60, LayerInState::kNewViewports, true}};

class AddLayersDialog final : public CKvUiDialog {
 public:
  AddLayersDialog(OdDbObjectIdArray candidates, CWnd* parent)
      : CKvUiDialog(341, parent), candidates_(std::move(candidates)) {}
  OdDbObjectIdArray chosen;

 private:
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    auto& table = item<CListCtrl>(192);
    table.InsertColumn(0, name, 140);
    table.InsertColumn(1, description, 140);
    for (OdDbObjectId id : candidates_) {
      const auto layer = open<OdDbLayerTableRecord>(id);
      table.SetItemText(table.InsertItem(table.GetItemCount(), layer->getName()), 1, layer->description());
    }
    return TRUE;
  }
  void OnOK() override {
    for (int row : item<CListCtrl>(192).GetSelectedItems()) chosen.append(candidates_[size_t(row)]);
    CKvUiDialog::OnOK();
  }
  const OdDbObjectIdArray candidates_;
};

class StateEditor final : public CKvUiDialog {
 public:
  StateEditor(const OdString& state, CWnd* parent);

 private:
  enum { kList = 192, kRemove = 187, kOK = 296, kCancel, kAdd };
  CListCtrl& list() const { return item<CListCtrl>(kList); }

  BOOL OnInitDialog() override;
  void OnOK() override;
  void fill();
  void show(int row);
  OdString textOf(const LayerInState& layer, int column) const;
  void clicked(Notification&notification), makeCurrent(Notification&notification);
  void toggle(int row, int column);
  int choose(const std::vector<OdString>& entries, int row, int column);
  template <class Change>
  void changeSelected(Change change) {
    for (int row : list().GetSelectedItems()) change(layers_[size_t(row)]), show(row);
  }
  void addLayers(), removeLayers();

  const OdString state_;
  std::vector<LayerInState> layers_;
  OdString current_;
};

StateEditor::StateEditor(const OdString& state, CWnd* parent) : CKvUiDialog(272, parent), state_(state) {
  SetDialogName(L"LayerStatesEdit");
  on(BN_CLICKED, kAdd, &StateEditor::addLayers);
  on(BN_CLICKED, kRemove, &StateEditor::removeLayers);
  on(BN_CLICKED, kOK, &StateEditor::OnOK);
  on(BN_CLICKED, kCancel, &StateEditor::OnCancel);
  on(NM_CLICK, kList, &StateEditor::clicked);
  on(NM_DBLCLK, kList, &StateEditor::makeCurrent);
}

BOOL StateEditor::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  SetWindowText(formatText(titleOf, state_));
  list().SetExtendedStyle(LVS_EX_FULLROWSELECT);
  for (int i = 0; i < int(std::size(columns)); ++i) list().InsertColumn(i, columns[i].heading, columns[i].width);
  layerStates().getContents(state_, layers_, current_);
  fill();
  return TRUE;
}

void StateEditor::fill() {
  std::sort(layers_.begin(), layers_.end(), [](const LayerInState& a, const LayerInState& b) {
    return compareForSorting(a.layerName, b.layerName) < 0;
  });
  list().DeleteAllItems();
  for (int row = 0; row < int(layers_.size()); ++row) {
    list().InsertItem(row, layers_[size_t(row)].layerName);
    show(row);
  }
}

void StateEditor::show(int row) {
  for (int column = kName; column <= kNewViewports; ++column) {
    list().SetItemText(row, column, textOf(layers_[size_t(row)], column));
  }
}

OdString StateEditor::textOf(const LayerInState& layer, int column) const {
  if (columns[column].flag) {
    return ((layer.flags & columns[column].flag) != 0) == columns[column].isYesWhenSet ? yesText : noText;
  }
  switch (column) {
    case kName:
      return equalNoCase(layer.layerName, current_) ? OdString(L"* " + layer.layerName) : layer.layerName;
    case kColor:
      return layer.color.colorNameForDisplay();
    case kLinetype:
      return getSymbolRecordNameChecked(layer.linetype);
    case kWeight:
      return lineWeightLabel(layer.lineWeight);
    case kTransparency:
      return formatText(L"%d", layer.transparency.value_or(OdCmTransparency()).percent());
    default:
      return curDatabase()->plotStyleMode() ? formatText(L"Color_%d", layer.color.colorIndex()) : layer.plotStyleName;
  }
}

// ---- Clicks

int StateEditor::choose(const std::vector<OdString>& entries, int row, int column) {
  CMenu menu;
  for (size_t i = 0; i < entries.size(); ++i) menu.AppendMenu(int(i) + 1, entries[i]);
  CRect cell = list().GetSubItemRect(row, column);
  list().ClientToScreen(cell);
  return menu.TrackPopupMenu({cell.left, cell.bottom}, nullptr) - 1;
}

// All selected layers take the new value of the one that was clicked.
void StateEditor::toggle(int row, int column) {
  const int flag = columns[column].flag;
  const bool on = !(layers_[size_t(row)].flags & flag);
  bool refused = false;
  changeSelected([&](LayerInState& layer) {
    const bool isCurrent = equalNoCase(layer.layerName, current_);
    if (flag == LayerInState::kFrozen && on && isCurrent) {
      refused = true;
    } else {
      layer.flags = on ? layer.flags | flag : layer.flags & ~flag;
    }
  });
  if (refused) KvUiMessageBox(nullptr, cantFreezeCurrent);
}

void StateEditor::clicked(Notification& notification) {
  const int row = notification.item, column = notification.subItem;
  if (row < 0 || row >= int(layers_.size())) return;
  if (columns[column].flag) return toggle(row, column);
  const LayerInState& clicked = layers_[size_t(row)];
  if (column == kColor) {
    OdCmColor color = clicked.color;
    if (chooseColor(color, false, color)) changeSelected([&](LayerInState& layer) { layer.color = color; });
  } else if (column == kLinetype) {
    OdDbObjectId linetype = clicked.linetype;
    const bool chosen = chooseLinetype && chooseLinetype(linetype);
    const OdString chosenName = getSymbolRecordNameChecked(linetype);
    if (!chosen || symbol::isByLayerName(chosenName) || symbol::isByBlockName(chosenName)) return;
    changeSelected([&](LayerInState& layer) { layer.linetype = linetype; });
  } else if (column == kWeight) {
    std::vector<int> weights{OdDb::kLnWtByLwDefault};
    weights.insert(weights.end(), std::begin(OdDb::lineWeights), std::end(OdDb::lineWeights));
    std::vector<OdString> labels;
    for (int weight : weights) labels.push_back(lineWeightLabel(weight));
    const int chosen = choose(labels, row, column);
    if (chosen >= 0) changeSelected([&](LayerInState& layer) { layer.lineWeight = weights[size_t(chosen)]; });
  } else if (column == kTransparency) {
    std::vector<OdString> labels;
    for (int percent = 0; percent <= 90; percent += 10) labels.push_back(formatText(L"%d", percent));
    const int chosen = choose(labels, row, column);
    if (chosen < 0) return;
    changeSelected([&](LayerInState& layer) { layer.transparency = OdCmTransparency::fromPercent(chosen * 10); });
  } else if (column == kPlotStyle && !curDatabase()->plotStyleMode()) {
    const OdArray<OdString> styles = collectPlotStyleNames();
    const int chosen = choose(styles, row, column);
    if (chosen < 0) return;
    const OdDbObjectId style = curDatabase()->getPlotStyleNameDictionary()->getAt(styles[size_t(chosen)]);
    changeSelected([&](LayerInState& layer) { layer.plotStyle = style, layer.plotStyleName = styles[size_t(chosen)]; });
  }
}

void StateEditor::makeCurrent(Notification& notification) {
  if (notification.subItem != kName || notification.item < 0) return;
  const LayerInState& layer = layers_[size_t(notification.item)];
  if (layer.flags & LayerInState::kFrozen) {
    KvUiMessageBox(nullptr, cantFreezeCurrent);
  } else if (layer.layerName.find(L'|') != layer.layerName.npos) {
    KvUiMessageBox(nullptr, cantBeCurrent);
  } else {
    current_ = layer.layerName;
    for (int row = 0; row < int(layers_.size()); ++row) show(row);
  }
}

// ---- Which layers

void StateEditor::addLayers() {
  OdDbObjectIdArray others;
  for (OdDbObjectId id : curDatabase()->getLayerTable()->newIterator()) {
    const auto isIn = [&](const LayerInState& layer) { return layer.layer == id; };
    if (std::none_of(layers_.begin(), layers_.end(), isIn)) others.append(id);
  }
  if (others.isEmpty()) {
    showMessage(this, addTitle, allAreIn, {}, closeCaption);
    return;
  }
  AddLayersDialog dialog(others, this);
  if (dialog.DoModal() != IDOK) return;
  for (OdDbObjectId id : dialog.chosen) layers_.push_back(layerAsItIs(*open<OdDbLayerTableRecord>(id)));
  fill();
}

void StateEditor::removeLayers() {
  const std::vector<int> rows = list().GetSelectedItems();
  for (auto row = rows.rbegin(); row != rows.rend(); ++row) layers_.erase(layers_.begin() + *row);
  fill();
}

void StateEditor::OnOK() {
  layerStates().setContents(state_, layers_, current_);
  CKvUiDialog::OnOK();
}

}  // namespace

bool editState(const OdString& name, CWnd* parent) { return StateEditor(name, parent).DoModal() == IDOK; }
