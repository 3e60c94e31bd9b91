// LAYER: edits the layers of the drawing in a table. Changes are visible immediately; Cancel reverts them.
#include "app/command.h"
#include "controls/delete_key.h"
#include "core/translation.h"
#include "core/wildcards.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/styles/layer_filters.h"
#include "database/styles/layer_record.h"
#include "database/symbol_names.h"
#include "database/transactions.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input_queue.h"
#include "editor/views.h"
#include "entities/viewport.h"
#include "layer/layer_command.h"
#include "layer/layer_table.h"
#include "layer/layers.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"
#include "windows/message_box.h"
#include "windows/message_loop.h"
#include "windows/notification.h"

namespace {

constexpr Text ofReference{0, L"Layer \"%s\" belongs to an external reference and cannot be renamed."};
constexpr Text noName{0, L"\"%s\" is not a valid layer name."}, isTaken{0, L"A layer named \"%s\" already exists."};
constexpr Text askKeep{0, L"Keep the layer changes?"};
constexpr Text keepsName{0, L"Layer \"%s\" cannot be renamed."};
constexpr Text someStay{
    0, L"Layer \"0\", the current layer, layers with objects and those of external references cannot be deleted."};

class LayersDialog final : public CKvUiDialog {
 public:
  LayersDialog();

 private:
  enum Control { kList = 192, kCurrent = 1000, kNew, kRename, kDelete, kSetCurrent, kFilter, kSearch };

  void DoDataExchange(CDataExchange& exchange) override {
    CKvUiDialog::DoDataExchange(exchange);
    DDX_Control(exchange, kList, list_);
  }
  BOOL OnInitDialog() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void OnClose() override;
  void listFilters();
  void chooseFilter(OdLyLayerFilter* filter);
  void fill(const OdString& selected = currentLayerName());
  void showCurrent() { SetDlgItemText(kCurrent, translatedCaption(L"Current layer:") + L" " + list_.current); }
  int selected() { return list_.GetSelectedRow(); }
  bool isSearched(const OdString& name) const;
  void search();
  void select(int row);
  bool rename(LayerInState& layer, const OdString& name);
  bool nameNew(LayerInState& layer, const OdArray<OdString>& names);
  void makeNew(), renameSelected(), deleteSelected();
  void makeCurrent(int row);

  LayerTable list_;
  std::unique_ptr<OdLyLayerFilter> allFilters_;
  OdLyLayerFilter* filter_ = nullptr;           // the current filter
  std::vector<OdLyLayerFilter*> shownFilters_;  // in display order
  const OdDbObjectId viewport_ = worksInViewport() ? kvedGetCurViewportObjectId() : OdDbObjectId();
  OdDbObjectId new_;  // the layer that was created last
  bool isChanged_ = false;
};

// A property filter also applies the filter that contains it. A group also shows the layers of its nested groups.
bool isShownBy(const OdLyLayerFilter& filter, OdDbObjectId layer) {
  const auto shows = [&](const auto& inner) { return isShownBy(*inner, layer); };
  if (filter.isIdFilter()) return filter.filter(layer) || std::ranges::any_of(filter.getNestedFilters(), shows);
  return filter.filter(layer) && (!filter.parent() || isShownBy(*filter.parent(), layer));
}

LayersDialog::LayersDialog() : CKvUiDialog(274) {
  SetDialogName(L"Layers");
  on(BN_CLICKED, kNew, &LayersDialog::makeNew);
  on(BN_CLICKED, kRename, &LayersDialog::renameSelected);
  on(BN_CLICKED, kDelete, &LayersDialog::deleteSelected);
  on(BN_CLICKED, kSetCurrent, [this] { makeCurrent(selected()); });
  on(CBN_SELCHANGE, kFilter, [this] {
    chooseFilter(shownFilters_[size_t(item<CComboBox>(kFilter).GetCurSel())]);
    search();
  });
  on(EN_CHANGE, kSearch, &LayersDialog::search);
  on(LVN_KEYDOWN, kList, deleteKeyPresses(*this, kDelete));
  on(NM_DBLCLK, kList, [this](Notification& click) {
    if (click.subItem == LayerTable::kName) makeCurrent(click.item);
  });
}

BOOL LayersDialog::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  list_.onChange = [this](const LayerInState& layer) {
    isChanged_ = true;
    if (auto record = open<OdDbLayerTableRecord>(layer.layer, OdDb::kForWrite)) changeLayer(*record, layer);
    if (viewport_) kvedVPLayer(viewport_, {layer.layer}, !(layer.flags & LayerInState::kThisViewport));
  };
  auto names = EditedList::typed([this](LPARAM row, const OdString& text) {
    LayerInState& layer = list_.layers[size_t(row)];
    const OdArray<OdString> names = splitNames(text);
    const bool areSeveral = layer.layer == new_ && names.length() > 1;
    return areSeveral ? nameNew(layer, names) : rename(layer, OdString(text).trim());
  });
  names.onlyThisRow = names.isForF2 = true;  // a double click makes the layer current
  list_.AddColumns(names, !viewport_.isNull());
  list_.KeepWidths();
  listFilters();
  fill();
  list_.SetFocus();
  return FALSE;
}

