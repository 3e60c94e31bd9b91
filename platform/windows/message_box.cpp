#include "windows/message_box.h"

#include "core/failures.h"
#include "core/translation.h"
#include "windows/choice_box.h"
#include "windows/message_loop.h"
#include "windows/pictures.h"
#include "windows/window.h"

namespace {

constexpr Text okText{20002, L"OK"}, cancelText{20003, L"Cancel"}, yesText{20004, L"&Yes"}, noText{20005, L"&No"};

class MessageBox final : public QuestionBox {
 public:
  MessageBox(const wchar_t* caption, const OdString& text, UINT type, const MessageVerbs& verbs)
      : answers_(type & 0xF) {
    const auto verb = [](const OdString& own, const Text& usual) { return own.empty() ? OdString(usual) : own; };
    const bool asks = answers_ != MB_OK;
    if (answers_ == MB_YESNO || answers_ == MB_YESNOCANCEL)
      buttons_ = {{IDYES, verb(verbs.yes, yesText), {}}, {IDNO, verb(verbs.no, noText), {}}};
    else
      buttons_ = {{IDOK, verb(verbs.yes, okText), {}}};
    if (answers_ == MB_OKCANCEL || answers_ == MB_YESNOCANCEL) buttons_.push_back({IDCANCEL, cancelText, {}});

    // Stop sign for errors, question mark for questions.
    const UINT icon = type & 0xF0;
    icon_ = icon == MB_ICONINFORMATION                   ? kInformationIcon
            : icon == MB_ICONSTOP && !asks               ? kStopIcon
            : asks && (!icon || icon == MB_ICONQUESTION) ? kQuestionIcon
                                                         : kWarningIcon;
    if (caption) title_ = caption;
    instruction_ = text;
    if (verbs.isYesForEnter) enterId_ = buttons_[0].id;
  }

  // Alt+Y and Alt+N work whatever the captions are, unless a button uses that mnemonic.
  BOOL PreTranslateMessage(MSG* message) override {
    if (QuestionBox::PreTranslateMessage(message)) return TRUE;
    const int id = message->wParam == 'Y' ? IDYES : message->wParam == 'N' ? IDNO : 0;
    if (message->message != WM_SYSKEYDOWN || !id || !window()->find(id)) return FALSE;
    EndDialog(id);
    return TRUE;
  }

  // Escape closes a plain message, and answers a question so that nothing is done.
  void OnCancel() override { EndDialog(answers_ == MB_OK ? IDOK : answers_ == MB_YESNO ? IDNO : IDCANCEL); }

 private:
  void chosen(int id) override { EndDialog(id); }

  UINT answers_;
};

}  // namespace

static bool isAlert(UINT type) {
  const UINT icon = type & 0xF0;
  return (type & 0xF) == MB_OK && (icon == MB_ICONSTOP || icon == MB_ICONEXCLAMATION);
}

int KvUiMessageBox(const wchar_t* caption, const wchar_t* text, UINT type, const MessageVerbs& verbs) {
  while (text && *text == '\n') ++text;  // leading line breaks are meant for the command line
  if (isAlert(type)) noteFailure(translatedCaption(text ? text : L""));
  const int result = MessageBox(caption, text, type, verbs).DoModal();
  return result == IDCANCEL && (type & 0xF) == MB_YESNO ? int(IDNO) : result;
}

int AfxMessageBox(const wchar_t* text, UINT type) { return KvUiMessageBox(nullptr, text, type); }
