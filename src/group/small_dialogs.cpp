#include "group/small_dialogs.h"

#include "editor/output.h"

BOOL CGroupMemberDlg::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  std::sort(names_.begin(), names_.end());
  for (const OdString& name : names_) item<CListBox>(192).AddString(name);
  return TRUE;
}

// Enter in the list must not close the dialog.
void CGroupMemberDlg::OnOK() {
  if (!item<CListBox>(192).HasFocus()) CKvUiDialog::OnOK();
}

enum { kNext = 274, kPrevious = 187, kPosition = 275 };

CGroupHighLightDlg::CGroupHighLightDlg(OdDbObjectIdArray members) : CKvUiDialog(263), members_(std::move(members)) {
  on(BN_CLICKED, kNext, [this] { step(1); });
  on(BN_CLICKED, kPrevious, [this] { step(-1); });
}

BOOL CGroupHighLightDlg::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  EnableItems({kPrevious}, false);
  highlight(true);
  return TRUE;
}

void CGroupHighLightDlg::highlight(bool on) {
  if (position_ >= members_.length()) return;
  kvedRedraw(members_[size_t(position_)], on ? kHighlightEntity : kUnhighlightEntity);
  if (on) SetDlgItemText(kPosition, formatText(L"%d", position_));
}

// After the last member, continues with the first.
void CGroupHighLightDlg::step(int by) {
  highlight(false);
  position_ = std::max(position_ + by, 0) % std::max(members_.length(), 1);
  EnableItems({kPrevious}, position_ > 0);
  if (by < 0 && position_ == 0) GotoDlgCtrl(GetDlgItem(IDOK));
  highlight(true);
}
