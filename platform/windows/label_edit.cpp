#include "windows/label_edit.h"

#include "windows/edit_window.h"

namespace {

// Handles Enter and Escape itself, so that they end the editing and don't close the dialog.
class LabelWindow final : public EditWindow {
 public:
  LabelEdit* owner = nullptr;
  LRESULT respond(UINT message, WPARAM w, LPARAM l) override {
    if (message == WM_GETDLGCODE) return w == VK_RETURN || w == VK_ESCAPE;
    if (message == WM_KEYDOWN && (w == VK_RETURN || w == VK_ESCAPE)) {
      owner->endByKey(w == VK_RETURN);
      return 0;
    }
    const LRESULT answer = EditWindow::respond(message, w, l);
    if (message == WM_KILLFOCUS && !isDestroyed()) owner->finish(true);
    return answer;
  }
};
const WindowKind<LabelWindow> labelKind(L"LabelEdit");

constexpr uintptr_t waitTimer = 0x1abe1;
constexpr int longestDoubleClick = 500;

}  // namespace

void LabelEdit::beginSoon(const Window& list) {
  isWaiting_ = true;
  startTimer(list.handle, waitTimer, longestDoubleClick);
}

bool LabelEdit::isDue(const Window& list, UINT message, WPARAM w) {
  const bool isTime = message == WM_TIMER && w == waitTimer;
  const bool isOther = message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK || message == WM_RBUTTONDOWN ||
                       message == WM_KEYDOWN || message == WM_KILLFOCUS || message == WM_MOUSEWHEEL;
  if (!isWaiting_ || (!isTime && !isOther)) return false;
  isWaiting_ = false;
  stopTimer(list.handle, waitTimer);
  return isTime;
}

void LabelEdit::begin(Window* list, const CRect& place, std::wstring_view text,
                      std::function<void(const wchar_t*)> done, bool hasLines) {
  finish(true);
  endedByEnter_ = false;
  const DWORD kind = hasLines ? ES_MULTILINE : ES_AUTOHSCROLL;
  Window::Plan plan{L"LabelEdit", list->handle, 1,         WS_CHILD | WS_VISIBLE | WS_BORDER | kind, 0,
                    text,         place,        list->font};
  auto* edit = static_cast<LabelWindow*>(Window::make(plan));
  edit->owner = this;
  edit_ = edit->handle;
  done_ = std::move(done);
  setFocus(edit);
  edit->select(0, -1);
}

void LabelEdit::endByKey(bool isEnter) {
  endedByEnter_ = isEnter;
  finish(isEnter);
}

void LabelEdit::finish(bool accept) {
  Window* edit = Window::of(edit_);
  if (!edit) return;
  const OdString text = edit->text();
  const auto done = std::exchange(done_, nullptr);
  edit_ = nullptr;  // cleared first, so that losing the focus doesn't call finish() again
  Window* list = edit->parent;
  const bool focused = focusWindow() == edit;
  edit->destroy();
  if (focused && list) setFocus(list);
  if (done) done(accept ? text.c_str() : nullptr);
}
