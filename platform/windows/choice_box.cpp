#include "windows/choice_box.h"

#include <set>

#include "core/translation.h"
#include "core/without_controls.h"
#include "windows/controls.h"
#include "windows/dialog_template.h"
#include "windows/message_loop.h"
#include "windows/pictures.h"
#include "windows/screen.h"
#include "windows/user_input.h"
#include "windows/window.h"

OdString (*defaultMessageTitle)() = nullptr;

namespace {

constexpr int iconId = 900, firstChoice = 1100;
constexpr int usualWidth = 380, widestText = 700;

// Width of the longest word in pixels, so that long names and paths needn't be broken.
int widestWord(std::wstring_view text, const CFont& font) {
  int widest = 0;
  for (size_t i = 0, end; i < text.size(); i = end + 1) {
    end = std::min(text.find_first_of(L" \n", i), text.size());
    widest = std::max(widest, textExtent(font, text.substr(i, end - i)).cx);
  }
  return widest;
}

// Length of the headline: the first line, or the first sentence if there is only one line.
size_t endOfHeadline(const OdString& text) {
  if (const size_t line = text.find(L'\n'); line != text.npos) return line;
  for (size_t i = 1; i + 2 < text.size(); ++i) {
    const bool begins = std::iswupper(wint_t(text[i + 2])) || text[i + 2] == L'/' || text[i + 2] == L'"';
    if (std::wcschr(L".?", text[i]) && text[i + 1] == L' ' && begins) return i + 1;
    if (text[i] == L'。' || text[i] == L'？') return i + 1;
  }
  return text.size();
}

// Gives each answer a unique mnemonic letter for Alt.
std::vector<OdString> withLetters(const std::vector<OdString>& captions) {
  std::vector<OdString> out = captions;
  std::set<wchar_t> taken;
  for (const OdString& caption : captions) taken.insert(mnemonicOf(caption));
  for (OdString& caption : out) {
    if (mnemonicOf(caption) || caption == L"Cancel") continue;  // Cancel has Esc
    for (size_t i = 0; i < caption.size(); ++i) {
      if (caption[i] > L'z' || !std::iswalpha(wint_t(caption[i])) || !taken.insert(foldCase(caption[i])).second)
        continue;
      caption.insert(i, 1, L'&');
      break;
    }
  }
  return out;
}

// Default title: caption of the parent dialog, or the running command, or the product name.
OdString subject(const CWnd* parent) {
  const bool isDialog = parent && parent->window() && parent->window()->kind == L"Dialog";
  const OdString title = isDialog ? parent->GetWindowText() : defaultMessageTitle ? defaultMessageTitle() : OdString();
  return title.empty() ? OdString(productName()) : title;
}

}  // namespace

OdString inOneLine(const OdString& name) {
  OdString whole = withoutControls(name);
  for (wchar_t& c : whole) {
    const bool turnsRound = (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069);
    if (turnsRound || c == L'\n' || c == 0x2028 || c == 0x2029) c = L'\uFFFD';
    if (std::iswspace(wint_t(c))) c = L'\u00A0';  // a no-break space, so that the line isn't wrapped there
  }
  OdString line = whole;
  for (int kept = whole.getLength() / 2; wrapText(CFont(), line, widestText).size() > 1; kept -= kept / 16 + 1)
    line = whole.left(kept) + L"…" + whole.mid(whole.getLength() - kept);
  return line;
}

QuestionBox::QuestionBox(CWnd* parent)
    : CKvUiDialog(0, parent ? parent : GetActiveWindow()), above_(parent ? parent : GetActiveWindow()) {}

int QuestionBox::DoModal() {
  const OdString whole = translatedCaption(OdString(instruction_).trim());
  const size_t end = endOfHeadline(whole);
  const OdString headline = OdString(whole.substr(0, end)).trimRight();
  OdString text = OdString(whole.substr(end)).trim();
  if (text.empty() || explanation_.empty())
    text += explanation_;
  else  // the question itself comes last
    text = text.ends_with(L'?') ? explanation_ + L"\n" + text : text + L"\n" + explanation_;
  OdString plan = formatText(L"dialog 0 %s", quotedCaption(title_.empty() ? subject(above_) : title_));
  if (!choices_.empty()) enterId_ = choices_[0].id;
  if (icon_ < 0) icon_ = choices_.empty() ? kWarningIcon : kQuestionIcon;
  constexpr int besideChoice = 110;
  for (const Choice& c : choices_)
    width_ = std::max(width_, std::min(int(textExtent(CFont(), c.text).cx), widestText) + besideChoice);
  // Make the box wide enough not to break long names and paths.
  const int word = std::min(std::max(widestWord(headline, headingFont()), widestWord(text, CFont())), widestText);
  OdString textWidth;  // without choices, the text determines the width
  if (!choices_.empty()) {
    constexpr int besideText = 80;
    width_ = std::max(width_, word + besideText);
    plan += formatText(L" width %d", width_);
    textWidth = formatText(L" width %d", width_ - besideText);
  } else if (word > usualWidth) {
    textWidth = formatText(L" width %d", word);
  }
  const OdString icon = formatText(L"picture %d icon", iconId);
  const OdString first = formatText(L"text %s plain heading", quotedCaption(headline)) + textWidth;
  if (choices_.empty() && text.empty() && checkText_.empty()) {  // centre a short message vertically
    plan += L"\n" + icon + L" | " + first + L"\n";
  } else {
    plan += L"\ncolumns\n  " + icon + L"\n  rows fill\n";
    if (!headline.empty()) plan += L"    " + first + L"\n";
    if (!text.empty()) plan += formatText(L"    text %s plain", quotedCaption(text)) + textWidth + L"\n";
  }
  for (const Choice& c : choices_)
    plan += formatText(L"    button %d %s link fill\n", c.id,
                       quotedCaption(c.text + (c.note.empty() ? L"" : L"\n") + c.note));
  if (!checkText_.empty()) plan += formatText(L"    check %d %s\n", checkId_, quotedCaption(checkText_));
  if (!buttons_.empty()) plan += L"buttons\n  ";
  std::vector<OdString> captions;
  for (const Choice& b : buttons_) captions.push_back(b.text);
  if (choices_.empty() && buttons_.size() > 1) captions = withLetters(captions);
  for (size_t i = 0; i < buttons_.size(); ++i)
    plan += formatText(L"%sbutton %d %s%s", i ? L" | " : L"", buttons_[i].id, quotedCaption(captions[i]),
                       isQuestion() && buttons_[i].id != enterId_ ? L"" : L" default");
  for (const auto& list : {choices_, buttons_})
    for (const Choice& c : list)
      if (c.id != IDCANCEL) on(BN_CLICKED, c.id, [this](int id) { chosen(id); });
  on(BN_CLICKED, checkId_, [this] { checked(isChecked_ = IsDlgButtonChecked(checkId_)); });
  setTemplate(readDialogTemplate(plan));
  return CKvUiDialog::DoModal();
}

