#include "windows/tab_dialog.h"

#include "windows/window.h"

CPwUiTab::CPwUiTab() {
  onMessage(kPageLeaving, &CPwUiTab::refusesToLeave);
  onMessage(kPageShown, [this] { showPage(GetCurSel()); });
}

int CPwUiTab::AddTab(int index, std::wstring_view caption, int pageTemplate, CPwUiTabChildDialog& page) {
  auto* main = dynamic_cast<CPwUiTabMainDialog*>(GetParent());
  auto* dialog = dynamic_cast<CDialog*>(GetParent());
  if (!m_hWnd || !dialog || page.m_hWnd) return -1;
  page.main_ = main;
  page.setTemplate(pageTemplate);
  if (!page.CreateInside(dialog, {})) return -1;
  const int at = InsertItem(index, caption);
  pages_.insert(pages_.begin() + at, &page);
  if (shown_ >= at) ++shown_;
  page.window()->placeAfter(pages_.size() > 1 && at > 0 ? pages_[size_t(at) - 1]->window() : window());
  const CSize needed = page.neededSize();
  const CRect room = GetDisplayRect(), all = GetClientRect();
  dialog->makeRoom(GetDlgCtrlID(), {needed.cx + all.Width() - room.Width(), needed.cy + all.Height() - room.Height()});
  placePages();
  return at;
}

void CPwUiTab::RemoveTab(int index) {
  if (index < 0 || index >= int(pages_.size())) return;
  CPwUiTabChildDialog* page = pages_[size_t(index)];
  pages_.erase(pages_.begin() + index);
  if (shown_ == index)
    shown_ = -1;
  else if (shown_ > index)
    --shown_;
  DeleteItem(index);
  page->DestroyWindow();
  if (shown_ < 0) showPage(GetCurSel());
}

CPwUiTabChildDialog* CPwUiTab::GetTab(int index) const {
  return index >= 0 && index < int(pages_.size()) ? pages_[size_t(index)] : nullptr;
}

void CPwUiTab::placePages() const {
  CRect room = GetDisplayRect();
  const CPoint at = window()->frame.TopLeft();
  room.OffsetRect(at.x, at.y);
  // Before the dialog is shown, the layout of the pages is computed for their size; afterwards their anchors apply.
  const bool isOpen = IsWindowVisible();
  for (CPwUiTabChildDialog* page : pages_) isOpen ? page->MoveWindow(room) : page->fillPlace(room);
}

void CPwUiTab::OnSize(UINT type, int width, int height) {
  CTabCtrl::OnSize(type, width, height);
  placePages();
}

void CPwUiTab::OnMove(int x, int y) {
  CTabCtrl::OnMove(x, y);
  placePages();
}

bool CPwUiTab::refusesToLeave() {
  CPwUiTabChildDialog* page = GetTab(shown_);
  return page && !page->OnTabChanging();
}

void CPwUiTab::showPage(int index) {
  CPwUiTabChildDialog *old = GetTab(shown_), *next = GetTab(index);
  if (old == next) return;
  shown_ = next ? index : -1;
  const bool hadFocus = old && focusWindow() && focusWindow()->isInside(old->window());
  if (next) next->ShowWindow(SW_SHOW);
  if (old) old->ShowWindow(SW_HIDE);
  // Focus the first field of the new page. The next control in the dialog may be a button that letter keys would press.
  if (hadFocus && next)
    if (Window* first = nextTabStop(next->window(), nullptr, 1)) setFocus(first);
  if (old) old->OnTabActivation(false);
  if (next) next->OnTabActivation(true);
}

void CPwUiTab::SetActiveTab(int index) {
  SetCurSel(index);
  showPage(index);
}

void CPwUiTabMainDialog::StartWithTab(int index, const wchar_t* kept) {
  keptTab_ = kept;
  if (index < 0) GetDialogData(kept, index);
  SetActiveTab(std::clamp(index, 0, std::max(tab_->GetItemCount() - 1, 0)));
}

void CPwUiTabMainDialog::OnOK() {
  CPwUiTabChildDialog* refused = nullptr;
  forEachPage([&](CPwUiTabChildDialog& page) {
    if (refused) return;
    page.OnMainDialogOK();
    if (!page.ExchangeData(true)) refused = &page;
  });
  if (!refused) {
    forEachPage([](CPwUiTabChildDialog& page) { page.saveFields(); });
    if (keptTab_) SetDialogData(keptTab_, tab_->GetActiveTab());
    return CKvUiCmdDialog::OnOK();
  }
  const auto& pages = tab_->pages();
  SetActiveTab(int(std::find(pages.begin(), pages.end(), refused) - pages.begin()));
}
void CPwUiTabMainDialog::OnCancel() {
  forEachPage([](CPwUiTabChildDialog& page) { page.OnMainDialogCancel(); });
  CKvUiCmdDialog::OnCancel();
}
void CPwUiTabMainDialog::OnApply() {
  forEachPage([](CPwUiTabChildDialog& page) { page.OnMainDialogApply(); });
}
