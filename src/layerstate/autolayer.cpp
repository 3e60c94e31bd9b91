// AUTOLAYER: which commands draw on which layer.
#include "app/command.h"
#include "core/variables.h"
#include "core/wildcards.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "database/symbol_names.h"
#include "editor/document.h"
#include "layerstate/autolayer_rules.h"
#include "prompts/name_lists.h"
#include "windows/color_combo_box.h"
#include "windows/file_dialog.h"
#include "windows/host_dialog.h"
#include "windows/list_view.h"
#include "windows/message_box.h"
#include "windows/property_combo_boxes.h"

namespace {

constexpr Text columns[] = {{55211, L"命令"}, {55212, L"名称"}, {55213, L"颜色"}, {55214, L"线型"}, {55215, L"线宽"}};
constexpr Text newLayer{55216, L"图层%d"}, rulesFile{55217, L"自动图层设置"}, exportTitle{55218, L"保存自动图层设置"};
constexpr Text importTitle{55219, L"导入自动图层设置"}, commandRefused{55224, L"命令名无效。\n"};
constexpr Text commandTaken{55225, L"命令名已存在。\n"},
    nameIsEmpty{55226, L"图层名无效。\n\n图层名至少必须包含一个字符\n"};
constexpr Text nameRefused{55223, L"图层名中包含无效字符。\n\n图层名中不能有以下字符:\n"};
constexpr Text nothingToExport{55229, L"图层设置不能为空"};

class AutoLayerDialog final : public CKvUiDialog {
 public:
  AutoLayerDialog();
  bool switchesOn = false;

 private:
  enum { kRules = 55202, kNew, kDelete, kExport, kImport, kClear, kSwitch };
  enum { kCommands = 55231, kLayer, kColor, kLinetype, kLineweight };

  BOOL OnInitDialog() override;
  void DoDataExchange(CDataExchange& exchange) override;
  void fieldChanged(int id) override;
  void OnOK() override;

  CListCtrl& list() const { return item<CListCtrl>(kRules); }
  AutoLayerRule* selected() { return selection().empty() ? nullptr : &rules_[size_t(selection()[0])]; }
  std::vector<int> selection() const { return list().GetSelectedItems(); }
  void fill(const std::vector<int>& selection);
  void selectionChanged();
  void add(), remove(), clear(), exportRules(), importRules();
  void changeLayers(const std::function<void(AutoLayer&)>& change);
  std::shared_ptr<AutoLayer> layerNamed(const OdString& name, const AutoLayer& former) const;
  bool isGood(size_t rule);

