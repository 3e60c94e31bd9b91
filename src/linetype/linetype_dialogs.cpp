#include "linetype/linetype_dialogs.h"

#include "app/module_part.h"
#include "app/remembered.h"
#include "controls/command_file_dialog.h"
#include "controls/delete_key.h"
#include "controls/lineweight_list.h"
#include "core/displayed_path.h"
#include "core/short_list.h"
#include "core/translation.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/styles/linetype_file.h"
#include "database/symbol_names.h"
#include "editor/document.h"
#include "editor/output.h"
#include "linetype/loaded_linetypes.h"
#include "prompts/name_lists.h"
#include "services/folders.h"
#include "windows/controls.h"
#include "windows/list_view.h"
#include "windows/message_box.h"
#include "windows/notification.h"
#include "windows/property_combo_boxes.h"

namespace {

// ---- Loading from a file

class LoadLinetypesDialog final : public CKvUiDialog {
 public:
  explicit LoadLinetypesDialog(CWnd* parent) : CKvUiDialog(70111, parent) {
    on(BN_CLICKED, 10, &LoadLinetypesDialog::chooseFile);
    on(LVN_ITEMCHANGED, 12, [this] { EnableItems({IDOK}, item<CListCtrl>(12).GetSelectedCount() > 0); });
    on(NM_DBLCLK, 12, [this] { OnOK(); });
  }
  OdDbObjectId loaded;  // the first loaded linetype

 private:
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    auto& table = item<CListCtrl>(12);
    table.AddColumn(translatedCaption(L"Linetype"), 140);
    table.AddColumn(translatedCaption(L"Description"), 310);
    EnableItems({IDOK}, false);
    if (const OdString path = standardFile(L".lin"); fileExists(path)) show(path);
    table.SetFocus();
    return FALSE;
  }

  void show(const OdString& path) {
    definitions_.clear();
    path_ = path;
    SetDlgItemText(11, displayedPath(path));
    auto& table = item<CListCtrl>(12);
    table.DeleteAllItems();
    EnableItems({IDOK}, false);
    readLinetypeFile(path, definitions_);
    for (const LinetypeDefinition& definition : definitions_) table.AddRow({definition.name, definition.description});
  }

  void chooseFile() {
    CKvUiCmdNavDialog dialog(CNavFilterArray{{L"Linetype", L"*.lin"}}, this);
    dialog.SetInitialFileName(path_);
    if (dialog.DoModal() != IDOK) return;
    show(dialog.GetData(0));
    item<CListCtrl>(12).SetFocus();
  }

  void OnOK() override {
    OdString faults;
    std::set<OdString> there;
    const auto isThere = [](const OdString& name) {
      return curDatabase()->getSymbolTable(curDatabase()->getLinetypeTableId())->has(name);
    };
    for (int row : item<CListCtrl>(12).GetSelectedItems())
      if (const OdString& name = definitions_[size_t(row)].name; isThere(name)) there.insert(name);
    const Text replace{
        0, L"These linetypes already exist in the drawing: %s. Replace them with the definitions from the file?"};
    const bool replaces = there.empty() || KvUiMessageBox(nullptr, formatText(replace, wholeList(there)).c_str(),
                                                          MB_ICONQUESTION | MB_YESNO, {L"Replace", L"Keep"}) == IDYES;
    for (int row : item<CListCtrl>(12).GetSelectedItems()) {
      const LinetypeDefinition& definition = definitions_[size_t(row)];
      const OdString fault = replaces || !isThere(definition.name) ? loadLinetype(definition) : OdString();
      if (!fault.empty()) faults += fault + L"\n";
      if (loaded.isNull()) loaded = loadedLinetype(definition.name);
    }
    if (!faults.empty()) KvUiMessageBox(nullptr, faults.c_str(), MB_ICONEXCLAMATION);
    CKvUiDialog::OnOK();
  }

  std::vector<LinetypeDefinition> definitions_;
  OdString path_;
};

// ---- Linetype manager, without linetypes of external references

constexpr Text badScale{0, L"The scale must be greater than 0."};
constexpr Text badName{0, L"This linetype name is not valid or already in use."};
constexpr Text isNeeded{0, L"The linetype cannot be deleted because it is in use, current or built in."};

