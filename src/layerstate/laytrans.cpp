// LAYTRANS: layers translated by a dialog; (acet-laytrans file flags) does it from a saved file.
#include "app/command.h"
#include "app/lisp_functions.h"
#include "core/path.h"
#include "core/variables.h"
#include "core/wildcards.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/lisp.h"
#include "editor/output.h"
#include "entities/entity.h"
#include "layer/layers.h"
#include "layerstate/layer_edit_dialog.h"
#include "prompts/name_lists.h"
#include "services/folders.h"
#include "windows/choice_box.h"
#include "windows/file_dialog.h"
#include "windows/list_view.h"
#include "windows/menu.h"
#include "windows/message_box.h"
#include "windows/notification.h"
#include "windows/resources.h"

namespace {

constexpr Text columns[] = {{24115, L"旧图层名"}, {24116, L"新图层名"}, {24117, L"颜色"},    {24118, L"线型"},
                            {24119, L"线宽"},     {40127, L"透明度"},   {24120, L"打印样式"}};
constexpr Text chooseDrawing{24123, L"选择图形文件"}, cantWrite{24124, L"写入/关闭文件时出错"};
constexpr Text unsaved{24125, L"对图层转换映射数据的更改尚未保存。希望执行什么操作？"};
constexpr Text saveToo{24126, L"转换并保存映射消息(&T)"}, onlyTranslate{24127, L"仅转换(&R)"};
constexpr Text unsavedTitle{24128, L"图层转换器 - 未保存更改"}, saveTitle{24136, L"保存图层映射"};
constexpr Text notADrawing{24138, L"%s 不是有效的图形。\n"};
constexpr Text usage{52247, L"用法: (acet-laytrans <文件名> [<位>])"}, error{52245, L"; 错误: "};
constexpr Text badRequest{52244, L"ADS 请求错误"}, fileNotFound{24756, L"未找到指定的文件。"};

struct SettingRow {
  int control;
  const wchar_t* name;
  bool TranslationSettings::*value;
};
constexpr SettingRow settingRows[] = {{1013, L"ColorBylayer", &TranslationSettings::colorByLayer},
                                      {1014, L"LtypeBylayer", &TranslationSettings::linetypeByLayer},
                                      {1357, L"TransparencyBylayer", &TranslationSettings::transparencyByLayer},
                                      {1015, L"TransBlocks", &TranslationSettings::inBlocks},
                                      {1002, L"WriteLog", &TranslationSettings::writesLog},
                                      {1008, L"ViewLayers", &TranslationSettings::showsChosenLayers}};

class SettingsDialog final : public CKvUiDialog {
 public:
  SettingsDialog(TranslationSettings& settings, CWnd* parent) : CKvUiDialog(703, parent), settings_(settings) {}

 private:
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    for (const SettingRow& row : settingRows) CheckDlgButton(row.control, settings_.*row.value);
    return TRUE;
  }
  void OnOK() override {
    for (const SettingRow& row : settingRows) settings_.*row.value = IsDlgButtonChecked(row.control);
    CKvUiDialog::OnOK();
  }
  TranslationSettings& settings_;
};

class LayerTranslator final : public CKvUiDialog {
 public:
  LayerTranslator();

 private:
  enum {
    kMap = 1001,
    kRemove = 1003,
    kLoad,
    kSave,
    kSettings = 1007,
    kMappings = 1009,
    kNew,
    kEdit,
    kSelect,
    kSources = 1017,
    kTargets = 1019,
    kFilter = 1022,
    kTranslate = 1033,
    kMapSame
  };
  struct Source {
    OdDbObjectId id;
    OdString name;
    bool wasOff, isMapped = false;
  };

  CListCtrl& sources() const { return item<CListCtrl>(kSources); }
  CListCtrl& targets() const { return item<CListCtrl>(kTargets); }
  CListCtrl& mappings() const { return item<CListCtrl>(kMappings); }
  Source& sourceAt(int row) { return sources_[size_t(sources().GetItemData(row))]; }
  int chosenTarget() const { return targets().GetNextItem(-1, LVIS_SELECTED); }

