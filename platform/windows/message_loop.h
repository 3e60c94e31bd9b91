// The one message loop. Prompts, drags, modal dialogs and menus all wait in pumpMessages, so timers, palettes and
// worker threads go on living meanwhile.
#pragma once
#include <functional>

#include "core/wintypes.h"

struct MSG {
  HWND hwnd = nullptr;
  UINT message = 0;
  WPARAM wParam = 0;
  LPARAM lParam = 0;
  DWORD time = 0;
  CPoint pt;  // of the mouse, on the screen
};

// Delivers messages until done() says so; it is asked after each message and before each wait. When everything is
// delivered, whenIdle() may do a step of its own and answer true; with false the loop waits for the next event.
void pumpMessages(const std::function<bool()>& done, const std::function<bool()>& whenIdle = {});
// Delivers what waits now and returns. For long work that wants to stay alive.
void pumpWaitingMessages();

// What windows, timers and inputs do is nobody's to fail: the user is told why, and the loop goes on. Only what a modal
// window does ends whatever opened it. While nobody wants to hear of it exceptions pass.
extern std::function<void(const OdString& reason)> whenWorkFails;
bool runSafely(const std::function<void()>& work);  // false: it failed

// Something outside the window system to wake up for, like the console: ready() runs when the file can be read.
void watchInput(int fileDescriptor, std::function<void()> ready);
void unwatchInput(int fileDescriptor);
// Runs on the thread of the windows at its next wait. Any thread may call it.
void runLater(std::function<void()> work);

// Keys and mouse buttons held down. The script driver and the input queue of the editor set them.
void setKeyState(int virtualKey, bool down);
short GetKeyState(int virtualKey);       // negative while held
short GetAsyncKeyState(int virtualKey);  // exactly 0x8000 while held, else 0
CPoint GetCursorPos();                   // on the screen
bool isDragged(CPoint from, CPoint to);  // too far for a click
// Asked when the button has gone down: whether the mouse is moved before it goes up.
bool DragDetect(CPoint onScreen);

// Hooks of the loop. A filter sees each message before its window and swallows it with true; a watcher only looks;
// an idle function runs whenever the queue is empty. Removing one that isn't there is no error.
using MessageFilter = bool (*)(MSG*);
using MessageWatcher = void (*)(const MSG*);
using IdleFunction = void (*)();
int kvedRegisterFilterWinMsg(MessageFilter);
int kvedRemoveFilterWinMsg(MessageFilter);
int kvedRegisterWatchWinMsg(MessageWatcher);
int kvedRemoveWatchWinMsg(MessageWatcher);
int kvedRegisterOnIdleWinMsg(IdleFunction);
int kvedRemoveOnIdleWinMsg(IdleFunction);

// Milliseconds since the start. While a script advances the time itself, it stands still in between.
DWORD GetTickCount();
void useVirtualTime(bool);
void advanceTime(int milliseconds);  // real time passes by itself: this waits. Timers that fall due fire, in order
