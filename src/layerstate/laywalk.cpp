// LAYWALK: browses the layers of the drawing; only those selected in its list are shown.
#include "app/command.h"
#include "blocks/attribute.h"
#include "controls/message_dialog.h"
#include "core/translation.h"
#include "core/wildcards.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "entities/entity.h"
#include "layer/layers.h"
#include "layer/picked_layer.h"
#include "layer/walked_layers.h"
#include "layerstate/new_state_dialog.h"
#include "layerstate/saved_states.h"
#include "prompts/name_lists.h"
#include "windows/controls.h"
#include "windows/menu.h"
#include "windows/message_loop.h"
#include "windows/notification.h"

namespace {

// The plain title is for an unfiltered list. With the filter on, the second one gives the listed
// rows first and then the whole number of layers, so 5 matches among 40 layers read "Layers: 5 of
// 40".
constexpr Text titleAll{25006, L"Layer Walk - Number of layers: %d"},
    titleSome{25007, L"Layer Walk - Layers: %d of %d"};
constexpr Text changeTitle{25008, L"Layer - Layer state change"};
constexpr Text changeQuestion{25009,
                              L"Some layer states may change when the dialog box closes. What do you want to do?"};
constexpr Text changeHint{25010,
                          L"You can keep the previous layer state settings by selecting the Restore on exit option."};
constexpr Text alwaysClose{25011, L"Always close the dialog box and continue"}, goOn{25012, L"Continue"};

// Shows three counts that the caller has already computed. It holds copies, so nothing the user
// does in it reaches the walk dialog.
class InspectDialog final : public CKvUiDialog {
 public:
  InspectDialog(CWnd* parent, int layers, int selected, int objects)
      : CKvUiDialog(301, parent), layers_(layers), selected_(selected), objects_(objects) {}

 private:
  void DoDataExchange(CDataExchange& dx) override {
    DDX_Text(dx, 1096, layers_);
    DDX_Text(dx, 1098, selected_);
    DDX_Text(dx, 1092, objects_);
  }
  int layers_, selected_, objects_;
};

// A selection in the list is what drives the drawing: fill() rebuilds the rows, showSelected()
// turns the selected rows plus the held layers into visibility, and selectionChanged() runs that
// together with the current layer and the Purge button. Code that selects rows itself has to call
// one of these, since setting a selection from code sends no LBN_SELCHANGE. OnCancel() decides
// whether the new visibility stays, and the command asks isAllAsBefore() afterwards.
class LayerWalkDialog final : public CKvUiDialog {
 public:
  LayerWalkDialog() : CKvUiDialog(280) {
    SetDialogName(L"AcLayWalk");
    on(LBN_SELCHANGE, kList, &LayerWalkDialog::selectionChanged);
    on(LBN_DBLCLK, kList, &LayerWalkDialog::toggleAlwaysShown);
    on(BN_CLICKED, kFilterOn, &LayerWalkDialog::applyFilter);
    on(BN_CLICKED, kSelect, &LayerWalkDialog::selectObjects);
    on(BN_CLICKED, kPurge, &LayerWalkDialog::purge);
    on(CBN_EDITCHANGE, kFilter, &LayerWalkDialog::filterTyped);
    on(CBN_SELCHANGE, kFilter, &LayerWalkDialog::filterChosen);
    // A menu command arrives with notification code 0, the same value as BN_CLICKED, so the
    // context menu can share the button mechanism.
    for (const MenuRow& row : menuRows) on(BN_CLICKED, row.command, row.run);
  }
  // Meaningful once the dialog has closed, because OnCancel() sets isRestored_. If it is true,
  // undoing the whole command loses nothing the user wanted.
  bool isAllAsBefore() const { return isRestored_ && !hasDoneMore_; }

