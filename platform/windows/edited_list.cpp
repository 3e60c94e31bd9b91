#include "windows/edited_list.h"

#include "core/run_mode.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"
#include "windows/label_edit.h"
#include "windows/list_view_window.h"
#include "windows/menu.h"
#include "windows/message_loop.h"
#include "windows/notification.h"
#include "windows/screen.h"

static constexpr int kNames = 2;

EditedList::EditedList() : edit_(std::make_unique<LabelEdit>()) {
  on(CBN_KILLFOCUS, kNames, [this] { endNames(true); });
  on(CBN_SELENDOK, kNames, [this] { endNames(true, true); });
  reflect(LVN_COLUMNCLICK, [this](Notification& click) {
    SortByColumn(click.subItem, click.subItem != sorted_ || !ascending_);
    return false;  // let the dialog handle it too
  });
}
EditedList::~EditedList() = default;

int EditedList::AddColumn(std::wstring_view heading, int width, Editor editor, int format) {
  const int column = AddColumn(heading, width, format);
  editors_.resize(size_t(column + 1));
  if (column >= 0) editors_.back() = std::move(editor);
  return column;
}

void EditedList::SetSample(int column, std::function<void(CDC&, const CRect&, const OdString&)> sample) const {
  auto* list = Window::of<ListViewWindow>(m_hWnd);
  if (list && column >= 0 && column < GetColumnCount()) list->columns[size_t(column)].sample = std::move(sample);
}

void EditedList::SetPictures(int column, std::map<OdString, int> pictures) const {
  auto* list = Window::of<ListViewWindow>(m_hWnd);
  if (list && column >= 0 && column < GetColumnCount()) list->columns[size_t(column)].pictures = std::move(pictures);
}

void EditedList::SetColumnTip(int column, std::wstring_view tip) const {
  auto* list = Window::of<ListViewWindow>(m_hWnd);
  if (list && column >= 0 && column < GetColumnCount()) list->columns[size_t(column)].tip = tip;
}

void EditedList::MarkColumn(int column) {
  clicked_ = column;
  if (auto* list = Window::of<ListViewWindow>(m_hWnd)) {
    list->markedColumn = column;
    list->invalidate();
  }
}

// Editor kinds --------------------------------------------------------------------------------------------------------

EditedList::Editor EditedList::typed(Put put) {
  const auto begin = [](EditedList& list, int row, int column) {
    list.type(row, column, list.GetItemText(row, column));
  };
  return {begin, std::move(put), true};
}

EditedList::Editor EditedList::chosen(std::vector<OdString> choices, Put put) {
  return chosen([choices = std::move(choices)](LPARAM) { return choices; }, std::move(put));
}

EditedList::Editor EditedList::chosen(std::function<std::vector<OdString>(LPARAM row)> choices, Put put) {
  const auto begin = [choices = std::move(choices)](EditedList& list, int row, int column) {
    const std::vector<OdString> texts = choices(list.GetItemData(row));
    CMenu menu;
    for (size_t i = 0; i < texts.size(); ++i) {
      menu.AppendMenu(int(i) + 1, texts[i]);
      menu.CheckMenuItem(int(i) + 1, texts[i] == list.GetItemText(row, column));
    }
    CRect place = list.GetSubItemRect(row, column);
    list.ClientToScreen(place);
    const int chosen = menu.TrackPopupMenu({place.left, place.bottom}, nullptr);
    if (chosen > 0) list.give(row, column, texts[size_t(chosen) - 1]);
  };
  return {begin, std::move(put)};
}

EditedList::Editor EditedList::named(std::function<std::vector<OdString>()> names, Put put) {
  const auto begin = [names = std::move(names)](EditedList& list, int row, int column) {
    list.chooseName(row, column, names());
  };
  return {begin, std::move(put), true};
}

EditedList::Editor EditedList::asked(std::function<bool(OdString& text)> ask, Put put) {
  const auto begin = [ask = std::move(ask)](EditedList& list, int row, int column) {
    if (OdString text = list.GetItemText(row, column); ask(text)) list.give(row, column, text);
  };
  return {begin, std::move(put)};
}

EditedList::Editor EditedList::switched(std::wstring_view on, std::wstring_view off, Put put) {
  const auto begin = [on = OdString(on), off = OdString(off)](EditedList& list, int row, int column) {
    list.give(row, column, list.GetItemText(row, column) == on ? off : on);
  };
  return {begin, std::move(put), false, false, true};
}

// Editing cells -------------------------------------------------------------------------------------------------------

bool EditedList::hasEditor(int column) const {
  return column >= 0 && column < int(editors_.size()) && editors_[size_t(column)].begin;
}

bool EditedList::takesClicks(int column) const { return hasEditor(column) && !editors_[size_t(column)].isForF2; }

void EditedList::EditCell(int row, int column) {
  if (hasEditor(column) && row >= 0 && row < GetItemCount() && leaveCell())
    editors_[size_t(column)].begin(*this, row, column);
}

