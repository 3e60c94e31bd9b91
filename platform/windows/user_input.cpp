#include "windows/user_input.h"

#include <map>

#include "windows/dialog.h"
#include "windows/main_window.h"
#include "windows/message_loop.h"
#include "windows/screen.h"
#include "windows/window.h"

int modifierOf(int key) {
  return key == VK_SHIFT ? MOD_SHIFT : key == VK_CONTROL ? MOD_CONTROL : key == VK_MENU ? MOD_ALT : 0;
}

bool showsLetters() {
  return !screen() || GetKeyState(VK_MENU) < 0 || (focusWindow() && focusWindow()->kind == L"Dialog");
}

bool isLetterKey(int key) { return (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z'); }

bool opensMenu(int key) { return key == VK_APPS || (key == VK_F10 && GetKeyState(VK_SHIFT) < 0); }

void clickRight(const Window& window, CPoint at) {
  for (const UINT message : {WM_RBUTTONDOWN, WM_RBUTTONUP})
    ::PostMessage(window.handle, message, 0, MAKELPARAM(at.x, at.y));
}

bool isOpenAbove(const Window& window) { return (window.style & WS_CAPTION) != WS_CAPTION; }

Window* openMenu() {
  Window* modal = modalWindows().empty() ? nullptr : Window::of(modalWindows().back());
  return modal && isOpenAbove(*modal) ? modal : nullptr;
}

// Returns the open menu, since menus never have the focus, else the focused window.
static Window* keyTarget() {
  if (Window* menu = openMenu()) return menu;
  Window* focus = focusWindow() ? focusWindow() : activeWindow();
  return focus && focus->isEnabled() && focus->isShown() ? focus : nullptr;
}

HWND windowWithKeyboard() {
  const auto isShown = [](HWND window) { return Window::of(window) && Window::of(window)->isShown(); };
  const std::vector<HWND>& modal = modalWindows();
  const auto last = std::find_if(modal.rbegin(), modal.rend(), isShown);
  return last == modal.rend() ? mainFrame()->m_hWnd : *last;
}

void takeTypedKeys() {
  if (screen()) screen()->takeInput();
}

static const Window& commandLine() {
  const Window* area = commandLineWindow()->window();
  return area->children.empty() ? *area : *area->children.front();
}

std::optional<HWND> targetOf(const TypedKey& typed) {
  static std::map<int, HWND> pressedIn;  // auto-repeated keys go only to the window where the key was pressed
  Window* const target = keyTarget();
  if (!target) return HWND();
  if ((typed.message != WM_KEYDOWN && typed.message != WM_SYSKEYDOWN) || modifierOf(typed.key)) return target->handle;
  HWND& window = pressedIn[typed.key];
  if (!typed.isRepeated) window = typed.window;
  const Window* const meant = Window::of(window);
  const bool isFree = meant && meant->isShown() && meant->isEnabled();
  if (isFree || typed.key == VK_ESCAPE) return target->handle;  // Esc cancels whatever is open
  const HWND main = mainFrame()->m_hWnd;
  const bool isLetter = typed.letter > L' ' || isLetterKey(typed.key);
  const bool isAnswer = window == main && (!commandLine().text().empty() || (isLetter && isAnswerQueued(main)));
  if (!(isLetter || isAnswer) || typed.held & (MOD_CONTROL | MOD_ALT)) return std::nullopt;
  if (isAnswer || windowWithKeyboard() == main) return commandLine().handle;
  const bool takesText = target->kind != L"Button" && target->kind != L"Dialog";
  return takesText ? std::optional(target->handle) : std::nullopt;
}