 private:
  enum { kFilter = 282, kList, kFilterOn, kPurge, kSelect, kRestore };
  enum Command {
    kHold = 289,
    kRelease,
    kReleaseAll,
    kSelectAll,
    kClear,
    kInvert,
    kSelectUnused,
    kSaveState,
    kInspect,
    kCopyName,
    kAddFilter,
    kRemoveFilter
  };
  struct MenuRow {
    int command;
    const wchar_t* caption;  // null for a separator
    void (LayerWalkDialog::*run)();
  };
  static const MenuRow menuRows[12];

  CListBox& list() const { return item<CListBox>(kList); }
  CComboBox& filter() const { return item<CComboBox>(kFilter); }
  // Translates a list row into its layer. With rows_ = {0, 3, 5}, row 1 is walked_.layers[3]. The
  // row must be below rowCount(), and rows_ must be current with the list box.
  WalkedLayer& at(int row) { return walked_.layers[size_t(rows_[size_t(row)])]; }
  int rowCount() const { return int(rows_.size()); }
  bool isFilterOn() const { return IsDlgButtonChecked(kFilterOn); }

  BOOL OnInitDialog() override;
  void OnContextMenu(CWnd* window, CPoint onScreen) override;
  // Enter applies the typed pattern instead of closing the dialog.
  void OnOK() override { filterEntered(); }
  void OnCancel() override;

  void fill(const std::function<bool(const WalkedLayer&)>& isSelected);
  void showSelected();
  void selectionChanged();
  void makeLastCurrent();
  void updateButtons();
  void toggleAlwaysShown();
  void applyFilter(), filterTyped(), filterChosen(), filterEntered();
  void selectObjects(), purge();

  template <class Choose>
  void selectRows(Choose isSelected) {
    // The predicate for a row runs before that row is changed, so it may still read the row's old
    // selection. The drawing is updated once, after the last row.
    for (int row = 0; row < rowCount(); ++row) list().SetSel(row, isSelected(row));
    selectionChanged();
  }
  template <class Wants>
  void hold(bool on, Wants wants) {
    // The selection is saved first because fill() empties the list box to redraw the "* " marks.
    // The predicate is asked before any row is lost, so it can query the list as well.
    std::vector<bool> selected;
    for (int row = 0; row < rowCount(); ++row) {
      selected.push_back(list().GetSel(row));
      if (wants(row)) at(row).alwaysShows = on;
    }
    int row = 0;
    // The counter matches rows to saved flags because fill() calls its predicate once for each row
    // it adds, in row order.
    fill([&](const WalkedLayer&) { return bool(selected[size_t(row++)]); });
  }
  void holdSelected() {
    hold(true, [&](int row) { return list().GetSel(row); });
  }
  // The released layers stay selected, so they remain visible until the selection changes.
  void releaseSelected() {
    hold(false, [&](int row) { return list().GetSel(row); });
  }
  void releaseAll() {
    // Covers layers that the filter leaves out too; hold() reaches listed rows only and is called
    // here to redraw them. The display must then be refreshed, since layers that were visible just
    // by being held now have to go.
    for (WalkedLayer& layer : walked_.layers) layer.alwaysShows = false;
    hold(false, [](int) { return true; });
    showSelected();
  }
  void selectAll() {
    selectRows([](int) { return true; });
  }
  void clearSelection() {
    selectRows([](int) { return false; });
  }
  void invertSelection() {  // if all are selected, keeps the focused one: otherwise nothing would be visible
    const int kept = list().GetSelCount() == rowCount() ? std::max(list().GetCaretIndex(), 0) : -1;
    selectRows([&](int row) { return row == kept || !list().GetSel(row); });
  }
  void selectUnused() {
    // Marks the rows without calling selectionChanged(), so the visible layers and the current
    // layer stay as they are while the user decides whether to purge.
    for (int row = 0; row < rowCount(); ++row) list().SetSel(row, !at(row).isInUse);
    updateButtons();
  }
  void saveAsState(), inspect(), copyName(), addFilter(), removeFilter();

