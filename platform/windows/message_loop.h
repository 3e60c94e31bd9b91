// The message loop. Prompts, drags, modal dialogs and menus all wait in pumpMessages, so timers, palettes and worker
// threads keep running meanwhile.
#pragma once
#include <functional>

#include "core/wintypes.h"

struct MSG {
  HWND hwnd = nullptr;
  UINT message = 0;
  WPARAM wParam = 0;
  LPARAM lParam = 0;
  DWORD time = 0;
  CPoint pt;  // mouse position on the screen
};

// Dispatches messages until done() returns true; done() is called after each message and before each wait. When the
// queue is empty, whenIdle() may do a unit of work and return true; if it returns false, the loop waits for the next
// event.
void pumpMessages(const std::function<bool()>& done, const std::function<bool()>& whenIdle = {});
// Dispatches the pending messages and returns, for long operations that must stay responsive.
void pumpWaitingMessages();

// Called with the reason when a handler of a window, timer or input throws; the loop then continues. Exceptions in the
// handlers of a modal window end the command that opened it. If this is unset, exceptions propagate.
extern std::function<void(const OdString& reason)> onHandlerException;
bool runSafely(const std::function<void()>& work);  // returns false if `work` threw an exception

// Adds another event source, such as the console: ready() is called when the file descriptor is readable.
void watchInput(int fileDescriptor, std::function<void()> ready);
void unwatchInput(int fileDescriptor);
// Queues work for the main thread. May be called from any thread.
void runLater(std::function<void()> work);

// State of keys and mouse buttons, set by the script driver and the editor's input queue.
void setKeyState(int virtualKey, bool down);
short GetKeyState(int virtualKey);       // negative if pressed
short GetAsyncKeyState(int virtualKey);  // 0x8000 if pressed, else 0
CPoint GetCursorPos();                   // in screen coordinates
bool isDragged(CPoint from, CPoint to);  // moved further than a click allows
// Call after a mouse button was pressed: waits until the mouse is moved (true) or the button is released (false).
bool DragDetect(CPoint onScreen);

// Hooks. A filter sees each message before its window does and swallows it by returning true; a watcher only observes;
// idle functions run whenever the queue is empty. Removing one that isn't registered is not an error.
using MessageFilter = bool (*)(MSG*);
using MessageWatcher = void (*)(const MSG*);
using IdleFunction = void (*)();
int kvedRegisterFilterWinMsg(MessageFilter);
int kvedRemoveFilterWinMsg(MessageFilter);
int kvedRegisterWatchWinMsg(MessageWatcher);
int kvedRemoveWatchWinMsg(MessageWatcher);
int kvedRegisterOnIdleWinMsg(IdleFunction);
int kvedRemoveOnIdleWinMsg(IdleFunction);

// Milliseconds since program start. With virtual time the clock advances only through advanceTime().
DWORD GetTickCount();
void useVirtualTime(bool);
void advanceTime(int milliseconds);  // fires the timers that fall due, in order; without virtual time it really waits
