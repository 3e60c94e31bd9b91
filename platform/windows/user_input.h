// What the user does at a desktop, in the order in which he does it. Shift, Ctrl and Alt count as they were held then.
#pragma once
#include <optional>

#include "core/wintypes.h"
#include "windows/message_loop.h"

class Window;

enum {
  VK_APPS = 93,      // opens the menu of what is chosen
  VK_DECIMAL = 110,  // of the number pad: types a comma on some keyboards
};

// A key is for the window that had the keyboard when it was pressed.
struct TypedKey {
  UINT message;     // WM_KEYDOWN and its kin
  int key;          // a virtual one
  wchar_t letter;   // 0: none, or that of the key itself
  int held;         // HotKeyModifier
  HWND window;      // that had the keyboard
  bool isRepeated;  // because it is held down
};
HWND windowWithKeyboard();  // the main one stands for all palettes, too
void takeTypedKeys();       // all that were pressed so far, before another window gets the keyboard
void postTyped(const TypedKey&);
void postFromMouse(HWND window, UINT message, WPARAM, LPARAM, int held);

// What in that window has the focus when the turn of the key comes. Where it has closed meanwhile, or another one lies
// over it, letters go to the command line, and Enter, Space, Delete and the like nowhere: none. Only what was typed for
// the command line itself goes on there as it was typed, Enter included.
std::optional<HWND> targetOf(const TypedKey&);

Window* openMenu();
bool isOpenAbove(const Window&);  // a menu, a list or a tip
int modifierOf(int key);          // HotKeyModifier; 0: another key
bool showsLetters();              // underlined, for Alt: while it is held, or a question waits without a chosen answer
bool isLetterKey(int key);        // or that of a digit
// The Menu key and Shift+F10 do what the right button does at that place.
bool opensMenu(int key);
void clickRight(const Window&, CPoint at);