void LayersDialog::listFilters() {
  odlyGetLayerFilterManager(curDatabase()).getFilters(allFilters_, filter_);
  const std::function<void(OdLyLayerFilter&, size_t)> add = [&](OdLyLayerFilter& filter, size_t depth) {
    item<CComboBox>(kFilter).AddString(OdString(2 * depth, L' ') + shownName(filter));
    shownFilters_.push_back(&filter);
    for (const auto& nested : filter.getNestedFilters()) add(*nested, depth + 1);
  };
  add(*allFilters_, 0);
  chooseFilter(filter_);
}

void LayersDialog::chooseFilter(OdLyLayerFilter* filter) {
  if (filter != std::exchange(filter_, filter))
    odlyGetLayerFilterManager(curDatabase()).setFilters(*allFilters_, filter);
  item<CComboBox>(kFilter).SetCurSel(int(std::ranges::find(shownFilters_, filter) - shownFilters_.begin()));
}

void LayersDialog::fill(const OdString& selected) {
  list_.layers.clear();
  const auto viewport = open<OdDbViewport>(viewport_);
  const OdDbObjectIdArray frozen = viewport ? viewport->getFrozenLayerList() : OdDbObjectIdArray();
  for (const ListedLayer& layer : allLayers())
    if (!isHiddenLayer(layer.name) && isSearched(layer.name) && isShownBy(*filter_, layer.id))
      list_.layers.push_back(currentStateOfLayer(*open<OdDbLayerTableRecord>(layer.id), frozen));
  list_.current = currentLayerName();
  list_.Fill();
  showCurrent();
  for (int row = 0; row < list_.GetItemCount(); ++row)
    if (equalNoCase(list_.LayerOf(row).layerName, selected)) select(row);
}

void LayersDialog::select(int row) { list_.SelectRow(row); }

// Matches any part of the name, or the whole name if the text contains wildcards.
bool LayersDialog::isSearched(const OdString& name) const {
  const OdString wanted = GetDlgItemText(kSearch).trim();
  if (wanted.find_first_of(L"*?#@~[") != wanted.npos) return kvutWcMatchEx(name, wanted);
  return name.lower().find(wanted.lower()) != name.npos;
}

void LayersDialog::search() { fill(selected() < 0 ? OdString() : list_.LayerOf(selected()).layerName); }

// Enter and Down in the search edit move to the list.
BOOL LayersDialog::PreTranslateMessage(MSG* message) {
  const bool isEscape = message->message == WM_KEYDOWN && message->wParam == VK_ESCAPE;
  // A label edit handles Esc itself.
  if (isEscape && !GetFocus()->SendMessage(WM_GETDLGCODE, VK_ESCAPE)) {
    OnClose();
    return TRUE;
  }
  const bool isSearching = message->message == WM_KEYDOWN && item<CEdit>(kSearch).HasFocus();
  if (!isSearching || (message->wParam != VK_RETURN && message->wParam != VK_DOWN))
    return CKvUiDialog::PreTranslateMessage(message);
  list_.SetFocus();
  if (selected() < 0) select(0);
  return TRUE;
}