  AutoLayerRules rules_ = copyOf(autoLayerRules());
  OdString commands_, layer_;
  bool isFilling_ = false;
  CKvUiTrueColorComboBox colors_;
  CKvUiLineTypeComboBox linetypes_;
  CKvUiLineWeightComboBox lineweights_;
};

AutoLayerDialog::AutoLayerDialog() : CKvUiDialog(55201) {
  SetDialogName(L"AutoLayer");
  field(kCommands, commands_);
  field(kLayer, layer_);
  field(kSwitch, switchesOn, VariableValue{L"AUTOLAYERMODE"});
  checkFieldsOnLeaving();
  on(BN_CLICKED, kNew, &AutoLayerDialog::add);
  on(BN_CLICKED, kDelete, &AutoLayerDialog::remove);
  on(BN_CLICKED, kClear, &AutoLayerDialog::clear);
  on(BN_CLICKED, kExport, &AutoLayerDialog::exportRules);
  on(BN_CLICKED, kImport, &AutoLayerDialog::importRules);
  on(LVN_ITEMCHANGED, kRules, &AutoLayerDialog::selectionChanged);
  on(CBN_SELCHANGE, kColor,
     [this] { changeLayers([this](AutoLayer& layer) { layer.color = colors_.GetCurrentItemColor(); }); });
  on(CBN_SELCHANGE, kLinetype,
     [this] { changeLayers([this](AutoLayer& layer) { layer.linetype = linetypes_.getOIDCurSel(); }); });
  on(CBN_SELCHANGE, kLineweight, [this] {
    changeLayers([this](AutoLayer& layer) { layer.lineWeight = lineweights_.GetCurrentItemLineWeight(); });
  });
}

void AutoLayerDialog::DoDataExchange(CDataExchange& exchange) {
  CKvUiDialog::DoDataExchange(exchange);
  DDX_Control(exchange, kColor, colors_);
  DDX_Control(exchange, kLinetype, linetypes_);
  DDX_Control(exchange, kLineweight, lineweights_);
}

BOOL AutoLayerDialog::OnInitDialog() {
  const BOOL result = CKvUiDialog::OnInitDialog();
  list().SetExtendedStyle(LVS_EX_FULLROWSELECT);
  const int widths[] = {100, 100, 80, 100, 80};
  for (int i = 0; i < 5; ++i) list().InsertColumn(i, columns[i], widths[i]);
  colors_.SetUseByLayer(false);
  colors_.SetUseByBlock(false);
  colors_.AddItems();
  linetypes_.SetUseByLayer(false);
  linetypes_.SetUseByBlock(false);
  linetypes_.AddItems();
  lineweights_.SetUseByLayer(false);
  lineweights_.SetUseByBlock(false);
  lineweights_.SetUseDefault(true);
  lineweights_.AddItems();
  fill({0});
  return result;
}

// The first rule that matches counts, so they keep their order.
void AutoLayerDialog::fill(const std::vector<int>& selection) {
  isFilling_ = true;
  list().DeleteAllItems();
  for (const AutoLayerRule& rule : rules_) {
    const int row = list().InsertItem(list().GetItemCount(), rule.commands);
    const OdString linetype = getSymbolRecordNameChecked(rule.layer->linetype);
    list().SetItemText(row, 1, rule.layer->name);
    list().SetItemText(row, 2, colorLabel(rule.layer->color));
    list().SetItemText(row, 3, linetype.empty() ? OdString(L"Continuous") : linetype);
    list().SetItemText(row, 4, lineWeightLabel(rule.layer->lineWeight));
  }
  for (int row : selection) {
    if (row >= 0 && row < list().GetItemCount()) list().SetItemState(row, LVIS_SELECTED, LVIS_SELECTED);
  }
  isFilling_ = false;
  selectionChanged();
}

void AutoLayerDialog::selectionChanged() {
  if (isFilling_) return;
  const AutoLayerRule* rule = selected();
  EnableItems({kDelete, kLayer, kColor, kLinetype, kLineweight}, rule != nullptr);
  EnableItems({kCommands}, selection().size() == 1);
  EnableItems({kClear}, !rules_.empty());
  commands_ = rule ? rule->commands : OdString();
  layer_ = rule ? rule->layer->name : OdString();
  showField(kCommands);
  showField(kLayer);
  if (!rule) return;
  colors_.SetCurrentColor(rule->layer->color);
  linetypes_.setCurSelByOID(rule->layer->linetype ? rule->layer->linetype : curDatabase()->getLinetypeContinuousId());
  lineweights_.SetCurSel(lineweights_.FindItemByLineWeight(rule->layer->lineWeight));
}

// ---- Changes

void AutoLayerDialog::fieldChanged(int id) {
  const std::vector<int> rows = selection();
  if (rows.empty() || id == kSwitch) return;
  if (id == kCommands) {
    rules_[size_t(rows[0])].commands = commands_;
  } else if (!layer_.empty()) {
    for (int row : rows) {
      AutoLayerRule& rule = rules_[size_t(row)];
      rule.layer = layerNamed(layer_, *rule.layer);
    }
  }
  fill(rows);
}

// One that another rule has, else a new one that looks like the layer of the drawing, or like the former one.
std::shared_ptr<AutoLayer> AutoLayerDialog::layerNamed(const OdString& name, const AutoLayer& former) const {
  for (const AutoLayerRule& rule : rules_) {
    if (equalNoCase(rule.layer->name, name)) return rule.layer;
  }
  auto layer = std::make_shared<AutoLayer>(former);
  layer->name = name;
  if (const auto drawn = open<OdDbLayerTableRecord>(curDatabase()->getLayerTable()->getAt(name))) {
    layer->color = drawn->color();
    layer->linetype = drawn->linetypeObjectId();
    layer->lineWeight = drawn->lineWeight();
  }
  return layer;
}

void AutoLayerDialog::changeLayers(const std::function<void(AutoLayer&)>& change) {
  const std::vector<int> rows = selection();
  for (int row : rows) change(*rules_[size_t(row)].layer);
  fill(rows);
}

void AutoLayerDialog::add() {
  const AutoLayerRule* like = selected();
  AutoLayerRule rule{{}, like ? like->layer : std::make_shared<AutoLayer>()};
  const auto isTaken = [this](const OdString& name) {
    return std::any_of(rules_.begin(), rules_.end(),
                       [&](const AutoLayerRule& rule) { return equalNoCase(rule.layer->name, name); });
  };
  for (int i = 1; rule.layer->name.empty(); ++i) {
    if (const OdString name = formatText(newLayer, i); !isTaken(name)) rule.layer->name = name;
  }
  rules_.push_back(rule);
  fill({int(rules_.size()) - 1});
  item<CEdit>(kCommands).SetFocus();
}

void AutoLayerDialog::remove() {
  const std::vector<int> rows = selection();
  for (auto row = rows.rbegin(); row != rows.rend(); ++row) rules_.erase(rules_.begin() + *row);
  if (!rows.empty()) fill({std::min(rows[0], int(rules_.size()) - 1)});
}

void AutoLayerDialog::clear() {
  rules_.clear();
  fill({});
}

// ---- Files

void AutoLayerDialog::exportRules() {
  if (rules_.empty()) {
    KvUiMessageBox(nullptr, nothingToExport, MB_ICONEXCLAMATION);
    return;
  }
  CKvUiNavDialog dialog(CNavFilterArray{{OdString(rulesFile), L"*.ini"}}, this);
  dialog.SetDialogCaption(exportTitle);
  dialog.SetCreatingFile(true);
  dialog.SetConfirmReplace(true);
  dialog.SetInitialFileName(L"autolayer.ini");
  if (dialog.DoModal() == IDOK) writeAutoLayerRules(rules_, dialog.GetData(0));
}

void AutoLayerDialog::importRules() {
  CKvUiNavDialog dialog(CNavFilterArray{{OdString(rulesFile), L"*.ini"}}, this);
  dialog.SetDialogCaption(importTitle);
  if (dialog.DoModal() == IDOK && readAutoLayerRules(dialog.GetData(0), *curDatabase(), rules_)) fill({0});
}

// ---- The end

bool AutoLayerDialog::isGood(size_t index) {
  const AutoLayerRule& rule = rules_[index];
  Text fault{0, L""};
  int where = kCommands;
  if (rule.commands.empty() || rule.commands.size() > 255) {
    fault = commandRefused;
  } else if (rule.layer->name.empty()) {
    fault = nameIsEmpty, where = kLayer;
  } else if (!isValidSymbolName(rule.layer->name)) {
    fault = nameRefused, where = kLayer;
  }
  // What an earlier rule takes already would never come to this one.
  for (size_t i = 0; i < index; ++i) {
    if (kvutWcMatchEx(rule.commands, rules_[i].commands)) fault = commandTaken;
  }
  if (!*fault.builtIn) return true;
  fill({int(index)});
  return refuseField(where, fault);
}

void AutoLayerDialog::OnOK() {
  if (!UpdateData(true)) return;
  for (size_t i = 0; i < rules_.size(); ++i) {
    if (!isGood(i)) return;
  }
  autoLayerRules() = rules_;
  EndDialog(IDOK);
}

class CKvAutoLayerCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"AutoLayerCmd"; }
  int execute() override {
    AutoLayerDialog dialog;
    if (dialog.DoModal() != IDOK) return RTCAN;
    lmutads::setVar(L"AUTOLAYERMODE", 0);  // switched on anew the layers of the drawing are checked
    if (dialog.switchesOn) lmutads::setVar(L"AUTOLAYERMODE", 1);
    return RTNORM;
  }
};

ANNOUNCE_COMMAND(CKvAutoLayerCmd);

}  // namespace