class LinetypeManager final : public CKvUiDialog {
 public:
  explicit LinetypeManager(bool chooses, bool byLayerAndBlock = true)
      : CKvUiDialog(70110), chooses_(chooses), byLayerAndBlock_(byLayerAndBlock) {
    SetDialogName(L"LinetypeManager");
    on(BN_CLICKED, 10, &LinetypeManager::load);
    on(BN_CLICKED, 11, &LinetypeManager::erase);
    on(BN_CLICKED, 12, &LinetypeManager::makeCurrent);
    on(LVN_ITEMCHANGED, 14, &LinetypeManager::showDetails);
    on(LVN_KEYDOWN, 14, deleteKeyPresses(*this, 11));
    on(NM_DBLCLK, 14, [this] { chooses_ ? OnOK() : makeCurrent(); });
    on(EN_KILLFOCUS, {15, 16}, [this] {
      if (HasFocus() && !item<CButton>(IDCANCEL).HasFocus()) takeDetails();
    });
    const auto isPositive = [](double scale) { return scale > 0; };
    field(17, scaleOfAll_, number().where(isPositive), badScale, VariableValue{L"LTSCALE"});
    field(18, scaleOfNew_, number().where(isPositive), badScale, VariableValue{L"CELTSCALE"});
  }
  OdDbObjectId current;

 private:
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    auto& table = item<CListCtrl>(14);
    table.AddColumn(translatedCaption(L"Linetype"), 140);
    table.AddColumn(translatedCaption(L"Description"), 310);
    constexpr int currentOnes[] = {12, 13, 19};
    if (chooses_) {
      SetWindowText(translatedCaption(L"Select Linetype"));
      FoldItems(currentOnes, true);
    }
    if (current.isNull()) current = curDatabase()->celtype();
    EnableItems({17, 18}, !chooses_);
    fill(current);
    table.SetFocus();
    return FALSE;
  }

  void fill(OdDbObjectId marked) {
    auto& table = item<CListCtrl>(14);
    table.DeleteAllItems();
    ids_.clear();
    auto linetypes = getLinetypeNameList();
    std::ranges::sort(linetypes, SortsBefore(), &NamedItem::name);
    for (const NamedItem& linetype : linetypes) {
      if (referenceBehind(*curDatabase(), linetype.name)) continue;
      if (!byLayerAndBlock_ && (symbol::isByLayerName(linetype.name) || symbol::isByBlockName(linetype.name))) continue;
      const int row = table.AddRow({linetype.name, open<OdDbLinetypeTableRecord>(linetype.id)->comments()});
      ids_.append(linetype.id);
      if (linetype.id != marked) continue;
      table.SetItemState(row, LVIS_SELECTED, LVIS_SELECTED);
      table.EnsureVisible(row);
    }
    SetDlgItemText(13, nameOfObject(current));
    showDetails();
  }

  OdDbObjectId selected() const {
    const int row = item<CListCtrl>(14).GetSelectedRow();
    return row < 0 ? OdDbObjectId() : ids_[size_t(row)];
  }

  static bool isFixed(OdDbObjectId id) {
    const OdString name = nameOfObject(id);
    return name.empty() || symbol::isByLayerName(name) || symbol::isByBlockName(name) || symbol::isContinuousName(name);
  }

  void showDetails() {
    const auto linetype = open<OdDbLinetypeTableRecord>(selected());
    SetDlgItemText(15, linetype ? linetype->getName() : OdString());
    SetDlgItemText(16, linetype ? linetype->comments() : OdString());
    EnableItems({11, 15, 16}, !isFixed(selected()));
    EnableItems({12}, bool(linetype));
  }

  bool takeDetails() {
    auto linetype = open<OdDbLinetypeTableRecord>(selected(), OdDb::kForWrite);
    if (!linetype || isFixed(linetype->objectId())) return true;
    const OdString name = GetDlgItemText(15).trim(), description = GetDlgItemText(16);
    if (name == linetype->getName() && description == linetype->comments()) return true;
    if (name != linetype->getName() && (!isValidSymbolName(name) || linetype->setName(name) != eOk))
      return refuseField(15, badName);
    linetype->setComments(description);
    item<CListCtrl>(14).SetRow(ids_.find(linetype->objectId()), {linetype->getName(), description});
    return true;
  }

  void load() {
    LoadLinetypesDialog dialog(this);
    if (dialog.DoModal() != IDOK) return;
    fill(dialog.loaded.isNull() ? current : dialog.loaded);
    item<CListCtrl>(14).SetFocus();
  }

  void erase() {
    OdDbObjectIdArray unused{selected()};
    curDatabase()->purge(unused);
    if (isFixed(selected()) || selected() == current || unused.isEmpty()) {
      KvUiMessageBox(nullptr, isNeeded, MB_ICONEXCLAMATION);
      return;
    }
    open<OdDbLinetypeTableRecord>(selected(), OdDb::kForWrite)->erase();
    fill(current);
  }

  void makeCurrent() {
    if (selected().isNull()) return;
    current = selected();
    if (!chooses_) curDatabase()->setCeltype(current);
    SetDlgItemText(13, nameOfObject(current));
  }

  void OnOK() override {
    if (!takeDetails()) return;
    if (chooses_) makeCurrent();
    CKvUiDialog::OnOK();
    if (hasEnded() && !chooses_) kvedPostRegen(kRegenEverything);
  }

  const bool chooses_, byLayerAndBlock_;
  double scaleOfAll_ = 1, scaleOfNew_ = 1;
  OdDbObjectIdArray ids_;
};

