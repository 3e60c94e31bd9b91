// The layers of one layer state, each with the properties that the state holds. A click on a property changes it for
// all selected layers.
#include "database/database.h"
#include "database/dictionary.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "database/symbol_names.h"
#include "editor/document.h"
#include "layer/layers.h"
#include "layerstate/state_dialogs.h"
#include "prompts/name_lists.h"
#include "windows/color_combo_box.h"
#include "windows/color_dialog.h"
#include "windows/edited_list.h"
#include "windows/message_box.h"
#include "windows/notification.h"
#include "windows/property_combo_boxes.h"
#include "windows/property_dialogs.h"
#include "windows/resources.h"

namespace {

constexpr Text yesText{24933, L"是"}, noText{24934, L"否"}, description{25332, L"说明"}, name{25331, L"名称"};
constexpr Text titleOf{25412, L"编辑图层状态：%s"}, cantFreezeCurrent{25333, L"不能冻结当前图层\n"};
constexpr Text addTitle{25410, L"图层状态 - 添加图层"}, closeCaption{25343, L"关闭(&C)"};
constexpr Text allAreIn{25411, L"所有图层都已包含在此图层状态中。没有可添加的图层。"};
constexpr Text isFrozen{25416, L"不能冻结当前图层"}, cantBeCurrent{25415, L"选定的图层依赖外部参照且不能设置为当前层"};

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

  void DoDataExchange(CDataExchange& exchange) override {
    CKvUiDialog::DoDataExchange(exchange);
    DDX_Control(exchange, kList, list_);
  }
  BOOL OnInitDialog() override;
  void OnOK() override;
  void fill();
  void show(int row);
  OdString textOf(const LayerInState& layer, int column) const;
  EditedList::Editor editorOf(int column);
  using Change = std::function<void(LayerInState&)>;
  EditedList::Editor asked(int column, std::function<Change(const LayerInState& clicked)> ask);
  bool putFlag(LayerInState& layer, int column, const OdString& text) const;
  bool isShownFrozen(const LayerInState& layer) const;
  void makeCurrent(Notification& notification);
  void addLayers(), removeLayers();

  const OdString state_;
  std::vector<LayerInState> layers_;
  OdString current_;
  Change change_;  // what the user has chosen last
  EditedList list_;
};

StateEditor::StateEditor(const OdString& state, CWnd* parent) : CKvUiDialog(272, parent), state_(state) {
  SetDialogName(L"LayerStatesEdit");
  on(BN_CLICKED, kAdd, &StateEditor::addLayers);
  on(BN_CLICKED, kRemove, &StateEditor::removeLayers);
  on(BN_CLICKED, kOK, &StateEditor::OnOK);
  on(BN_CLICKED, kCancel, &StateEditor::OnCancel);
  on(NM_DBLCLK, kList, &StateEditor::makeCurrent);
}

BOOL StateEditor::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  SetWindowText(formatText(titleOf, state_));
  for (int i = 0; i < int(std::size(columns)); ++i) list_.AddColumn(columns[i].heading, columns[i].width, editorOf(i));
  layerStates().getContents(state_, layers_, current_);
  fill();
  return TRUE;
}

void StateEditor::fill() {
  std::sort(layers_.begin(), layers_.end(), [](const LayerInState& a, const LayerInState& b) {
    return compareForSorting(a.layerName, b.layerName) < 0;
  });
  list_.DeleteAllItems();
  for (int row = 0; row < int(layers_.size()); ++row) {
    list_.InsertItem(row, layers_[size_t(row)].layerName, -1, row);
    show(row);
  }
}

void StateEditor::show(int row) {
  const LayerInState& layer = layers_[size_t(list_.GetItemData(row))];
  for (int column = kName; column <= kNewViewports; ++column) list_.SetItemText(row, column, textOf(layer, column));
}

// Also in the viewport of the state alone, but for the current layer.
bool StateEditor::isShownFrozen(const LayerInState& layer) const {
  const bool isCurrent = equalNoCase(layer.layerName, current_);
  return layer.flags & (LayerInState::kFrozen | (isCurrent ? 0 : LayerInState::kThisViewport));
}