  BOOL OnInitDialog() override;
  void OnCancel() override;
  void fillSources(), fillTargets(), fillMappings();
  void updateButtons();
  void addMapping(Source& source, const std::shared_ptr<StandardLayer>& target);
  void map(), mapSame(), select(), load(), newLayer(), edit(), remove(), removeAll();
  bool save();
  void saveClicked() { save(); }
  void changeSettings(), translate();
  void mappingMenu(Notification& notification);
  void showChosen(), showAll();

  std::vector<Source> sources_;
  std::vector<std::shared_ptr<StandardLayer>> targets_;
  std::vector<LayerMapping> mappings_;
  TranslationSettings settings_;
  bool isSaved_ = false;
};

LayerTranslator::LayerTranslator() : CKvUiDialog(699) {
  SetDialogName(L"AcLaytrans");
  const std::pair<int, void (LayerTranslator::*)()> buttons[] = {{kMap, &LayerTranslator::map},
                                                                 {kMapSame, &LayerTranslator::mapSame},
                                                                 {kSelect, &LayerTranslator::select},
                                                                 {kLoad, &LayerTranslator::load},
                                                                 {kNew, &LayerTranslator::newLayer},
                                                                 {kEdit, &LayerTranslator::edit},
                                                                 {kRemove, &LayerTranslator::remove},
                                                                 {kSave, &LayerTranslator::saveClicked},
                                                                 {kSettings, &LayerTranslator::changeSettings},
                                                                 {kTranslate, &LayerTranslator::translate},
                                                                 {33053, &LayerTranslator::removeAll}};
  for (const auto& [id, run] : buttons) on(BN_CLICKED, id, run);
  on(LVN_ITEMCHANGED, {kSources, kTargets, kMappings}, &LayerTranslator::updateButtons);
  on(EN_CHANGE, kFilter, &LayerTranslator::updateButtons);
  on(NM_DBLCLK, {kSources, kTargets}, &LayerTranslator::map);
  on(NM_DBLCLK, kMappings, &LayerTranslator::edit);
  on(NM_RCLICK, kMappings, &LayerTranslator::mappingMenu);
}

BOOL LayerTranslator::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  for (const SettingRow& row : settingRows) {
    int value = 0;
    GetDialogData(row.name, value);
    settings_.*row.value = value != 0;
  }
  sources().InsertColumn(0, L"", 180);
  targets().InsertColumn(0, L"", 180);
  for (const Text& heading : columns) mappings().InsertColumn(int(&heading - columns), heading, 78);
  for (OdDbObjectId id : curDatabase()->getLayerTable()->newIterator()) {
    const auto layer = open<OdDbLayerTableRecord>(id);
    if (!layer->isDependent()) sources_.push_back({id, layer->getName(), layer->isOff()});
  }
  fillSources();
  if (sources().GetItemCount()) sources().SetItemState(0, LVIS_SELECTED, LVIS_SELECTED);
  updateButtons();
  return TRUE;
}

void LayerTranslator::fillSources() {
  sources().DeleteAllItems();
  for (size_t i = 0; i < sources_.size(); ++i) {
    if (!sources_[i].isMapped) sources().InsertItem(sources().GetItemCount(), sources_[i].name, -1, LPARAM(i));
  }
}

void LayerTranslator::fillTargets() {
  const int chosen = chosenTarget();
  targets().DeleteAllItems();
  for (const auto& target : targets_) targets().InsertItem(targets().GetItemCount(), target->name);
  if (!targets_.empty()) targets().SetItemState(std::max(chosen, 0), LVIS_SELECTED, LVIS_SELECTED);
}