// ---- Lineweights

// Thickness of the lines shown in the list.
constexpr Remembered<double> lastScale{L"LineweightDisplayScale", 4.0};

class LineweightSettings final : public CKvUiDialog {
 public:
  LineweightSettings() : CKvUiDialog(70112) {
    on(BN_CLICKED, {11, 12}, &LineweightSettings::changeUnit);
    on(LBN_SELCHANGE, 10, &LineweightSettings::showCurrent);
  }

 private:
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    unit_ = shortVariable(L"LWUNITS");
    weights_ = {OdDb::kLnWtByLayer, OdDb::kLnWtByBlock, OdDb::kLnWtByLwDefault};
    weights_.insert(weights_.end(), std::begin(OdDb::lineWeights), std::end(OdDb::lineWeights));
    CheckRadioButton(11, 12, unit_ ? 11 : 12);
    CheckDlgButton(13, shortVariable(L"LWDISPLAY"));
    list_.SubclassDlgItem(10, this);
    item<CSliderCtrl>(16).SetRange(1, mostScale);
    item<CSliderCtrl>(16).SetPos(int(lastScale.get()));
    fill(weights_.find(shortVariable(L"CELWEIGHT")), weights_.find(shortVariable(L"LWDEFAULT")) - 3);
    return TRUE;
  }

  void OnHScroll(int, int, CWnd*) override {
    lastScale.set(item<CSliderCtrl>(16).GetPos());
    list_.displayScale = lastScale.get();
    list_.Invalidate();
  }

  void fill(int selected, int usual) {
    const TemporaryVariable shown(L"LWUNITS", unit_);
    auto& defaults = item<CComboBox>(14);
    list_.metricUnits = unit_;
    list_.displayScale = lastScale.get();
    list_.ResetContent();
    defaults.ResetContent();
    for (int weight : weights_) {
      list_.SetItemData(list_.AddString(lineWeightLabel(weight)), weight);
      if (weight >= 0) defaults.AddString(lineWeightLabel(weight));
    }
    list_.setDefaultLineweight(shortVariable(L"LWDEFAULT"));
    list_.SetCurSel(selected);
    defaults.SetCurSel(usual);
    showCurrent();
  }

  void changeUnit() {
    unit_ = IsDlgButtonChecked(11) ? 1 : 0;
    fill(list_.GetCurSel(), item<CComboBox>(14).GetCurSel());
  }
  void showCurrent() {
    const OdString weight = list_.GetText(std::max(list_.GetCurSel(), 0));
    SetDlgItemText(15, translatedCaption(L"Current lineweight:") + L" " + weight);
  }

  void OnOK() override {
    lmutads::setVar(L"LWUNITS", unit_);
    lmutads::setVar(L"LWDISPLAY", IsDlgButtonChecked(13));
    const int selected = list_.GetCurSel(), usual = item<CComboBox>(14).GetCurSel();
    if (selected >= 0) lmutads::setVar(L"CELWEIGHT", weights_[size_t(selected)]);
    if (usual >= 0) lmutads::setVar(L"LWDEFAULT", weights_[size_t(usual) + 3]);
    CKvUiDialog::OnOK();
  }

  static constexpr int mostScale = 20;
  CKvLWListBox list_;
  int unit_ = 1;
  OdArray<int> weights_;
};

bool letUserChoose(OdDbObjectId& linetype, bool byLayerAndBlock) {
  LinetypeManager dialog(true, byLayerAndBlock);
  dialog.current = linetype;
  if (dialog.DoModal() != IDOK) return false;
  linetype = dialog.current;
  return true;
}

class LinetypeChooser final : public ModulePart {
 public:
  LinetypeChooser() { chooseLinetype = letUserChoose; }
  ~LinetypeChooser() override { chooseLinetype = nullptr; }
};
REGISTER_PART(LinetypeChooser);

}  // namespace

bool showLinetypeManager() { return LinetypeManager(false).DoModal() == IDOK; }
void showLineweightSettings() { LineweightSettings().DoModal(); }