  WalkedLayers walked_;
  std::vector<int> rows_;                          // indices in walked_.layers
  bool showsOthers_ = false;                       // whether the visible layers differ from those at the start
  bool isRestored_ = false, hasDoneMore_ = false;  // whether it did more than show and hide layers
  // Patterns such as "plan|*" for the external references picked in selectObjects(); they are
  // printed when the dialog closes.
  OdArray<OdString> references_;
};

const LayerWalkDialog::MenuRow LayerWalkDialog::menuRows[12] = {
    {kHold, L"&Hold selection", &LayerWalkDialog::holdSelected},
    {kRelease, L"&Release selection", &LayerWalkDialog::releaseSelected},
    {kReleaseAll, L"Release &all", &LayerWalkDialog::releaseAll},
    {kSelectAll, L"&Select all", &LayerWalkDialog::selectAll},
    {kClear, L"&Clear all", &LayerWalkDialog::clearSelection},
    {kInvert, L"&Invert selection", &LayerWalkDialog::invertSelection},
    {kSelectUnused, L"Select &unreferenced", &LayerWalkDialog::selectUnused},
    {kSaveState, L"Save &layer state...", &LayerWalkDialog::saveAsState},
    {kInspect, L"I&nspect...", &LayerWalkDialog::inspect},
    {kCopyName, L"Cop&y as filter", &LayerWalkDialog::copyName},
    {kAddFilter, L"Save current &filter", &LayerWalkDialog::addFilter},
    {kRemoveFilter, L"&Delete current filter", &LayerWalkDialog::removeFilter},
};

BOOL LayerWalkDialog::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  int restores = 0;
  GetDialogData(L"ResetOnExit", restores);
  CheckDlgButton(kRestore, restores == 1);
  OdString kept;
  // Reads Filter1, Filter2 and so on up to the first missing number, so the stored numbers must
  // have no gap. OnCancel() writes them that way.
  for (int i = 1; GetDialogData(formatText(L"Filter%d", i), kept); ++i) filter().AddString(kept);
  EnableItems({kFilterOn}, false);
  // Selects what is visible now without going through showSelected(), so merely opening the dialog
  // leaves showsOthers_ false.
  fill([](const WalkedLayer& layer) { return !layer.now.isHidden(); });
  GotoDlgCtrl(&list());
  // FALSE tells Windows that the focus has already been set, here to the list; TRUE would move it
  // to the first control.
  return FALSE;
}

// Lists the layers that match the filter, or all if it's off.
void LayerWalkDialog::fill(const std::function<bool(const WalkedLayer&)>& isSelected) {
  const OdString pattern = GetDlgItemText(kFilter).trim();
  list().ResetContent();
  rows_.clear();
  for (int i = 0; i < walked_.layers.length(); ++i) {
    const WalkedLayer& layer = walked_.layers[size_t(i)];
    // The literal comparison lets a name match itself even if it contains wildcard characters. In
    // "A#1" the # stands for a digit, so as a pattern it matches "A21" but not the layer "A#1".
    if (isFilterOn() && !kvutWcMatchEx(layer.name, pattern) && !equalNoCase(layer.name, pattern)) continue;
    rows_.push_back(i);
    list().AddString((layer.alwaysShows ? L"* " : L"  ") + layer.name);
    // The new row is taken to be the last one, so the list box must not sort; otherwise rows_ and
    // the rows would no longer correspond.
    list().SetSel(rowCount() - 1, isSelected(layer));
  }
  const int all = walked_.layers.length();
  SetWindowText(isFilterOn() ? formatText(titleSome, rowCount(), all) : formatText(titleAll, all));
  updateButtons();
}

void LayerWalkDialog::updateButtons() {
  bool canPurge = false;
  // One unused layer in the selection is enough, as purge() skips those in use.
  for (int row : list().GetSelItems()) canPurge |= !at(row).isInUse;
  EnableItems({kPurge}, canPurge);
}

