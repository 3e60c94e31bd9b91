#include "windows/choice_box.h"

#include "windows/controls.h"
#include "windows/dialog_template.h"
#include "windows/pictures.h"
#include "windows/resources.h"

namespace {
constexpr int iconId = 900, checkId = 1000, firstChoice = 1100;
}

QuestionBox::QuestionBox(CWnd* parent) : CKvUiDialog(0, parent ? parent : GetActiveWindow()) {}

int QuestionBox::DoModal() {
  const int text = width_ - (icon_ >= 0 ? 80 : 40);
  OdString plan = formatText(L"dialog 0 %s width %d\ncolumns\n",
                             quotedCaption(title_.empty() ? productName() : title_.c_str()), width_);
  if (icon_ >= 0) plan += formatText(L"  picture %d icon\n", iconId);
  plan += L"  rows fill\n";
  if (!instruction_.empty()) plan += formatText(L"    text %s heading width %d\n", quotedCaption(instruction_), text);
  if (!explanation_.empty()) plan += formatText(L"    text %s width %d\n", quotedCaption(explanation_), text);
  for (const Choice& c : choices_)
    plan += formatText(L"    button %d %s link fill\n", c.id,
                       quotedCaption(c.text + (c.note.empty() ? L"" : L"\n") + c.note));
  if (!checkText_.empty()) plan += formatText(L"check %d %s\n", checkId, quotedCaption(checkText_));
  if (!buttons_.empty()) plan += L"buttons\n  ";
  for (const Choice& b : buttons_)
    plan += formatText(L"%sbutton %d %s%s", &b == &buttons_[0] ? L"" : L" | ", b.id, quotedCaption(b.text),
                       &b == &buttons_[0] && choices_.empty() ? L" default" : L"");
  for (const auto& list : {choices_, buttons_})
    for (const Choice& c : list)
      if (c.id != IDCANCEL) on(BN_CLICKED, c.id, [this](int id) { chosen(id); });
  on(BN_CLICKED, checkId, [this] { checked(isChecked_ = IsDlgButtonChecked(checkId)); });
  setTemplate(readDialogTemplate(plan));
  return CKvUiDialog::DoModal();
}

BOOL QuestionBox::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  if (icon_ >= 0) item<CStatic>(iconId).SetIcon(systemIcon(SystemIcon(icon_)));
  if (!checkText_.empty()) CheckDlgButton(checkId, isChecked_);
  if (!first_) return TRUE;
  GetDlgItem(first_ < int(choices_.size()) ? firstChoice + first_ : IDCANCEL)->SetFocus();  // behind the last: Cancel
  return FALSE;
}

OdString QuestionBox::announcement() const {
  OdString out = formatText(L"[%s] %s", GetWindowText(), instruction_);
  if (!explanation_.empty()) out += L" " + explanation_;
  OdString answers;
  for (const auto& list : {choices_, buttons_})
    for (const Choice& c : list) answers += (answers.empty() ? L"" : L", ") + withoutMnemonic(c.text);
  return out + L" (" + answers + L")";
}

void CKvSelectMessageboxDlg::AddSelectedItem(std::wstring_view text, std::wstring_view note) {
  choices_.push_back({firstChoice + int(choices_.size()), OdString(text), OdString(note)});
}

void CKvSelectMessageboxDlg::EnableSelectedItem(int index, bool on) { EnableItems({firstChoice + index}, on); }

int CKvSelectMessageboxDlg::DoModal() {
  result_ = -1;
  buttons_.clear();
  if (choices_.empty()) buttons_.push_back({IDOK, okText_.empty() ? OdString(L"OK") : okText_, {}});
  if (!cancelText_.empty()) buttons_.push_back({IDCANCEL, cancelText_, {}});
  return QuestionBox::DoModal();
}

void CKvSelectMessageboxDlg::chosen(int id) {
  result_ = id - firstChoice;
  EndDialog(IDOK);
}

void CKvSelectMessageboxDlg::checked(bool) {
  if (changed_) changed_();
}

CKvUiTaskDialog::CKvUiTaskDialog(std::wstring_view title, std::wstring_view instruction, std::wstring_view content,
                                 int buttons, int options)
    : options_(options) {
  title_ = title, instruction_ = instruction, explanation_ = content, width_ = 380;
  const std::pair<int, Choice> all[] = {{kYesButton, {IDYES, L"&Yes", {}}},
                                        {kNoButton, {IDNO, L"&No", {}}},
                                        {kOkButton, {IDOK, L"OK", {}}},
                                        {kCancelButton, {IDCANCEL, L"Cancel", {}}}};
  for (const auto& [bit, button] : all)
    if (buttons & bit) buttons_.push_back(button);
}

void CKvUiTaskDialog::OnCancel() {
  const bool hasCancel =
      std::any_of(buttons_.begin(), buttons_.end(), [](const Choice& b) { return b.id == IDCANCEL; });
  if (hasCancel || options_ & kEscapeCloses) EndDialog(IDCANCEL);
}