OdString StateEditor::textOf(const LayerInState& layer, int column) const {
  if (column == kThawed) return isShownFrozen(layer) ? yesText : noText;
  if (columns[column].flag) {
    return ((layer.flags & columns[column].flag) != 0) == columns[column].isYesWhenSet ? yesText : noText;
  }
  switch (column) {
    case kName:
      return equalNoCase(layer.layerName, current_) ? OdString(L"* " + layer.layerName) : layer.layerName;
    case kColor:
      return colorLabel(layer.color);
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

EditedList::Editor StateEditor::editorOf(int column) {
  if (columns[column].flag) {
    return EditedList::switched(
        OdString(yesText), OdString(noText),
        [this, column](LPARAM layer, const OdString& text) { return putFlag(layers_[size_t(layer)], column, text); });
  }
  switch (column) {
    case kColor:
      return asked(column, [](const LayerInState& clicked) -> Change {
        OdCmColor color = clicked.color;
        if (!chooseColor(color, false, color)) return {};
        return [color](LayerInState& layer) { layer.color = color; };
      });
    case kLinetype:
      return asked(column, [](const LayerInState& clicked) -> Change {
        OdString name;
        OdDbObjectId linetype;
        if (!kvedLinetypeDialog(clicked.linetype, false, name, linetype)) return {};
        return [linetype](LayerInState& layer) { layer.linetype = linetype; };
      });
    case kWeight:
      return asked(column, [](const LayerInState& clicked) -> Change {
        int weight = 0;
        if (!kvedLineWeightDialog(clicked.lineWeight, false, weight)) return {};
        return [weight](LayerInState& layer) { layer.lineWeight = weight; };
      });
    case kTransparency:
      return asked(column, [this](const LayerInState& clicked) -> Change {
        OdString percent;
        if (!getDlgLayerTransparency(textOf(clicked, kTransparency), percent)) return {};
        const auto transparency = OdCmTransparency::fromPercent(int(std::wcstol(percent.c_str(), nullptr, 10)));
        return [transparency](LayerInState& layer) { layer.transparency = transparency; };
      });
    case kPlotStyle:
      if (curDatabase()->plotStyleMode()) return {};  // the colour decides
      return asked(column, [](const LayerInState& clicked) -> Change {
        OdString name;
        if (!kvedPlotstyleDialog(clicked.plotStyleName, false, name) || name.empty()) return {};
        const OdDbObjectId style = curDatabase()->getPlotStyleNameDictionary()->getAt(name);
        return [name, style](LayerInState& layer) { layer.plotStyle = style, layer.plotStyleName = name; };
      });
    default:
      return {};
  }
}

EditedList::Editor StateEditor::asked(int column, std::function<Change(const LayerInState& clicked)> ask) {
  const auto begin = [this, column, ask](const OdString& text) {
    for (int row : list_.GetSelectedItems()) {
      if (list_.GetItemText(row, column) != text) continue;
      change_ = ask(layers_[size_t(list_.GetItemData(row))]);
      return bool(change_);
    }
    return false;
  };
  return EditedList::asked(begin, [this](LPARAM layer, const OdString&) {
    change_(layers_[size_t(layer)]);
    show(list_.FindItemData(layer));
    return false;  // the row is written already
  });
}

bool StateEditor::putFlag(LayerInState& layer, int column, const OdString& text) const {
  const int flag = columns[column].flag;
  const bool on = (text == OdString(yesText)) == columns[column].isYesWhenSet;
  if (flag == LayerInState::kFrozen && on && equalNoCase(layer.layerName, current_)) {
    KvUiMessageBox(nullptr, cantFreezeCurrent);
    return false;
  }
  layer.flags = on ? layer.flags | flag : layer.flags & ~flag;
  if (flag == LayerInState::kFrozen && !on) layer.flags &= ~LayerInState::kThisViewport;
  return true;
}

void StateEditor::makeCurrent(Notification& notification) {
  if (notification.subItem != kName || notification.item < 0) return;
  const LayerInState& layer = layers_[size_t(list_.GetItemData(notification.item))];
  if (isShownFrozen(layer)) {
    KvUiMessageBox(nullptr, isFrozen);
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
  std::set<LPARAM, std::greater<>> gone;
  for (int row : list_.GetSelectedItems()) gone.insert(list_.GetItemData(row));
  for (LPARAM layer : gone) layers_.erase(layers_.begin() + layer);
  fill();
}

void StateEditor::OnOK() {
  layerStates().setContents(state_, layers_, current_);
  CKvUiDialog::OnOK();
}

}  // namespace

bool editState(const OdString& name, CWnd* parent) { return StateEditor(name, parent).DoModal() == IDOK; }