void LayerWalkDialog::showSelected() {
  // Set without comparing anything and not cleared again: going back to the first selection by
  // hand still counts as a change on closing.
  showsOthers_ = true;
  // Indexed by layer, not by row. Layers that the filter leaves out therefore keep false and are
  // hidden unless they are held.
  std::vector<bool> shows(walked_.layers.size());
  for (int row : list().GetSelItems()) shows[size_t(rows_[size_t(row)])] = true;
  for (size_t i = 0; i < shows.size(); ++i) shows[i] = shows[i] || walked_.layers[i].alwaysShows;
  walked_.show(shows);
  kvedUpdateDisplay();
}

void LayerWalkDialog::selectionChanged() {
  showSelected();
  makeLastCurrent();
  updateButtons();
}

// For a layer of an external reference, makes the layer current that the reference is on.
void LayerWalkDialog::makeLastCurrent() {
  const std::vector<int> selected = list().GetSelItems();
  if (selected.empty()) return;
  const WalkedLayer& layer = at(selected.back());
  OdDbObjectId id = layer.id;
  if (const auto block = open<OdDbBlockTableRecord>(referenceBehind(*curDatabase(), layer.name))) {
    const OdDbObjectIdArray references = block->getBlockReferenceIds();
    // A reference without any insertion gives a null id, and the current layer then stays as it
    // is.
    id = references.isEmpty() ? OdDbObjectId() : layerOf(references.last());
  }
  if (id) walked_.makeCurrent(id);
}

void LayerWalkDialog::toggleAlwaysShown() {
  // The predicate flips the flag itself and returns the new value. A layer switched on is set to
  // true once more by hold(), which changes nothing; for one switched off it returns false, so
  // hold() leaves the flag cleared.
  hold(true, [&](int row) {
    if (!list().GetSel(row)) return false;
    at(row).alwaysShows = !at(row).alwaysShows;
    return at(row).alwaysShows;
  });
  showSelected();
}

// ---- Filter

void LayerWalkDialog::applyFilter() {
  // Switching the filter off lists all layers again but leaves the drawing alone. Switching it on
  // selects every match and shows the result at once.
  if (!isFilterOn()) return fill([](const WalkedLayer& layer) { return !layer.now.isHidden(); });
  fill([](const WalkedLayer&) { return true; });
  selectionChanged();
  filter().SetFocus();
  filter().SetEditSel(0, -1);  // typing replaces the pattern
}

void LayerWalkDialog::filterTyped() {
  // Reacts only when the field becomes empty; other typing waits for Enter. Clearing the check box
  // from code sends no click, hence the explicit applyFilter() below.
  if (!GetDlgItemText(kFilter).trim().empty()) return;
  EnableItems({kFilterOn}, false);
  if (!isFilterOn()) return;
  CheckDlgButton(kFilterOn, 0);
  applyFilter();
}

void LayerWalkDialog::filterEntered() {
  if (GetDlgItemText(kFilter).trim().empty()) return;
  EnableItems({kFilterOn}, true);
  CheckDlgButton(kFilterOn, 1);
  applyFilter();
}

void LayerWalkDialog::filterChosen() {
  if (filter().GetCurSel() < 0) return;
  // CBN_SELCHANGE arrives before the edit field takes over the chosen entry, so the text is copied
  // first. Otherwise filterEntered() would read the old pattern.
  SetDlgItemText(kFilter, filter().GetLBText(filter().GetCurSel()));
  filterEntered();
}

// ---- Buttons

