// CWnd, the base class of all window objects: a wrapper around a window handle. Its methods do nothing while there is
// no window.
//
// A subclass handles the usual messages by overriding OnSize, OnTimer, …; the base implementation passes the message on
// to the control. Notifications from controls are handled by callbacks registered in the constructor:
//
//   on(BN_CLICKED, 1009, &BlockDialog::pickPoint);
//   on(EN_KILLFOCUS, {1004, 1006, 1008}, &BlockDialog::coordinateLeft);       // void f() or void f(int id)
//   on(LVN_ITEMCHANGED, 375, &BlockDialog::rowChanged);                       // void f(Notification&)
//   onMessage(WM_USER + 100, &ProgressDialog::passed);                        // LRESULT f(WPARAM, LPARAM) or void f()
//   reflect(CBN_CLOSEUP, &ColorBox::closedUp);                                // in a control: before its parent
//
// A handler that returns false lets the next handler see the notification too. Handlers registered last are called
// first, so a subclass takes precedence over its base.
#pragma once
#include <functional>
#include <typeinfo>

#include "core/text.h"
#include "windows/constants.h"
#include "windows/font.h"

class CDC;
class Window;
struct CBrush;
struct COMPAREITEMSTRUCT;
struct DELETEITEMSTRUCT;
struct DRAWITEMSTRUCT;
struct DroppedFiles;
struct MEASUREITEMSTRUCT;
struct MINMAXINFO;
struct MSG;
struct Notification;
struct Pixels;

class CWnd {
 public:
  CWnd() = default;
  virtual ~CWnd();
  CWnd(const CWnd&) = delete;
  CWnd& operator=(const CWnd&) = delete;

  HWND m_hWnd = nullptr;
  Window* window() const;  // null if there is no window

  // Returns the object of a window. Creates a temporary one, valid as long as the window, if it has none. Null for a
  // null handle.
  static CWnd* FromHandle(HWND window);

  // Creates a control by its kind ("Edit", "Button", …) or a plain area to draw on.
  bool Create(const wchar_t* kind, std::wstring_view text, DWORD style, const CRect& frame, CWnd* parent, int id,
              DWORD styleEx = 0);
  // Attaches this object to an existing window, e.g. a control of a dialog.
  bool SubclassWindow(HWND window);
  bool SubclassDlgItem(int id, CWnd* parent);
  virtual BOOL DestroyWindow();

  // The window's object as a T. If there is no window, returns an object without one, on which calls do nothing.
  template <class T>
  static T& of(HWND window);

  // Child windows. GetDlgItem returns null for a missing one; item<T> returns an object without a window instead and
  // records the missing control in missingControls().
  CWnd* GetDlgItem(int id) const;
  template <class T>
  T& item(int id) const;
  int GetDlgCtrlID() const;
  CWnd* GetParent() const;  // the owner of a top-level window
  CWnd* GetTopLevelParent() const;
  CWnd* GetNextDlgTabItem(CWnd* from, bool previous = false) const;
  std::vector<CWnd*> children() const;  // in tab order

  // For several controls at once.
  void EnableItems(std::initializer_list<int> ids, bool on) const;
  void ShowItems(std::initializer_list<int> ids, bool on) const;
  OdString GetDlgItemText(int id) const;
  void SetDlgItemText(int id, std::wstring_view text) const;
  int IsDlgButtonChecked(int id) const;
  void CheckDlgButton(int id, int state) const;
  void CheckRadioButton(int first, int last, int checked) const;

  OdString GetWindowText() const;
  int GetWindowTextLength() const { return GetWindowText().getLength(); }
  void SetWindowText(std::wstring_view text) const;
  CFont GetFont() const;
  void SetFont(const CFont& font) const;
  DWORD GetStyle() const;
  bool ModifyStyle(DWORD remove, DWORD add) const;
  bool ModifyStyleEx(DWORD remove, DWORD add) const;
  void SetIcon(const HICON& icon) const;
  void SetTip(std::wstring_view text) const;

  bool ShowWindow(int command) const;  // returns whether it was visible before
  bool IsWindowVisible() const;
  bool EnableWindow(bool on = true) const;  // returns whether it was disabled before
  bool IsWindowEnabled() const;
  CRect GetWindowRect() const;  // in screen coordinates
  CRect GetClientRect() const;
  void MoveWindow(const CRect& frame) const;  // relative to the parent
  void SetWindowPos(int x, int y, int width, int height) const;
  void CenterWindow() const;
  void ClientToScreen(CRect& rect) const;
  void ClientToScreen(CPoint& point) const;
  void ScreenToClient(CRect& rect) const;
  void ScreenToClient(CPoint& point) const;