void LayerTranslator::fillMappings() {
  CListCtrl& table = mappings();
  const int chosen = table.GetNextItem(-1, LVIS_SELECTED);
  table.DeleteAllItems();
  for (const LayerMapping& mapping : mappings_) {
    const StandardLayer& target = *mapping.target;
    const OdString texts[] = {getSymbolRecordNameChecked(mapping.source),
                              target.name,
                              target.color.colorNameForDisplay(),
                              getSymbolRecordNameChecked(target.linetype),
                              lineWeightLabel(target.lineWeight),
                              formatText(L"%d", target.transparency.percent()),
                              target.plotStyle};
    const int row = table.InsertItem(table.GetItemCount(), texts[0]);
    for (int column = 1; column < int(std::size(texts)); ++column) table.SetItemText(row, column, texts[column]);
  }
  if (chosen >= 0 && chosen < table.GetItemCount()) table.SetItemState(chosen, LVIS_SELECTED, LVIS_SELECTED);
  updateButtons();
}

void LayerTranslator::updateButtons() {
  const auto hasTarget = [&](const Source& source) {
    return !source.isMapped && std::any_of(targets_.begin(), targets_.end(),
                                           [&](auto& target) { return equalNoCase(target->name, source.name); });
  };
  EnableItems({kMap}, sources().GetSelectedCount() && chosenTarget() >= 0);
  EnableItems({kMapSame}, std::any_of(sources_.begin(), sources_.end(), hasTarget));
  EnableItems({kEdit, kRemove}, mappings().GetSelectedCount() > 0);
  EnableItems({kSave}, !mappings_.empty() && !isSaved_);
  EnableItems({kSelect}, !GetDlgItemText(kFilter).empty());
  if (settings_.showsChosenLayers) showChosen();
}

// Only the layers that are chosen or mapped are seen.
void LayerTranslator::showChosen() {
  std::unordered_set<OdDbObjectId> chosen;
  for (int row : sources().GetSelectedItems()) chosen.insert(sourceAt(row).id);
  for (int row : mappings().GetSelectedItems()) chosen.insert(mappings_[size_t(row)].source);
  for (const Source& source : sources_) {
    auto layer = open<OdDbLayerTableRecord>(source.id);
    const bool off = !chosen.count(source.id);
    if (layer && layer->isOff() != off && layer.upgradeOpen() == eOk) layer->setIsOff(off);
  }
  kvedUpdateDisplay();
}

void LayerTranslator::showAll() {
  for (const Source& source : sources_) {
    auto layer = open<OdDbLayerTableRecord>(source.id);
    if (layer && layer->isOff() != source.wasOff && layer.upgradeOpen() == eOk) layer->setIsOff(source.wasOff);
  }
}

// ---- Mappings

void LayerTranslator::addMapping(Source& source, const std::shared_ptr<StandardLayer>& target) {
  source.isMapped = true;
  mappings_.push_back({source.id, target});
  isSaved_ = false;
}

void LayerTranslator::map() {
  const std::vector<int> rows = sources().GetSelectedItems();
  const int target = chosenTarget();
  if (rows.empty() || target < 0) return;
  for (int row : rows) addMapping(sourceAt(row), targets_[size_t(target)]);
  fillSources();
  if (const int count = sources().GetItemCount()) {
    sources().SetItemState(std::min(rows[0], count - 1), LVIS_SELECTED, LVIS_SELECTED);
  }
  fillMappings();
}

void LayerTranslator::mapSame() {
  for (Source& source : sources_) {
    for (const auto& target : targets_) {
      if (!source.isMapped && equalNoCase(target->name, source.name)) addMapping(source, target);
    }
  }
  fillSources();
  fillMappings();
}

void LayerTranslator::select() {
  const OdString pattern = GetDlgItemText(kFilter);
  for (int row = 0; row < sources().GetItemCount(); ++row) {
    if (kvutWcMatchEx(sourceAt(row).name, pattern)) sources().SetItemState(row, LVIS_SELECTED, LVIS_SELECTED);
  }
  sources().SetFocus();
  updateButtons();
}

