// User input from the desktop, queued in its original order together with the modifier keys held at that time.
#pragma once
#include <optional>

#include "core/wintypes.h"
#include "windows/message_loop.h"

class Window;

enum {
  VK_APPS = 93,      // menu key
  VK_DECIMAL = 110,  // decimal key of the number pad; types a comma in some keyboard layouts
};

// A queued key press and the window that had the keyboard focus then.
struct TypedKey {
  UINT message;     // WM_KEYDOWN, WM_SYSKEYDOWN, …
  int key;          // virtual key code
  wchar_t letter;   // 0 if none or if it follows from the key
  int held;         // HotKeyModifier flags
  HWND window;      // top-level window that had the keyboard focus
  bool isRepeated;  // auto-repeat
};
HWND windowWithKeyboard();  // the main window also represents all palettes
void takeTypedKeys();       // queues all pending key presses; call before another window gets the keyboard focus
void postTyped(const TypedKey&);
bool isAnswerQueued(HWND window);  // Enter or Space was typed for the window, but not dispatched yet
void postFromMouse(HWND window, UINT message, WPARAM, LPARAM, int held);

// The control to send a queued key to, determined when it is dispatched. If its window has been closed since,
// characters go to the command line. If a dialog has covered it, they go to the field that also gets the rest of the
// word, but never to a button; complete answers for the command line still go there. Other keys like Enter, Space or
// Delete are dropped (nullopt).
std::optional<HWND> targetOf(const TypedKey&);

Window* openMenu();
bool isOpenAbove(const Window&);  // a menu, a list or a tooltip
int modifierOf(int key);          // HotKeyModifier flag; 0 for other keys
// Whether mnemonics are underlined: while Alt is held, or while a question without a default answer is open.
bool showsLetters();
bool isLetterKey(int key);  // a letter or digit
// The menu key and Shift+F10 act like a right click.
bool opensMenu(int key);
void clickRight(const Window&, CPoint at);