void LayerWalkDialog::selectObjects() {
  hasDoneMore_ = true;  // the user can run transparent commands during the selection
  BeginEditorCommand();
  SelectionSet selection;
  const HostStatus status = kvedSSGet({}, selection);
  // Every path after BeginEditorCommand() has to end it, by cancelling or completing. A selection
  // that didn't succeed leaves the list untouched.
  if (status == RTCAN && !kvedManuallyInput()) return CancelEditorCommand();
  CompleteEditorCommand();
  if (status != RTNORM) return;
  std::unordered_set<OdDbObjectId> layers;
  OdArray<OdString> references;
  for (const SelectedObject& object : selection) {
    layers.insert(layerOf(object.id));
    const auto entity = open<OdDbEntity>(object.id);
    const auto block = open<OdDbBlockTableRecord>(entity ? entity->blockTableRecord() : OdDbObjectId());
    // Layers of an external reference are named after it, as in "plan|walls", so the name with the
    // bar serves as a prefix for all of them.
    if (block && block->isFromExternalReference()) references.append(block->getName() + L"|");
  }
  // The filter has to be off before fill(), or layers of the picked objects that don't match it
  // would be missing from the list.
  CheckDlgButton(kFilterOn, 0);
  EnableItems({kFilterOn}, false);
  SetDlgItemText(kFilter, L"");
  fill([&](const WalkedLayer& layer) {
    return layers.count(layer.id) || std::any_of(references.begin(), references.end(),
                                                 [&](const OdString& start) { return layer.name.starts_with(start); });
  });
  for (const OdString& start : references) references_.append(start + L"*");
  selectionChanged();
  GotoDlgCtrl(&list());
}

void LayerWalkDialog::purge() {
  // Prevents the undo on closing, which would take back the purge as well.
  hasDoneMore_ = true;
  OdDbObjectIdArray unused;
  for (int row : list().GetSelItems()) {
    if (!at(row).isInUse) unused.append(at(row).id);
  }
  walked_.purge(unused);
  // rows_ holds indices into walked_.layers, so the list is rebuilt after the purge.
  fill([](const WalkedLayer& layer) { return !layer.now.isHidden(); });
  GotoDlgCtrl(&list());
}

// ---- Context menu

void LayerWalkDialog::OnContextMenu(CWnd* over, CPoint onScreen) {
  if (over->m_hWnd != list().m_hWnd) return;
  const std::vector<int> selected = list().GetSelItems();
  const int count = int(selected.size());
  const auto isHeld = [&](int row) { return at(row).alwaysShows; };
  const int held = int(std::count_if(selected.begin(), selected.end(), isHeld));
  const auto& all = walked_.layers;
  const OdString pattern = GetDlgItemText(kFilter).trim();
  // FindStringExact() ignores case, so "a*" counts as kept if "A*" is.
  const bool isKept = filter().FindStringExact(-1, pattern) >= 0;
  CMenu menu;
  for (const MenuRow& row : menuRows) menu.AppendMenu(row.command, row.caption);
  // With three rows selected and one of them held, both Hold and Release are available.
  menu.EnableMenuItem(kHold, held < count);
  menu.EnableMenuItem(kRelease, held > 0);
  menu.EnableMenuItem(kReleaseAll, std::any_of(all.begin(), all.end(), [](auto& l) { return l.alwaysShows; }));
  menu.EnableMenuItem(kSelectAll, count < rowCount());
  for (int command : {kClear, kInvert, kSaveState, kInspect}) menu.EnableMenuItem(command, count > 0);
  menu.EnableMenuItem(kSelectUnused, std::any_of(all.begin(), all.end(), [](auto& l) { return !l.isInUse; }));
  menu.EnableMenuItem(kCopyName, count == 1);
  menu.EnableMenuItem(kAddFilter, !pattern.empty() && !isKept);
  menu.EnableMenuItem(kRemoveFilter, !pattern.empty() && isKept);
  menu.TrackPopupMenu(onScreen, this);
}

void LayerWalkDialog::saveAsState() {
  NewStateDialog dialog(NewStateDialog::kSaveListed, this);
  if (dialog.DoModal() != IDOK) return;
  // Set after the user confirms, so that cancelling the name dialog still allows the undo on
  // closing.
  hasDoneMore_ = true;
  if (!saveState(dialog.name, dialog.description, OdDbLayerStateManager::kAll)) return;
  OdDbObjectIdArray ids;
  // Takes all listed rows, selected or not; the filter thus determines which layers are added to
  // the state.
  for (int row = 0; row < rowCount(); ++row) ids.append(at(row).id);
  layerStates().addLayerStateLayers(dialog.name, ids);
}

