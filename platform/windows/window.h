// The window tree below CWnd: Window is the base class of all controls. The script driver and the painter use it;
// commands and dialogs use CWnd and its subclasses instead.
#pragma once
#include "windows/constants.h"
#include "windows/font.h"

class CDC;
class CWnd;
struct Pixels;

// Synchronous; from another thread it waits for the result.
LRESULT SendMessage(HWND window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
void PostMessage(HWND window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0);  // may be called from any thread
bool IsWindow(HWND window);

// A window. Each kind of control is a subclass. An attached CWnd object sees all messages first and passes on those it
// doesn't handle.
class Window {
 public:
  struct Plan {
    std::wstring_view kind;  // "Button", "Edit", …; an unregistered kind is a plain area
    HWND parent = nullptr;   // the parent of a child window, else the owner
    int id = 0;
    DWORD style = 0, styleEx = 0;
    std::wstring_view text;
    CRect frame;
    CFont font;
  };
  // Returns null if WM_CREATE returned -1.
  static Window* make(const Plan& plan, CWnd* object = nullptr);
  static Window* of(HWND handle);  // null if the window was destroyed
  template <class T>
  static T* of(HWND handle) {
    return dynamic_cast<T*>(of(handle));
  }
  virtual ~Window();
  Window(const Window&) = delete;

  const HWND handle;
  OdString kind;
  int id = 0;
  DWORD style = 0, styleEx = 0;
  CRect frame;  // relative to the parent; for top-level windows in screen coordinates, without the caption bar
  CFont font;
  Window* parent = nullptr;
  std::vector<Window*> children;  // in tab order
  CWnd* object = nullptr;
  std::vector<std::unique_ptr<CWnd>> temporaryObjects;  // temporary CWnd objects created by CWnd::FromHandle
  OdString tip;
  OdString name;  // name for scripts, if there is no label
  HICON icon;     // icon in the caption bar
  bool redraws = true;
  bool isPlain = false;         // never painted
  bool hidesPointer = false;    // draws its own mouse cursor
  bool isMaximized = false;     // on the desktop
  int fieldHeight = 0;          // height of the field that this pop-up belongs to: it opens below or above it
  bool needsPresenting = true;  // top-level windows: something changed since the screen displayed it last

  // Default behaviour for a message that the CWnd object didn't handle.
  virtual LRESULT respond(UINT message, WPARAM wParam, LPARAM lParam);
  virtual void paint(CDC&) {}
  virtual OdString text() const { return text_; }
  virtual void setText(std::wstring_view text);
  virtual void styleChanged() {}
  virtual void setFont(const CFont& next);

  // Items that the user can choose: rows, entries, pages. revealItem scrolls to an item and returns its rectangle.
  virtual int itemCount() const { return 0; }
  virtual OdString itemText(int /*item*/, int /*column*/ = 0) const { return {}; }
  virtual CRect revealItem(int /*item*/, int /*column*/ = 0) { return {}; }
  virtual bool canChooseItem(int /*item*/) const { return true; }
  // Rectangle and state of an item's check box; empty if it has none.
  virtual CRect checkBox(int /*item*/, bool& /*on*/) { return {}; }
  virtual OdString tipAt(CPoint) const { return tip; }  // tooltip, or the full text if it is truncated there
  virtual OdString state() const { return {}; }         // readable state for scripts: "on", "Red", "row 2 of 7"

  // Sent to a list by the script driver: scroll to a child control (kReveal), or apply its text (kTake). lParam: the
  // child.
  static constexpr UINT kReveal = 0x7F03, kTake = 0x7F04;

  void destroy();
  bool isDestroyed() const { return destroyed_; }
  bool isShown() const;       // including all parents
  bool isEnabled() const;     // including all parents; a floating palette also depends on the main window
  bool looksEnabled() const;  // also true for the controls of a dialog that is disabled by another one
  void show(bool on);
  void enable(bool on);
  void move(const CRect& newFrame);
  void setParent(Window* newParent);
  void placeAfter(Window* sibling);  // in the tab order
  void setStyle(DWORD newStyle);

  Window* topLevel();
  Window* owner() const;                        // for top-level windows: it stays above its owner and is hidden with it
  Window* find(int id);                         // child with this id
  bool isInside(const Window* ancestor) const;  // or the same window
  CRect client() const { return {0, 0, frame.Width(), frame.Height()}; }
  CPoint screenOrigin() const;

  void invalidate();
  void invalidateWithParts();
  bool isInvalid() const { return invalid_; }
  void paintNow();  // repaints this window if it is invalid
  void markForPresenting() { topLevel()->needsPresenting = true; }
  Pixels& surface();  // bitmap with the last painted contents

  // Notify the parent.
  LRESULT command(int code);
  LRESULT notify(struct Notification& notification);
  // Asks the parent for the colours of this control and selects them into dc. Returns null for the default background.
  const struct CBrush* askColors(CDC& dc, UINT message);

 protected:
  explicit Window();
  OdString text_;

 private:
  Window* madeFor_ = nullptr;  // original owner, even if the window was moved into another parent since
  bool invalid_ = true, destroyed_ = false, painting_ = false;
  std::unique_ptr<Pixels> surface_;
};

// Registers the class of a kind of window: static const WindowKind<ButtonWindow> button(L"Button");
using MakeWindow = Window* (*)();
void registerWindowKind(const wchar_t* kind, MakeWindow make);
template <class T>
struct WindowKind {
  explicit WindowKind(const wchar_t* kind) {
    registerWindowKind(kind, [] { return static_cast<Window*>(new T); });
  }
};

// Focus, mouse capture and active window. focusWindow() returns the new window before any focus messages are sent.
Window* focusWindow();
void setFocus(Window* window);
void giveFocusBack(HWND window);  // restores the focus to a window that was disabled briefly, unless it was moved since
bool isPushButton(const Window& window);
Window* defaultButton(Window* dialog);  // the button that Enter presses, unless another button has the focus
// Next or previous tab stop, child dialogs included. From null: the first or the last one.
Window* nextTabStop(Window* dialog, Window* from, int step);
Window* captureWindow();
void setCapture(Window* window);  // null releases the capture
Window* activeWindow();
void activate(Window* topLevel);
std::vector<Window*> topLevelWindows();  // bottom to top

// Timers and hot keys are removed when their window is destroyed.
void startTimer(HWND window, uintptr_t id, int milliseconds);
void stopTimer(HWND window, uintptr_t id);
bool addHotKey(HWND window, int id, int modifiers, int key);
bool pressHotKey(int modifiers, int key);  // true if a window has registered it
void forgetMessages(HWND window);
// Sends one WM_MOUSELEAVE when the mouse has left the window, or one WM_MOUSEHOVER when it rests there.
void trackMouse(Window* window, bool hover);
bool paintInvalidWindow();  // repaints one invalid window; false if there is none