// Applies the open editor. Returns false if its text was rejected and must be corrected.
bool EditedList::leaveCell() {
  edit_->finish(true);
  endNames(true);
  return !isCellOpen();
}

bool EditedList::isCellOpen() const { return edit_->isEditing() || namedRow_ >= 0; }

// Whether to reopen the editor after a rejected value: only if the user stays in this window and isn't cancelling it.
bool EditedList::mayCorrect() const {
  Window* focus = focusWindow();
  return focus && focus->topLevel() == window()->topLevel() && focus->id != IDCANCEL;
}

void EditedList::type(int row, int column, const OdString& shown) {
  const OdString before = GetItemText(row, column);
  edit_->begin(window(), window()->revealItem(row, column), shown, [=, this](const wchar_t* text) {
    // Don't report the same rejected text again if the user leaves it unchanged.
    if (!text || before == text || (shown == text && !edit_->endedByEnter())) return;
    const bool isStaying = mayCorrect();
    const bool isTaken = give(row, column, text) || before == OdString(text).trim();
    if (!isTaken && isStaying) type(row, column, text);
  });
}

void EditedList::chooseName(int row, int column, const std::vector<OdString>& names) {
  const CRect place = window()->revealItem(row, column);
  if (!names_) {
    names_ = std::make_unique<CComboBox>();
    names_->Create(L"ComboBox", L"", WS_CHILD | CBS_DROPDOWN, place, this, kNames);
  }
  names_->ResetContent();
  for (const OdString& name : names) names_->AddString(name);
  names_->MoveWindow(place);
  showNames(row, column, GetItemText(row, column));
}

void EditedList::showNames(int row, int column, const OdString& text) {
  names_->SetWindowText(text);
  names_->ShowWindow(SW_SHOW);
  namedRow_ = row;
  namedColumn_ = column;
  names_->edit().SetFocus();
  names_->SetEditSel(0, -1);
}

void EditedList::endNames(bool accept, bool byEnter) {
  const int row = std::exchange(namedRow_, -1);
  if (row < 0) return;
  const bool hadFocus = names_->HasFocus();
  const OdString text = names_->GetWindowText().trim();
  names_->ShowWindow(SW_HIDE);
  if (hadFocus) SetFocus();
  const int column = namedColumn_;
  const OdString before = GetItemText(row, column), refused = std::exchange(refusedName_, {});
  // Don't report the same rejected text again if the user leaves it unchanged.
  if (!accept || text == before || (!refused.empty() && text == refused && !byEnter)) return;
  const bool isStaying = mayCorrect();
  if (!give(row, column, text) && isStaying) showNames(row, column, refusedName_ = text);
}

BOOL EditedList::PreTranslateMessage(MSG* message) {
  const bool isKey = message->message == WM_KEYDOWN && namedRow_ >= 0 && !names_->GetDroppedState();
  if (!isKey || (message->wParam != VK_RETURN && message->wParam != VK_ESCAPE))
    return CListCtrl::PreTranslateMessage(message);
  endNames(message->wParam == VK_RETURN, true);
  return TRUE;
}

bool EditedList::give(int row, int column, const OdString& text) {
  const Editor& editor = editors_[size_t(column)];
  std::vector<int> rows{row};
  const std::vector<int> selected = GetSelectedItems();
  if (!editor.onlyThisRow && std::find(selected.begin(), selected.end(), row) != selected.end()) rows = selected;
  bool isTaken = false;
  for (int each : rows) {
    const OdString before = GetItemText(each, column);
    SetItemText(each, column, text);
    const bool takesIt = editor.put(GetItemData(each), text);
    if (!takesIt) SetItemText(each, column, before);
    isTaken |= takesIt;
  }
  return isTaken;
}

void EditedList::OnLButtonDown(UINT flags, CPoint at) {
  int column = 0;
  const int row = HitTest(at, &column);
  const bool plain = GetKeyState(VK_CONTROL) >= 0 && GetKeyState(VK_SHIFT) >= 0;
  const bool wasSelected = row >= 0 && GetItemState(row, LVIS_SELECTED);
  if (std::exchange(isChosenByKey_, false)) MarkColumn(-1);
  clicked_ = column;
  SetFocus();
  if (isCellOpen()) return;  // its text was rejected and still has to be corrected
  if (row < 0 || !plain || !takesClicks(column)) return CListCtrl::OnLButtonDown(flags, at);
  // Keep a multiple selection, so that the edit applies to all of its rows.
  if (!wasSelected) CListCtrl::OnLButtonDown(flags, at);
  if (wasSelected || !editors_[size_t(column)].waits) EditCell(row, column);
}

// The first click has already toggled or opened the cell.
void EditedList::OnLButtonDblClk(UINT flags, CPoint at) {
  int column = 0;
  const int row = HitTest(at, &column);
  if (row < 0 || !takesClicks(column)) return CListCtrl::OnLButtonDblClk(flags, at);
  if (editors_[size_t(column)].waits && !edit_->isEditing()) EditCell(row, column);
}