void LayerWalkDialog::inspect() {
  std::unordered_set<OdDbObjectId> layers;
  for (int row : list().GetSelItems()) layers.insert(at(row).id);
  int objects = 0;
  forEachObject([&](const OdDbBlockTableRecord& block, const OdDbEntity& entity) {
    // Adds 1 or 0 per object. Only objects lying directly in a layout count, not those inside
    // block definitions, and attributes are left out.
    objects += block.isLayout() && layers.count(entity.layerId()) && !castTo<const OdDbAttribute>(&entity);
  });
  InspectDialog(this, walked_.layers.length(), int(layers.size()), objects).DoModal();
}

void LayerWalkDialog::copyName() {
  const std::vector<int> selected = list().GetSelItems();
  if (!selected.empty()) SetDlgItemText(kFilter, at(selected[0]).name);
}

void LayerWalkDialog::addFilter() {
  const OdString pattern = GetDlgItemText(kFilter).trim();
  // Goes into the drop-down list for now; OnCancel() stores it.
  if (!pattern.empty()) filter().AddString(pattern);
}

void LayerWalkDialog::removeFilter() {
  const int kept = filter().FindStringExact(-1, GetDlgItemText(kFilter).trim());
  if (kept >= 0) filter().DeleteString(kept);
  SetDlgItemText(kFilter, L"");
  // The empty field makes filterTyped() switch the filter off and list all layers again.
  filterTyped();
}

void LayerWalkDialog::OnCancel() {
  const bool restores = IsDlgButtonChecked(kRestore);
  int warns = 1;
  GetDialogData(L"WarnIfNoReset", warns);
  // Asks only if layers were shown or hidden, they are not to be restored, and the user hasn't
  // turned the question off. Anything but OK keeps the dialog open with nothing stored.
  if (!restores && showsOthers_ && warns) {
    CKvMessageDlg message(this);
    message.setTitle(changeTitle);
    message.addParagraph(changeQuestion);
    message.addParagraph(changeHint);
    message.setOkCaption(goOn);
    message.setShowCheckBox(true);
    message.setCheckBoxCaption(alwaysClose);
    if (message.DoModal() != IDOK) return;
    if (message.getCheckState()) SetDialogData(L"WarnIfNoReset", 0);
  }
  isRestored_ = restores || !showsOthers_;
  if (!isRestored_) walked_.keep();
  SetDialogData(L"ResetOnExit", int(restores));
  int count = 0;
  while (count < filter().GetCount()) {
    // Must be read before the next line, where ++count turns the zero-based index into the number
    // of the entry: index 0 is stored as Filter1.
    const OdString pattern = filter().GetLBText(count);
    SetDialogData(formatText(L"Filter%d", ++count), pattern);
  }
  // Removes leftovers of a longer earlier list. With 2 filters now and 4 before, it deletes
  // Filter3 and Filter4 and stops at the missing Filter5. Without this, deleted filters would
  // return the next time.
  for (; dialogKey().hasValue(formatText(L"Filter%d", ++count));)
    dialogKey().removeValue(formatText(L"Filter%d", count));
  for (const OdString& pattern : references_) kvutPrintf(L"\n%s", pattern);
  CKvUiDialog::OnCancel();
}

class CKvLayWalkCmd final : public RxCommand {
  int execute() override {
    beginUndoGroup(L"laywalk");
    // The mark is set before the dialog is constructed, so that undoBack() covers everything done
    // from then on.
    undoMark();
    LayerWalkDialog dialog;
    dialog.DoModal();
    // Drops the changes made while browsing. After a purge, a saved state or an object selection
    // it is skipped, because it would undo that work too.
    if (dialog.isAllAsBefore()) undoBack();
    return RTNORM;
  }
};

REGISTER_COMMAND(CKvLayWalkCmd);

}  // namespace
