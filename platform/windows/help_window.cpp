#include "windows/help_window.h"

#include "core/run_mode.h"
#include "core/translation.h"
#include "windows/controls.h"
#include "windows/device_context.h"
#include "windows/main_window.h"
#include "windows/message_loop.h"
#include "windows/rich_text.h"
#include "windows/window_description.h"

CommandHelp (*helpOnCommand)(const OdString& name) = nullptr;
OdString helpTopic;

namespace {

// The control, or the one that it is a part of, if that has a tip; else null.
const Window* explained(const Window* control) {
  while (control && control->tip.empty()) control = control->parent;
  return control;
}

// The dialog or palette around a control.
Window& dialogOf(Window& control) {
  Window* around = &control;
  while (around->parent && around->kind != L"Palette") around = around->parent;
  return *around;
}

// Headings and texts.
std::vector<std::pair<OdString, OdString>> helpOn(Window& control, const OdString& command) {
  const CommandHelp own = helpOnCommand ? helpOnCommand(command) : CommandHelp();
  std::vector<std::pair<OdString, OdString>> help{
      {own.description.empty() ? dialogOf(control).text() : own.name, own.description}};
  const Window* only = explained(&control);
  std::set<OdString> known;  // an edit shares the tip of its check box or label
  for (const Window* each : controlsOf(&dialogOf(control)))
    if ((only ? each == only : each->isShown()) && !each->tip.empty() && each->tip != nameOf(*each) &&
        known.insert(each->tip).second)
      help.push_back({nameOf(*each), each->tip});
  return help;
}

class HelpWindow final : public CWnd {
 public:
  HelpWindow(const CWnd& about, const OdString& command)
      : command_(command), dialog_(dialogOf(*about.window()).handle) {
    CWnd* const dialog = FromHandle(dialog_);
    Create(L"Help", translatedCaption(L"Help"), WS_POPUP | WS_CAPTION | WS_SYSMENU,
           placeBeside(dialog->GetWindowRect()), dialog, 0);
    CRect room = GetClientRect();
    room.DeflateRect(margin, margin);
    text_.Create(L"RichEdit", L"", WS_CHILD | WS_VISIBLE | WS_VSCROLL | ES_MULTILINE | ES_READONLY, room, this, 1);
    explain(*about.window());
    focused_ = explained(focusWindow());
    ShowWindow(SW_SHOWNA);
    constexpr int interval = 200;  // milliseconds
    SetTimer(1, interval);
  }

 private:
  static constexpr int margin = 8;

  BOOL OnEraseBkgnd(CDC& dc) override {
    dc.FillSolidRect(GetClientRect(), GetSysColor(COLOR_BTNFACE));
    return TRUE;
  }
  static CRect placeBeside(const CRect& dialog) {
    constexpr int width = 320, leastHeight = 300, gap = 8;
    const int right = mainFrame()->GetWindowRect().right;
    const bool isLeft = dialog.right + gap + width > right && dialog.left >= width + gap;
    const int left = isLeft ? dialog.left - gap - width : std::min(dialog.right + gap, std::max(right - width, 0));
    return {left, dialog.top, left + width, std::max(dialog.bottom, dialog.top + leastHeight)};
  }

  void explain(Window& control) {
    text_.SetWindowText(L"");
    for (const auto& [name, text] : helpOn(control, command_)) {
      if (!name.empty()) AppendRichText(text_, name + L"\n", kBoldText);
      AppendRichText(text_, text + L"\n\n", kPlainText);
    }
    text_.SetSel(0, 0);
  }

  void OnTimer(uintptr_t) override {
    const bool isBeside = Window::of(dialog_)->isShown();  // the dialog hides while the user picks in the drawing
    if (isBeside != bool(IsWindowVisible())) ShowWindow(isBeside ? SW_SHOWNA : SW_HIDE);
    const Window* now = explained(focusWindow());
    if (now && now != std::exchange(focused_, now) && now->isInside(Window::of(dialog_))) explain(*focusWindow());
  }

  BOOL PreTranslateMessage(MSG* message) override {
    return message->message == WM_KEYDOWN && message->wParam == VK_ESCAPE ? DestroyWindow() : FALSE;
  }

  const OdString command_;
  const HWND dialog_;
  CRichEditCtrl text_;
  const Window* focused_ = nullptr;  // the control with the focus that was last explained
};

}  // namespace

void showHelp(const CWnd& about, const OdString& command) {
  const OdString& topic = command.empty() ? helpTopic : command;
  if (!isInWindow()) {
    for (const auto& [title, text] : helpOn(*about.window(), topic)) kvutPrintf(L"\n%s  %s", title, text);
    return;
  }
  static std::unique_ptr<HelpWindow> help;
  help = std::make_unique<HelpWindow>(about, topic);
}