// Called for Esc or the close button: asks whether to keep the changes.
void LayersDialog::OnClose() {
  const int answer = isChanged_ ? KvUiMessageBox(nullptr, askKeep, MB_YESNOCANCEL, {L"Keep", L"Discard"}) : int(IDNO);
  if (answer == IDYES) OnOK();
  if (answer == IDNO) OnCancel();
}

bool LayersDialog::rename(LayerInState& layer, const OdString& name) {
  const auto refuse = [&](const OdString& reason) {
    AfxMessageBox(reason.c_str());
    return false;
  };
  const auto other = curDatabase()->getLayerTable()->getAt(name);
  if (layer.layerName == L"0") return refuse(Text{0, L"Layer \"0\" cannot be renamed."});
  if (referenceBehind(*curDatabase(), layer.layerName)) return refuse(formatText(ofReference, layer.layerName));
  if (!isValidSymbolName(name)) return refuse(formatText(noName, name));
  if (other && other != layer.layer) return refuse(formatText(isTaken, name));
  if (open<OdDbLayerTableRecord>(layer.layer, OdDb::kForWrite)->setName(name) != eOk)
    return refuse(formatText(keepsName, layer.layerName));
  layer.layerName = name;
  isChanged_ = true;
  list_.current = currentLayerName();
  showCurrent();
  return true;
}

// If several names were typed, as in -LAYER, renames the layer to the first one and creates layers for the others.
bool LayersDialog::nameNew(LayerInState& layer, const OdArray<OdString>& names) {
  const OdDbObjectId first = layer.layer;
  if (!rename(layer, names[0])) return false;
  for (int i = 1; i < names.length(); ++i) {
    const bool isThere = curDatabase()->getLayerTable()->has(names[i]);
    if (makeLayerLike(first, names[i]).isNull())
      AfxMessageBox(formatText(isThere ? isTaken : noName, names[i]).c_str());
  }
  fill(names[0]);
  return true;
}

// Copies the properties of the selected layer and opens the label edit.
void LayersDialog::makeNew() {
  const int row = selected();
  const OdDbObjectId model = row < 0 ? curDatabase()->clayer() : list_.LayerOf(row).layer;
  OdString name;
  for (int i = 1; name.empty() || curDatabase()->getLayerTable()->has(name); ++i)
    name = formatText(Text{55216, L"Layer%d"}, i);
  new_ = makeLayerLike(model, name);
  isChanged_ = true;
  if (!isSearched(name)) SetDlgItemText(kSearch, L"");
  if (!isShownBy(*filter_, curDatabase()->getLayerTable()->getAt(name))) chooseFilter(allFilters_.get());
  fill(name);
  renameSelected();
}

void LayersDialog::renameSelected() { list_.EditCell(selected(), LayerTable::kName); }

void LayersDialog::deleteSelected() {
  const int first = selected();
  if (first < 0) return;
  OdDbObjectIdArray layers;
  for (int row : list_.GetSelectedItems()) layers.append(list_.LayerOf(row).layer);
  const int wanted = layers.length();
  curDatabase()->purge(layers);  // removes layers that are in use from `layers`
  layers.remove(curDatabase()->clayer());
  layers.remove(curDatabase()->getLayerZeroId());
  isChanged_ |= !eraseLayers(layers).empty();
  fill(L"");
  select(std::min(first, list_.GetItemCount() - 1));
  if (layers.length() < wanted) AfxMessageBox(someStay);
}

void LayersDialog::makeCurrent(int row) {
  if (row < 0 || !list_.MakeCurrent(row)) return;
  LayerInState& layer = list_.LayerOf(row);
  layer.flags &= ~LayerInState::kOff;  // the current layer is always on
  list_.onChange(layer);
  curDatabase()->setClayer(layer.layer);
  list_.Show(row);
  showCurrent();
}

class LayerCmd final : public RxCommand {
  int execute() override;
};

// Uses the command line version if called by a program or if more input is waiting.
int LayerCmd::execute() {
  if (lmutads::isCalledLispOrArx() || !kvDocManagerPtr()->curDocument()->input().empty()) return kvStartSubLayerCmd();
  Transaction transaction(curDatabase());
  if (LayersDialog().DoModal() == IDOK) transaction.end();
  return RTNORM;
}

REGISTER_COMMAND(LayerCmd);

}  // namespace
