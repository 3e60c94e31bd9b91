#include "windows/property_sheet.h"

#include "core/scoped_value.h"
#include "windows/controls.h"
#include "windows/dialog_template.h"
#include "windows/window.h"

namespace {
constexpr int tabsId = 12320;  // tab control that contains the pages
}

void CPropertyPage::OnOK() {
  if (!sheet_) CPwUiDialog::OnOK();
}
void CPropertyPage::OnCancel() {
  if (!sheet_) CPwUiDialog::OnCancel();
}

CPropertySheet::CPropertySheet(std::wstring_view caption, CWnd* parent) : CPwUiDialog(0, parent), caption_(caption) {
  on(BN_CLICKED, kBack, [this] { turn(-1); });
  on(BN_CLICKED, kNext, [this] { turn(1); });
  on(BN_CLICKED, kFinish, [this] { finish(); });
  on(TCN_SELCHANGE, tabsId, [this] {
    CTabCtrl& tabs = item<CTabCtrl>(tabsId);
    if (!SetActivePage(tabs.GetCurSel())) tabs.SetCurSel(shown_);
  });
}

int CPropertySheet::DoModal() {
  shown_ = -1;
  OdString plan = formatText(L"dialog 0 %s\n", quotedCaption(caption_));
  if (wizard_) {
    plan += formatText(
        L"area Pages %d\nbuttons\n  button %d \"< &Back\" | button %d \"&Next >\" default | button %d \"&Finish\" | "
        L"button 2 \"Cancel\"\n",
        tabsId, int(kBack), int(kNext), int(kFinish));
  } else {
    plan +=
        formatText(L"tabs %d\nbuttons\n  button 1 \"OK\" default | button 2 \"Cancel\" | button 9 \"Help\"\n", tabsId);
  }
  setTemplate(readDialogTemplate(plan));
  const int result = CPwUiDialog::DoModal();
  for (CPropertyPage* page : pages_) page->sheet_ = nullptr;
  return result;
}

int CPropertySheet::goThrough() {
  const ScopedValue alone(isAlone_, true);
  return DoModal();
}

BOOL CPropertySheet::OnInitDialog() {
  CPwUiDialog::OnInitDialog();
  // Reserve room for the largest page. The windows of the pages are created when first shown.
  CSize room;
  for (CPropertyPage* page : pages_) {
    page->sheet_ = this;
    const CSize needed = page->neededSize();
    room = {std::max(room.cx, needed.cx), std::max(room.cy, needed.cy)};
  }
  if (!wizard_) {
    CTabCtrl& tabs = item<CTabCtrl>(tabsId);
    for (CPropertyPage* page : pages_) {
      const auto plan = dialogTemplate(page->templateNumber());
      tabs.InsertItem(tabs.GetItemCount(), plan ? plan->caption : OdString());
    }
    const CRect inside = tabs.GetDisplayRect(), all = tabs.GetClientRect();
    room = {room.cx + all.Width() - inside.Width(), room.cy + all.Height() - inside.Height()};
  }
  makeRoom(tabsId, room);
  SetWizardButtons(PSWIZB_BACK | PSWIZB_NEXT);
  show(0, 1);
  if (!isAlone_) return FALSE;
  for (int before = -1; before != shown_ && GetDlgItem(kNext)->IsWindowEnabled();) {
    before = shown_;
    turn(1);
  }
  EndDialog(IDCANCEL);
  if (GetDlgItem(kFinish)->IsWindowEnabled()) finish();
  return FALSE;
}

int CPropertySheet::placeOf(int templateNumber) const {
  for (int i = 0; i < GetPageCount(); ++i)
    if (pages_[size_t(i)]->templateNumber() == templateNumber) return i;
  return -1;
}

// True for a button that Enter would press.
static bool isPushed(const CWnd& control) {
  return control.window()->kind == L"Button" && (control.GetStyle() & 0xF) <= BS_DEFPUSHBUTTON;
}

bool CPropertySheet::show(int index, int direction) {
  for (; index >= 0 && index < GetPageCount(); index += direction) {
    CPropertyPage* next = pages_[size_t(index)];
    if (!next->m_hWnd) {
      const CWnd& area = item<CWnd>(tabsId);
      CRect place = wizard_ ? area.GetClientRect() : item<CTabCtrl>(tabsId).GetDisplayRect();
      place.OffsetRect(area.window()->frame.left, area.window()->frame.top);
      if (!next->CreateInside(this, place)) return false;
      next->window()->placeAfter(area.window());
    }
    CPropertyPage* old = GetActivePage();
    const int before = std::exchange(shown_, index);
    if (wizard_)
      SetWizardButtons((index > 0 ? PSWIZB_BACK : 0) | (index + 1 < GetPageCount() ? PSWIZB_NEXT : PSWIZB_FINISH));
    if (!next->OnSetActive()) {
      shown_ = before;
      continue;  // skip this page
    }
    next->ShowWindow(SW_SHOW);
    if (old && old != next) old->ShowWindow(SW_HIDE);
    if (!wizard_) item<CTabCtrl>(tabsId).SetCurSel(index);
    CWnd* first = next->GetNextDlgTabItem(nullptr);
    if (first && !(wizard_ && isPushed(*first)))
      GotoDlgCtrl(first);
    else if (wizard_)  // so that Enter goes to the next page
      GotoDlgCtrl(GetDlgItem(GetDlgItem(kNext)->IsWindowEnabled() ? kNext : kFinish));
    return true;
  }
  return false;
}

void CPropertySheet::turn(int direction) {
  CPropertyPage* page = GetActivePage();
  if (!page) return;
  const int target = direction > 0 ? page->OnWizardNext() : page->OnWizardBack();
  if (target == -1 || !page->OnKillActive()) return;
  const int place = target ? placeOf(target) : shown_ + direction;
  show(place, direction);
}

void CPropertySheet::finish() {
  CPropertyPage* page = GetActivePage();
  if (page && page->OnKillActive() && page->OnWizardFinish()) EndDialog(ID_WIZFINISH);
}

bool CPropertySheet::SetActivePage(int index) {
  if (index == shown_) return true;
  if (index < 0 || index >= GetPageCount()) return false;
  CPropertyPage* page = GetActivePage();
  return (!page || page->OnKillActive()) && show(index, 1);
}

bool CPropertySheet::SetActivePage(const CPropertyPage& page) {
  return SetActivePage(int(std::find(pages_.begin(), pages_.end(), &page) - pages_.begin()));
}

void CPropertySheet::SetWizardButtons(int buttons) {
  if (!wizard_) return;
  EnableItems({kBack}, buttons & PSWIZB_BACK);
  EnableItems({kNext}, buttons & PSWIZB_NEXT);
  EnableItems({kFinish}, buttons & PSWIZB_FINISH);
  SetDefID(buttons & PSWIZB_NEXT ? kNext : kFinish);
}

void CPropertySheet::OnOK() {
  CPropertyPage* page = GetActivePage();
  if (!page || page->OnKillActive()) EndDialog(IDOK);
}

void CPropertySheet::OnCancel() {
  CPropertyPage* page = GetActivePage();
  if (page && !page->OnQueryCancel()) return;
  for (CPropertyPage* each : pages_)
    if (each->m_hWnd) each->OnReset();
  EndDialog(IDCANCEL);
}