void LayerTranslator::remove() {
  const int row = mappings().GetNextItem(-1, LVIS_SELECTED);
  if (row < 0) return;
  for (Source& source : sources_) {
    if (source.id == mappings_[size_t(row)].source) source.isMapped = false;
  }
  mappings_.erase(mappings_.begin() + row);
  isSaved_ = false;
  fillSources();
  fillMappings();
}

void LayerTranslator::removeAll() {
  for (Source& source : sources_) source.isMapped = false;
  mappings_.clear();
  fillSources();
  fillMappings();
}

void LayerTranslator::mappingMenu(Notification& notification) {
  CMenu menu;
  menu.AppendMenu(kEdit, L"&Edit...");
  menu.AppendMenu(kRemove, L"&Remove");
  menu.AppendMenu(33053, L"Remove &all");
  menu.EnableMenuItem(kEdit, mappings().GetSelectedCount() > 0);
  menu.EnableMenuItem(kRemove, mappings().GetSelectedCount() > 0);
  menu.EnableMenuItem(33053, !mappings_.empty());
  CPoint point = notification.point;
  mappings().ClientToScreen(point);
  menu.TrackPopupMenu(point, this);
}

// ---- Targets

void LayerTranslator::load() {
  OdResBufList files;
  if (kvedGetFileNavDialog(chooseDrawing, {}, L"dwg;dws;dwt;dxf", L"AcLaytransFindFile", kSeveralFiles, files) !=
      RTNORM) {
    return;
  }
  for (const OdResBuf& file : files) {
    std::vector<StandardEntry> entries;
    if (!readStandard(file.text(), entries)) {
      kvutPrintf(notADrawing, file.text());
      continue;
    }
    for (const StandardEntry& entry : entries) {
      const auto isSame = [&](const auto& target) { return equalNoCase(target->name, entry.layer.name); };
      if (std::any_of(targets_.begin(), targets_.end(), isSame)) continue;
      targets_.push_back(std::make_shared<StandardLayer>(entry.layer));
      for (const OdString& name : entry.sources) {
        for (Source& source : sources_) {
          if (!source.isMapped && equalNoCase(source.name, name)) addMapping(source, targets_.back());
        }
      }
    }
  }
  fillSources();
  fillTargets();
  fillMappings();
}

void LayerTranslator::newLayer() {
  std::vector<OdString> names;
  for (const auto& target : targets_) names.push_back(target->name);
  StandardLayer first = chosenTarget() < 0 ? StandardLayer() : *targets_[size_t(chosenTarget())];
  first.name.clear();
  LayerEditDialog dialog(first, true, names, this);
  if (dialog.DoModal() != IDOK) return;
  targets_.push_back(std::make_shared<StandardLayer>(dialog.layer));
  fillTargets();
  targets().SetItemState(targets().GetItemCount() - 1, LVIS_SELECTED, LVIS_SELECTED);
  updateButtons();
}

void LayerTranslator::edit() {
  const int row = mappings().GetNextItem(-1, LVIS_SELECTED);
  if (row < 0) return;
  StandardLayer& target = *mappings_[size_t(row)].target;
  LayerEditDialog dialog(target, false, {}, this);
  if (dialog.DoModal() != IDOK) return;
  target = dialog.layer;
  isSaved_ = false;
  fillMappings();
}

// ---- What comes of it

bool LayerTranslator::save() {
  OdString name;
  lmutads::getVar(L"DWGNAME", name);
  OdResBufList files;
  if (kvedGetFileNavDialog(saveTitle, withoutExtension(name) + L".dws", L"dws;dwg", L"AcLaytransFindFile", kNewFile,
                           files) != RTNORM) {
    return false;
  }
  isSaved_ = writeStandard(files[0].text(), mappings_);
  if (!isSaved_) KvUiMessageBox(nullptr, cantWrite, MB_ICONEXCLAMATION);
  updateButtons();
  return isSaved_;
}

