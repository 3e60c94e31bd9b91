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

static bool isSecondPress = false;
bool isPressedTwice() { return isSecondPress; }

std::optional<HWND> targetOf(const TypedKey& typed) {
  constexpr DWORD habit = 300;
  static std::map<int, HWND> pressedIn;
  static HWND actedIn = nullptr;  // by the key before, if that was one that presses buttons
  static DWORD actedAt = 0;
  static int actedWith = 0;
  Window* const target = keyTarget();
  if (!target) return HWND();
  if (typed.message != WM_KEYDOWN && typed.message != WM_SYSKEYDOWN) return target->handle;
  const HWND top = target->topLevel()->handle;
  // Enter that closes a dialog and stays down a little longer doesn't repeat the last command, nor that of a command
  // press a button of the dialog that it opens.
  if (typed.isRepeated) {
    const HWND first = pressedIn[typed.key];
    const bool isSurprise = first != top && (isGone(first) || std::ranges::count(modalWindows(), top));
    return isSurprise ? std::nullopt : std::optional(target->handle);
  }
  pressedIn[typed.key] = top;
  if (modifierOf(typed.key)) return target->handle;
  // The user still saw the window: a second Enter was for its button. With any other key he has gone on.
  const bool isAct = typed.key == VK_RETURN || typed.key == VK_SPACE || typed.key == VK_DELETE;
  const HWND before = std::exchange(actedIn, isAct ? typed.seen : nullptr);
  const DWORD now = GetTickCount(), last = std::exchange(actedAt, now);
  const bool isSameKey = std::exchange(actedWith, typed.key) == typed.key;
  const bool isAgain = isAct && before && isSameKey && now - last < habit;
  isSecondPress = isAgain && isGone(before);
  if (isAct && before == typed.seen && isGone(typed.seen)) return std::nullopt;
  // Nor has he read what the first press has brought up: whether to replace something, for example.
  const auto isModal = [](HWND window) { return std::ranges::count(modalWindows(), window) > 0; };
  if (isAgain && before != top && isModal(top) && (isGone(before) || isModal(before))) return std::nullopt;
  return target->handle;
}

bool isHeldBack(const TypedKey& typed, HWND target) {
  Window* const window = Window::of(target);
  auto* const question = window ? dynamic_cast<QuestionBox*>(window->topLevel()->object) : nullptr;
  return question && question->holdsBack(typed);
}