BOOL QuestionBox::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  if (isQuestion() && screen()) mouse_ = screen()->mouse();
  lastKey_ = GetTickCount();
  if (enterId_) SetDefID(enterId_);
  item<CStatic>(iconId).SetIcon(systemIcon(SystemIcon(icon_)));
  if (!checkText_.empty()) CheckDlgButton(checkId_, isChecked_);
  GotoDlgCtrl(isQuestion() ? this : GetDlgItem((choices_.empty() ? buttons_ : choices_)[0].id));
  return FALSE;
}

BOOL QuestionBox::PreTranslateMessage(MSG* m) {
  if (mouse_ && m->message >= WM_MOUSEMOVE && m->message <= WM_MOUSEWHEEL) {
    const bool isStill = !isDragged(*mouse_, m->pt);
    // From now on clicks count; the first press only shows that the user has noticed the box.
    if (!isStill || m->message == WM_LBUTTONDOWN) mouse_.reset();
    if (isStill && m->message != WM_MOUSEMOVE) return TRUE;
  }
  if (isQuestion() && m->message == WM_LBUTTONDBLCLK)
    return TRUE;  // if its first press had counted, the box would be closed already
  const int key = int(m->wParam);
  if (m->message != WM_KEYDOWN || GetKeyState(VK_CONTROL) < 0) return CKvUiDialog::PreTranslateMessage(m);
  if (key != VK_RETURN) enterId_ = 0;
  constexpr DWORD pause = 600;  // longer than between the keys of commands that are being typed
  const DWORD now = GetTickCount();
  if (const bool isTyping = now - std::exchange(lastKey_, now) < pause; isLetterKey(key)) {
    if (isTyping) return TRUE;
    m->message = WM_SYSKEYDOWN;  // as with Alt
    return CKvUiDialog::PreTranslateMessage(m);
  }
  const Window* const focus = focusWindow();
  if (isQuestion() && key == VK_RETURN && !enterId_ && !(focus && isPushButton(*focus))) return TRUE;
  // Up and Down recall the command history elsewhere; buttons in one row don't need them.
  const bool isOfLines = choices_.empty() && (key == VK_UP || key == VK_DOWN);
  const bool isOnward = key == VK_RIGHT || key == VK_DOWN || (key == VK_TAB && GetKeyState(VK_SHIFT) >= 0);
  CWnd* const last = GetDlgItem((buttons_.empty() ? choices_ : buttons_).back().id);
  const bool isAtLast = focus == last->window();  // don't wrap around to the first answer
  if (isOfLines || (isAtLast && isOnward) ||
      (focus == window() && (key == VK_TAB || (key >= VK_LEFT && key <= VK_DOWN)))) {
    GotoDlgCtrl(last);
    return TRUE;
  }
  return CKvUiDialog::PreTranslateMessage(m);
}

OdString QuestionBox::announcement() const {
  OdString out = formatText(L"[%s] %s", GetWindowText(), translatedCaption(OdString(instruction_).trim()));
  if (!explanation_.empty()) out += L" " + explanation_;
  OdString answers;
  for (const auto& list : {choices_, buttons_})
    for (const Choice& c : list)
      answers += (answers.empty() ? L"" : L", ") + withoutMnemonic(translatedCaption(c.text));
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
                                 int buttons) {
  title_ = title;
  instruction_ = instruction;
  explanation_ = content;
  width_ = 380;
  const std::pair<int, Choice> all[] = {{kYesButton, {IDYES, L"&Yes", {}}},
                                        {kNoButton, {IDNO, L"&No", {}}},
                                        {kOkButton, {IDOK, L"OK", {}}},
                                        {kCancelButton, {IDCANCEL, L"Cancel", {}}}};
  for (const auto& [bit, button] : all)
    if (buttons & bit) buttons_.push_back(button);
}
