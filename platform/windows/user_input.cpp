#include "windows/user_input.h"

#include <map>

#include "windows/choice_box.h"
#include "windows/message_loop.h"
#include "windows/window.h"

int modifierOf(int key) {
  return key == VK_SHIFT ? MOD_SHIFT : key == VK_CONTROL ? MOD_CONTROL : key == VK_MENU ? MOD_ALT : 0;
}

bool isOpenAbove(const Window& window) { return (window.style & WS_CAPTION) != WS_CAPTION; }

Window* openMenu() {
  Window* modal = modalWindows().empty() ? nullptr : Window::of(modalWindows().back());
  return modal && isOpenAbove(*modal) ? modal : nullptr;
}

// Keys go to what has the focus; an open menu has none.
static Window* keyTarget() {
  if (Window* menu = openMenu()) return menu;
  Window* focus = focusWindow() ? focusWindow() : activeWindow();
  return focus && focus->isEnabled() && focus->isShown() ? focus : nullptr;
}

static bool isGone(HWND window) {
  const Window* w = Window::of(window);
  return !w || !w->isShown();
}

static std::vector<HWND> knownWindows() {
  std::vector<HWND> all;
  for (const Window* window : topLevelWindows()) all.push_back(window->handle);
  return all;
}

std::optional<HWND> targetOf(const TypedKey& typed) {
  constexpr DWORD habit = 300;
  struct Act {  // a key that presses buttons
    int key = 0;
    DWORD at = 0;
    HWND seen = nullptr, top = nullptr;
    std::vector<HWND> known = {};  // what there was then, also what had stepped aside
  };
  static std::map<int, HWND> pressedIn;
  static Act last;  // if that was one
  Window* const target = keyTarget();
  if (!target) return HWND();
  if (typed.message != WM_KEYDOWN && typed.message != WM_SYSKEYDOWN) return target->handle;
  const HWND top = target->topLevel()->handle;
  const auto isModal = [](HWND window) { return std::ranges::count(modalWindows(), window) > 0; };
  // Enter that closes a dialog and stays down a little longer doesn't repeat the last command, nor that of a command
  // press a button of the dialog that it opens.
  if (typed.isRepeated) {
    const HWND first = pressedIn[typed.key];
    const bool isSurprise = first != top && (isGone(first) || isModal(top));
    return isSurprise ? std::nullopt : std::optional(target->handle);
  }
  pressedIn[typed.key] = top;
  if (modifierOf(typed.key)) return target->handle;
  const bool isAct = typed.key == VK_RETURN || typed.key == VK_SPACE || typed.key == VK_DELETE;
  const Act before = std::exchange(last, isAct ? Act{typed.key, typed.at, typed.seen, top, knownWindows()} : Act());
  // By habit: nobody has read yet what the first press has brought up, nor wants again what it has closed. But a dialog
  // that comes back after a pick is known: the next Enter is for it.
  const bool isSoon = isAct && before.key && typed.at - before.at < habit;
  const bool isNew = std::ranges::find(before.known, top) == before.known.end();
  if (isSoon && before.top != top && (isGone(before.top) ? before.key == typed.key : isModal(top) && isNew)) {
    last.top = before.top, last.known = before.known;  // for a third one, too
    return std::nullopt;
  }
  // The user still saw the window: a second Enter was for its button. With any other key he has gone on.
  if (isAct && before.seen == typed.seen && isGone(typed.seen)) return std::nullopt;
  return target->handle;
}

bool isHeldBack(const TypedKey& typed, HWND target) {
  Window* const window = Window::of(target);
  auto* const question = window ? dynamic_cast<QuestionBox*>(window->topLevel()->object) : nullptr;
  return question && question->holdsBack(typed);
}
