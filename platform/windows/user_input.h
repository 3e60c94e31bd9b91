// What the user does at a desktop, in the order in which he does it. Shift, Ctrl and Alt count as they were held then.
#pragma once
#include <optional>

#include "core/wintypes.h"
#include "windows/message_loop.h"

class Window;

// A key finds what has the focus only when its turn comes: what is typed ahead is for the window that the keys before
// it open, or for the one that comes forward when they close theirs.
struct TypedKey {
  UINT message;     // WM_KEYDOWN and its kin
  int key;          // a virtual one
  wchar_t letter;   // 0: none, or that of the key itself
  int held;         // HotKeyModifier
  HWND seen;        // the top-level window that the desktop gave it to
  bool isRepeated;  // because it is held down
  DWORD at = GetTickCount();  // as the desktop counts
};
void postTyped(const TypedKey&);
void postFromMouse(HWND window, UINT message, WPARAM, LPARAM, int held);

// None: it was meant for a window that has gone, or would surprise in one that has just come.
std::optional<HWND> targetOf(const TypedKey&);
bool isHeldBack(const TypedKey&, HWND target);  // by a question that nobody can have read yet

Window* openMenu();
bool isOpenAbove(const Window&);  // a menu, a list or a tip
int modifierOf(int key);          // HotKeyModifier; 0: another key
