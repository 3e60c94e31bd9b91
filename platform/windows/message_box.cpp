#include "windows/message_box.h"

#include "windows/controls.h"
#include "windows/dialog.h"
#include "windows/dialog_template.h"
#include "windows/pictures.h"
#include "windows/resources.h"

namespace {

constexpr int iconId = 20, textId = 21;

struct Answer {
  int id;
  Text caption;
};
constexpr Answer ok{IDOK, {20002, L"OK"}}, cancel{IDCANCEL, {20003, L"Cancel"}}, yes{IDYES, {20004, L"&Yes"}},
    no{IDNO, {20005, L"&No"}};

std::vector<Answer> answersOf(UINT type) {
  switch (type & 0xF) {
    case MB_OKCANCEL:
      return {ok, cancel};
    case MB_YESNOCANCEL:
      return {yes, no, cancel};
    case MB_YESNO:
      return {yes, no};
    default:
      return {ok};
  }
}

class MessageBox final : public CDialog {
 public:
  MessageBox(const OdString& caption, const OdString& text, UINT type)
      : CDialog(0, GetActiveWindow()), text_(text), type_(type), answers_(answersOf(type)) {
    OdString plan = L"dialog 0 " + quotedCaption(caption) + L"\n";
    plan += type & 0xF0 ? formatText(L"picture %d icon | ", iconId) : OdString();
    plan += formatText(L"text %d %s plain\nbuttons\n  ", textId, quotedCaption(text));
    const size_t first = std::min<size_t>(type >> 8 & 3, answers_.size() - 1);
    for (size_t i = 0; i < answers_.size(); ++i) {
      const OdString caption = answers_[i].caption;
      plan += formatText(L"%sbutton %d %s%s", i ? L" | " : L"", answers_[i].id, quotedCaption(caption),
                         i == first ? L" default" : L"");
      on(BN_CLICKED, answers_[i].id, [this](int id) { EndDialog(id); });
    }
    firstAnswer_ = answers_[first].id;
    setTemplate(readDialogTemplate(plan));
  }

  OdString announcement() const override {
    OdString out = formatText(L"[%s] %s (", GetWindowText(), text_);
    for (const Answer& answer : answers_)
      out += (&answer == &answers_[0] ? L"" : L", ") + withoutMnemonic(answer.caption);
    return out + L")";
  }

  BOOL OnInitDialog() override {
    constexpr SystemIcon icons[] = {kStopIcon, kQuestionIcon, kWarningIcon, kInformationIcon};
    const UINT icon = type_ >> 4 & 0xF;
    if (icon >= 1 && icon <= 4) item<CStatic>(iconId).SetIcon(systemIcon(icons[icon - 1]));
    GotoDlgCtrl(GetDlgItem(firstAnswer_));
    return FALSE;
  }

  // Escape: a plain box is closed, and nothing is done that was asked about.
  void OnCancel() override {
    const UINT answers = type_ & 0xF;
    EndDialog(answers == MB_OK ? IDOK : answers == MB_YESNO ? IDNO : IDCANCEL);
  }

 private:
  OdString text_;
  UINT type_;
  std::vector<Answer> answers_;
  int firstAnswer_ = IDOK;
};

}  // namespace

int KvUiMessageBox(const wchar_t* caption, const wchar_t* text, UINT type) {
  MessageBox box(caption ? caption : productName(), text, type);
  const int result = box.DoModal();
  return result == IDCANCEL && (type & 0xF) == MB_YESNO ? int(IDNO) : result;
}

int AfxMessageBox(const wchar_t* text, UINT type) { return KvUiMessageBox(nullptr, text, type); }