  CWnd* SetFocus() const;  // returns the window that had the focus
  static CWnd* GetFocus();
  bool HasFocus() const;  // also true if a child has it, like the edit field of a combo box
  static CWnd* GetActiveWindow();
  CWnd* SetCapture() const;
  static CWnd* GetCapture();
  static void ReleaseCapture();
  void BringWindowToTop() const;
  void DragAcceptFiles(bool on = true) const { ModifyStyleEx(on ? 0 : WS_EX_ACCEPTFILES, on ? WS_EX_ACCEPTFILES : 0); }
  void TrackMouse(bool hover = false) const;  // requests one WM_MOUSELEAVE or WM_MOUSEHOVER

  void Invalidate() const;
  void UpdateWindow() const;
  void RedrawWindow() const;
  void SetRedraw(bool on) const;
  Pixels* pixels() const;  // the window's bitmap

  LRESULT SendMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const;
  void PostMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const;
  void SetTimer(uintptr_t id, int milliseconds) const;
  void KillTimer(uintptr_t id) const;
  bool RegisterHotKey(int id, int modifiers, int key) const;

  // Tooltip for a position in the window: its tip, or the full text of a cell that is cut off.
  virtual OdString GetToolTip(CPoint) const;

  // A message passes through these functions in this order. Each may be overridden; the base implementation calls the
  // next.
  virtual BOOL PreTranslateMessage(MSG* message);  // before the message is dispatched; TRUE swallows it
  virtual LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam);
  virtual LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam);  // default behaviour of the control
  virtual BOOL OnCommand(WPARAM wParam, LPARAM lParam);
  virtual BOOL OnNotify(WPARAM wParam, LPARAM lParam, LRESULT* result);
  // Notification that the control itself sees first.
  virtual BOOL OnChildNotify(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result);

  void Attach(HWND window);
  HWND Detach();

 protected:
  struct Event {
    int code, id;
    Notification* notification;  // null for WM_COMMAND, which has only a code
  };
  template <class F>
  void on(int code, int id, F handler) {
    commandHandlers_.push_back({kFromChild, code, id, commandHandler(handler)});
  }
  template <class F>
  void on(int code, std::initializer_list<int> ids, F handler) {
    for (int id : ids) on(code, id, handler);
  }
  template <class F>
  void reflect(int code, F handler) {
    commandHandlers_.push_back({kReflected, code, 0, commandHandler(handler)});
  }
  template <class F>
  void onMessage(UINT message, F handler) {
    messageHandlers_.push_back({message, messageHandler(handler)});
  }

  virtual void PreSubclassWindow() {}
  virtual void PostNcDestroy() {}
  LRESULT Default();  // passes the current message on to the control

  virtual int OnCreate() { return int(Default()); }  // -1 cancels the creation
  virtual void OnDestroy() { Default(); }
  virtual void OnClose() { Default(); }
  virtual void OnShowWindow(BOOL) { Default(); }
  virtual void OnEnable(BOOL) { Default(); }
  virtual void OnActivate(BOOL) { Default(); }
  virtual void OnSize(UINT /*SizeType*/, int /*width*/, int /*height*/) { Default(); }
  virtual void OnMove(int, int) { Default(); }
  virtual void OnGetMinMaxInfo(MINMAXINFO&) { Default(); }
  virtual void OnPaint() { Default(); }
  virtual BOOL OnEraseBkgnd(CDC&) { return BOOL(Default()); }
  // Colours of a child control; returning null keeps the default background.
  virtual const CBrush* OnCtlColor(CDC&, CWnd&, UINT /*message*/) { return reinterpret_cast<const CBrush*>(Default()); }
  virtual void OnTimer(uintptr_t) { Default(); }
  virtual void OnHotKey(int) { Default(); }
  virtual void OnSetFocus(CWnd* /*old*/) { Default(); }
  virtual void OnKillFocus(CWnd* /*next*/) { Default(); }
  virtual void OnKeyDown(int) { Default(); }
  virtual void OnKeyUp(int) { Default(); }
  virtual void OnChar(wchar_t) { Default(); }
  virtual void OnMouseMove(UINT, CPoint) { Default(); }
  virtual void OnLButtonDown(UINT, CPoint) { Default(); }
  virtual void OnLButtonUp(UINT, CPoint) { Default(); }
  virtual void OnLButtonDblClk(UINT, CPoint) { Default(); }
  virtual void OnRButtonDown(UINT, CPoint) { Default(); }
  virtual void OnRButtonUp(UINT, CPoint) { Default(); }
  virtual BOOL OnMouseWheel(int /*delta*/, CPoint) { return BOOL(Default()); }
  virtual void OnMouseHover(CPoint) { Default(); }
  virtual void OnMouseLeave() { Default(); }
  virtual void OnCaptureChanged(CWnd*) { Default(); }
  virtual void OnContextMenu(CWnd*, CPoint /*screen coordinates*/) { Default(); }
  virtual void OnDropFiles(const DroppedFiles&) { Default(); }
  virtual void OnHScroll(int /*ScrollCode*/, int /*position*/, CWnd* /*bar*/) { Default(); }
  virtual void OnVScroll(int, int, CWnd*) { Default(); }
  virtual BOOL OnHelpInfo() { return BOOL(Default()); }

  // For owner-drawn controls: called on the control's own object.
  virtual void DrawItem(const DRAWITEMSTRUCT&);
  virtual void MeasureItem(MEASUREITEMSTRUCT&) {}
  virtual int CompareItem(const COMPAREITEMSTRUCT&) { return 0; }
  virtual void DeleteItem(const DELETEITEMSTRUCT&) {}
  virtual int VKeyToItem(int /*key*/, int /*caret item*/) { return -1; }      // -1: the list handles the key itself
  virtual const CBrush* CtlColor(CDC&, UINT /*message*/) { return nullptr; }  // background brush; null for the default

 private:
  enum Source { kFromChild, kReflected };
  using CommandHandler = std::function<bool(const Event&)>;
  using MessageHandler = std::function<LRESULT(WPARAM, LPARAM)>;

  template <class D, class R, class... A>
  auto bound(R (D::*method)(A...)) {
    return [object = static_cast<D*>(this), method](A... a) { return (object->*method)(std::forward<A>(a)...); };
  }
  template <class F>
  auto bound(F function) {
    return function;
  }
  template <class F>
  CommandHandler commandHandler(F handler) {
    return [f = bound(handler)](const Event& e) mutable {
      const auto call = [&] {
        if constexpr (std::is_invocable_v<decltype(f)&, Notification&>) {
          return f(*e.notification);
        } else if constexpr (std::is_invocable_v<decltype(f)&, int>) {
          return f(e.id);
        } else {
          return f();
        }
      };
      if constexpr (std::is_void_v<decltype(call())>) {
        call();
        return true;
      } else {
        return bool(call());
      }
    };
  }
  template <class F>
  MessageHandler messageHandler(F handler) {
    return [f = bound(handler)](WPARAM w, LPARAM l) mutable -> LRESULT {
      const auto call = [&] {
        if constexpr (std::is_invocable_v<decltype(f)&, WPARAM, LPARAM>) {
          return f(w, l);
        } else {
          return f();
        }
      };
      if constexpr (std::is_void_v<decltype(call())>) {
        call();
        return 0;
      } else {
        return LRESULT(call());
      }
    };
  }
  bool callHandler(Source source, const Event& event);
  LRESULT dispatch(UINT message, WPARAM wParam, LPARAM lParam);

  static CWnd* temporaryObject(HWND window, const std::type_info& type, CWnd* (*make)());
  HWND knownItem(int id) const;  // null if it is missing; then it is recorded for missingControls()

  struct CommandEntry {
    Source source;
    int code, id;
    CommandHandler handler;
  };
  struct MessageEntry {
    UINT message;
    MessageHandler handler;
  };
  std::vector<CommandEntry> commandHandlers_;
  std::vector<MessageEntry> messageHandlers_;
  bool owns_ = false;  // this object created the window and destroys it
};

template <class T>
T& CWnd::of(HWND window) {
  static T none;
  CWnd* object = FromHandle(window);
  if (!object) return none;
  if (T* typed = dynamic_cast<T*>(object)) return *typed;
  return *static_cast<T*>(temporaryObject(window, typeid(T), [] { return static_cast<CWnd*>(new T); }));
}

template <class T>
T& CWnd::item(int id) const {
  return of<T>(knownItem(id));
}

// Controls that code asked for but layouts lack, e.g. "Array (366) has no control 1066". Tests fail if there are any.
const std::vector<OdString>& missingControls();