void LayerTranslator::changeSettings() {
  if (SettingsDialog(settings_, this).DoModal() != IDOK) return;
  for (const SettingRow& row : settingRows) SetDialogData(row.name, int(settings_.*row.value));
  settings_.showsChosenLayers ? showChosen() : showAll();
}

void LayerTranslator::translate() {
  if (!mappings_.empty() && !isSaved_) {
    CKvSelectMessageboxDlg box(this);
    box.SetWindowWidth(500);
    box.SetTitleText(unsavedTitle);
    box.SetWarnningText(unsaved);
    box.AddSelectedItem(saveToo);
    box.AddSelectedItem(onlyTranslate);
    if (box.DoModal() != IDOK) return;
    if (box.SelectResult() == 0 && !save()) return;
  }
  showAll();
  std::vector<std::pair<OdString, OdString>> translated;
  std::vector<OdString> others;
  for (const LayerMapping& mapping : mappings_) {
    translated.push_back({getSymbolRecordNameChecked(mapping.source), mapping.target->name});
  }
  for (const Source& source : sources_) {
    if (!source.isMapped) others.push_back(source.name);
  }
  translateLayers(mappings_, settings_);
  if (settings_.writesLog && !mappings_.empty()) writeTranslationLog(translated, others);
  EndDialog(IDOK);
}

void LayerTranslator::OnCancel() {
  showAll();
  CKvUiDialog::OnCancel();
}

class CKvLayTransCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"LAYTRANSCMD"; }
  int execute() override {
    LayerTranslator().DoModal();
    lmutads::KvedRegenAll();
    return RTNORM;
  }
};

ANNOUNCE_COMMAND(CKvLayTransCmd);

// ---- (acet-laytrans file [flags]): the layers keep their names and look as the file says

HostStatus lispAcetLaytrans(const OdResBufList& arguments) {
  enum Flags : int64_t { kColor = 1, kLinetype = 2, kLog = 8, kAll = 15 };
  kvedRetNil();
  OdString path;
  if (arguments.empty() || arguments[0].type != RTSTR || arguments[0].text().empty()) {
    kvutPrintf(L"\n%s\n%s%s", OdString(usage), OdString(error), OdString(badRequest));
    return RTNORM;
  }
  if (kvedFindFile(arguments[0].text(), path) != RTNORM) {
    kvutPrintf(L"\n%s%s%s", OdString(fileNotFound), OdString(error), OdString(badRequest));
    return RTNORM;
  }
  const int64_t given = arguments.size() > 1 && arguments[1].type == RTSHORT ? arguments[1].integer() : int64_t(kAll);
  const int flags = given < 0 || given > kAll ? int(kAll) : int(given);
  std::vector<StandardEntry> entries;
  if (!readStandard(path, entries)) return RTERROR;
  std::vector<LayerMapping> mappings;
  std::vector<std::pair<OdString, OdString>> translated;
  OdArray<OdString> others = ownLayerNames();
  for (const StandardEntry& entry : entries) {
    for (const OdString& name : entry.sources) {
      const OdDbObjectId source = lmutads::layerName2Id(name);
      if (source.isNull()) continue;
      auto target = std::make_shared<StandardLayer>(entry.layer);
      target->name = getSymbolRecordNameChecked(source);
      mappings.push_back({source, target});
      translated.push_back({target->name, target->name});
      others.remove(target->name);
    }
  }
  if (mappings.empty()) return RTNORM;
  TranslationSettings settings;
  settings.colorByLayer = flags & kColor, settings.linetypeByLayer = flags & kLinetype;
  restyleLayers(mappings, settings);
  if (flags & kLog) writeTranslationLog(translated, others);
  kvedRetT();
  return RTNORM;
}

ANNOUNCE(lispAcetLaytrans);

}  // namespace