void EditedList::OnKeyDown(int key) {
  if (key == VK_LEFT || key == VK_RIGHT) {
    const int step = key == VK_LEFT ? -1 : 1;
    int column = clicked_ + step;
    while (column >= 0 && column < int(editors_.size()) && !takesClicks(column)) column += step;
    if (!takesClicks(column)) return CListCtrl::OnKeyDown(key);
    isChosenByKey_ = true;
    window()->revealItem(GetNextItem(-1, LVIS_FOCUSED), column);
    return MarkColumn(column);
  }
  if ((key == VK_SPACE || key == VK_F2) && isChosenByKey_) return EditCell(GetNextItem(-1, LVIS_FOCUSED), clicked_);
  // Space toggles the only check column.
  if (key == VK_SPACE && std::ranges::count_if(editors_, &Editor::isSwitch) == 1) {
    const auto only = std::ranges::find_if(editors_, &Editor::isSwitch);
    return EditCell(GetNextItem(-1, LVIS_FOCUSED), int(only - editors_.begin()));
  }
  if (key != VK_F2) return CListCtrl::OnKeyDown(key);
  const auto opens = [](const Editor& editor) { return editor.begin && !editor.isSwitch; };
  auto at = std::ranges::find_if(editors_, &Editor::isForF2);
  const bool isFixed = at != editors_.end();
  if (!isFixed) at = std::ranges::find_if(editors_, &Editor::waits);
  if (at == editors_.end()) at = std::ranges::find_if(editors_, opens);
  if (!isFixed && hasEditor(clicked_)) at = editors_.begin() + clicked_;
  if (at != editors_.end()) EditCell(GetNextItem(-1, LVIS_FOCUSED), int(at - editors_.begin()));
}

// Sorting and column widths -------------------------------------------------------------------------------------------

// Natural order: compares numbers by value, so that "Color 9" comes before "Color 10", and the text between them like
// names.
static int compareValues(const OdString& a, const OdString& b) {
  constexpr auto digits = L"0123456789";
  const bool isBelowZero = a.find_first_of(digits) == 1 && b.find_first_of(digits) == 1 && a[0] == '-' && b[0] == '-';
  for (size_t i = 0, j = 0;;) {
    const size_t first = a.find_first_of(digits, i), second = b.find_first_of(digits, j);
    const bool haveNumbers = first != a.npos && second != b.npos;
    if (!haveNumbers || compareForSorting(a.substr(i, first - i), b.substr(j, second - j)))
      return compareForSorting(a.substr(i), b.substr(j));
    wchar_t *endA, *endB;
    const double x = std::wcstod(a.c_str() + first, &endA), y = std::wcstod(b.c_str() + second, &endB);
    if (x != y) return (x < y) != (isBelowZero && !i) ? -1 : 1;
    i = size_t(endA - a.c_str());
    j = size_t(endB - b.c_str());
  }
}

// Compares names that are numbers by value, all others in the usual order of names.
static int compareNames(const OdString& a, const OdString& b) {
  const auto isNumber = [](const OdString& text) { return text.find_first_not_of(L"0123456789.-") == text.npos; };
  return isNumber(a) && isNumber(b) ? compareValues(a, b) : compareForSorting(a, b);
}

void EditedList::SortByColumn(int column, bool ascending) {
  if (column < 0 || column >= GetColumnCount()) return;
  if (!leaveCell()) return;
  sorted_ = column;
  ascending_ = ascending;
  std::vector<OdString> texts;
  for (int row = 0; row < GetItemCount(); ++row) texts.push_back(SortedText(row, column));
  SortItemsByRow([&](int a, int b) {
    const int order = (column ? compareValues : compareNames)(texts[size_t(a)], texts[size_t(b)]);
    return ascending ? order < 0 : order > 0;
  });
  for (int i = 0; i < GetColumnCount(); ++i) GetHeaderCtrl().SetSortArrow(i, i != column ? 0 : ascending ? 1 : -1);
}

static CPwUiDialog* dialogOf(const CWnd& control) {
  for (CWnd* parent = control.GetParent(); parent; parent = parent->GetParent())
    if (auto* dialog = dynamic_cast<CPwUiDialog*>(parent)) return dialog;
  return nullptr;
}

static OdString sortedValue(const CListCtrl& list) { return formatText(L"Sorted-%d", list.GetDlgCtrlID()); }

void EditedList::KeepWidths() {
  keepsWidths_ = true;
  const CPwUiDialog* dialog = dialogOf(*this);
  if (!dialog) return;
  dialog->GetColumnSizes(*this);
  int sorted = 0;  // 1-based column number, negative if descending
  if (isInWindow() && dialog->GetDialogData(sortedValue(*this), sorted)) SortByColumn(std::abs(sorted) - 1, sorted > 0);
}

void EditedList::OnDestroy() {
  const CPwUiDialog* dialog = keepsWidths_ ? dialogOf(*this) : nullptr;
  if (dialog) dialog->SaveColumnSizes(*this);
  if (dialog && sorted_ >= 0) dialog->SetDialogData(sortedValue(*this), ascending_ ? sorted_ + 1 : -sorted_ - 1);
  CListCtrl::OnDestroy();
}
