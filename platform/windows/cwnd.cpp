/*
 * Links window objects to the Window that holds a window's real state, and routes messages to
 * them. Calls such as SetWindowText look the Window up by handle and do nothing when there is
 * none. A message enters at WindowProc, which notes it in a shared pointer, tries the registered
 * handlers and otherwise lets dispatch call a virtual method. The base versions of those methods
 * end in Default, which hands the noted message to Window::respond. Notifications from a control
 * go to the control's own object first and to the parent's handlers only if it declines.
 */
#include "windows/cwnd.h"

#include "windows/device_context.h"
#include "windows/message_loop.h"
#include "windows/notification.h"
#include "windows/window.h"

namespace {

// The parameters as WindowProc received them. Default replays these, so an override that changes
// its own arguments doesn't change what the control gets.
struct Current {
  UINT message;
  WPARAM wParam;
  LPARAM lParam;
};
// Points into the stack frame of a running WindowProc, and is null when none is running.
const Current* current = nullptr;  // message that the innermost WindowProc is handling

// Makes a message the current one for the lifetime of this object. Messages nest: if a handler for
// WM_SIZE sends WM_PAINT, the destructor brings WM_SIZE back, so a later Default() in that handler
// still passes on the right one. The address of the member is published, so an instance must stay
// where it was constructed.
struct Answering {
  Current here;
  const Current* outer;
  Answering(UINT m, WPARAM w, LPARAM l) : here{m, w, l}, outer(std::exchange(current, &here)) {}
  ~Answering() { current = outer; }
};

HWND handleOf(LPARAM l) { return reinterpret_cast<HWND>(l); }

// Reads a message parameter as a reference to the structure it points to. Nothing is checked, so
// the caller must pick T by the message, and the pointer must not be null.
template <class T>
T& in(LPARAM l) {
  return *reinterpret_cast<T*>(l);
}

}  // namespace

// A temporary object isn't the window's registered object, so it leaves here without touching the
// window. Detaching comes before destroy(), because the derived part of this object is already
// gone and must get no more messages. A window taken over by SubclassWindow alone lives on, as
// only Create sets owns_.
CWnd::~CWnd() {
  Window* w = window();
  if (!w || w->object != this) return;
  Detach();
  if (owns_) w->destroy();
}

Window* CWnd::window() const { return m_hWnd ? Window::of(m_hWnd) : nullptr; }

CWnd* CWnd::FromHandle(HWND handle) {
  Window* w = Window::of(handle);
  if (!w) return nullptr;
  // The temporary made here is a plain CWnd. of<T> asks for its own type, so a window can have
  // several temporaries, one for each type requested.
  return w->object ? w->object : temporaryObject(handle, typeid(CWnd), [] { return new CWnd; });
}

// Finds or makes the window's temporary of exactly this type; one of a derived type doesn't match.
// The handle must belong to an existing window, which both callers have established through
// FromHandle or its lookup.
CWnd* CWnd::temporaryObject(HWND handle, const std::type_info& type, CWnd* (*make)()) {
  Window* w = Window::of(handle);
  for (const auto& object : w->temporaryObjects)
    if (typeid(*object) == type) return object.get();
  CWnd* object = make();
  // Sets the handle directly instead of calling Attach, so that w->object stays free for a real
  // subclass and messages aren't routed to the temporary. The window's list owns the object.
  object->m_hWnd = handle;
  w->temporaryObjects.emplace_back(object);
  return object;
}

// Links both directions and replaces whatever object the window had. The checks that both sides
// are free are in SubclassWindow.
void CWnd::Attach(HWND handle) {
  m_hWnd = handle;
  if (Window* w = window()) w->object = this;
}

// Clears the window's link only if it leads here, so detaching a temporary can't cut off the
// registered object. The window itself stays alive, and its handle is returned.
HWND CWnd::Detach() {
  Window* w = window();
  if (w && w->object == this) w->object = nullptr;
  return std::exchange(m_hWnd, nullptr);
}

bool CWnd::Create(const wchar_t* kind, std::wstring_view text, DWORD style, const CRect& frame, CWnd* parent, int id,
                  DWORD styleEx) {
  if (m_hWnd) return false;
  owns_ = true;
  Window* over = parent ? parent->window() : nullptr;
  Window::Plan plan{kind, parent ? parent->m_hWnd : nullptr, id, style, styleEx, text, frame, {}};
  // The new window starts with the font of its parent; without a parent the plan keeps its
  // default.
  if (over) plan.font = over->font;
  if (!Window::make(plan, this)) return false;
  PreSubclassWindow();
  return true;
}

// Fails if the window doesn't exist, if this object already has one, or if the window already has
// a registered object. Temporaries don't count, so an earlier GetDlgItem for the same control does
// no harm.
bool CWnd::SubclassWindow(HWND handle) {
  Window* w = Window::of(handle);
  if (!w || m_hWnd || w->object) return false;
  Attach(handle);
  PreSubclassWindow();
  return true;
}

bool CWnd::SubclassDlgItem(int id, CWnd* parent) {
  CWnd* child = parent ? parent->GetDlgItem(id) : nullptr;
  return child && SubclassWindow(child->m_hWnd);
}

BOOL CWnd::DestroyWindow() {
  Window* w = window();
  if (!w) return FALSE;
  // If WM_NCDESTROY arrives during this call, PostNcDestroy may delete this object, so no member
  // may be used afterwards.
  w->destroy();
  return TRUE;
}

CWnd* CWnd::GetDlgItem(int id) const {
  Window* w = window();
  Window* child = w ? w->find(id) : nullptr;
  return child ? FromHandle(child->handle) : nullptr;
}

static std::vector<OdString>& missing() {
  static std::vector<OdString> controls;
  return controls;
}
const std::vector<OdString>& missingControls() { return missing(); }

// Looks up a child for item<T>. Only windows of the kind "Dialog" record a missing control; others
// just return null. The same fault is recorded and printed once, however often the code asks for
// the control.
HWND CWnd::knownItem(int id) const {
  const Window* w = window();
  const Window* child = w ? const_cast<Window*>(w)->find(id) : nullptr;
  if (child || !w || w->kind != L"Dialog") return child ? child->handle : nullptr;
  const OdString fault = formatText(L"%s (%d) has no control %d", w->text(), w->id, id);
  if (std::find(missing().begin(), missing().end(), fault) == missing().end()) {
    missing().push_back(fault);
    kvutPrintf(L"\n%s.\n", fault);
  }
  return nullptr;
}

int CWnd::GetDlgCtrlID() const { return window() ? window()->id : 0; }

CWnd* CWnd::GetParent() const {
  Window* w = window();
  Window* over = !w ? nullptr : w->parent ? w->parent : w->owner();
  return over ? FromHandle(over->handle) : nullptr;
}

CWnd* CWnd::GetTopLevelParent() const { return window() ? FromHandle(window()->topLevel()->handle) : nullptr; }

CWnd* CWnd::GetNextDlgTabItem(CWnd* from, bool previous) const {
  Window* next = window() ? nextTabStop(window(), from ? from->window() : nullptr, previous ? -1 : 1) : nullptr;
  return next ? FromHandle(next->handle) : nullptr;
}

// Children without an object of their own get temporaries here, so the list has an entry for each
// child.
std::vector<CWnd*> CWnd::children() const {
  std::vector<CWnd*> out;
  if (Window* w = window())
    for (Window* child : w->children) out.push_back(FromHandle(child->handle));
  return out;
}

// Goes through item<CWnd>, so an id without a control is skipped and the rest are still handled.
// The other methods that take control ids below work the same way.
void CWnd::EnableItems(std::initializer_list<int> ids, bool on) const {
  for (int id : ids) item<CWnd>(id).EnableWindow(on);
}
void CWnd::ShowItems(std::initializer_list<int> ids, bool on) const {
  for (int id : ids) item<CWnd>(id).ShowWindow(on ? SW_SHOW : SW_HIDE);
}
OdString CWnd::GetDlgItemText(int id) const { return item<CWnd>(id).GetWindowText(); }
void CWnd::SetDlgItemText(int id, std::wstring_view text) const { item<CWnd>(id).SetWindowText(text); }
int CWnd::IsDlgButtonChecked(int id) const { return int(item<CWnd>(id).SendMessage(BM_GETCHECK)); }
void CWnd::CheckDlgButton(int id, int state) const { item<CWnd>(id).SendMessage(BM_SETCHECK, WPARAM(state)); }
// Sends a state to each id from first to last, both included. With 10, 12 and 11, the controls 10
// and 12 get 0 and 11 gets 1. The ids must be contiguous, since a gap in a dialog is recorded as a
// missing control.
void CWnd::CheckRadioButton(int first, int last, int checked) const {
  for (int id = first; id <= last; ++id) CheckDlgButton(id, id == checked);
}

OdString CWnd::GetWindowText() const { return window() ? window()->text() : OdString(); }
void CWnd::SetWindowText(std::wstring_view text) const {
  if (Window* w = window()) w->setText(text);
}
CFont CWnd::GetFont() const { return window() ? window()->font : CFont(); }
void CWnd::SetFont(const CFont& font) const {
  if (Window* w = window()) w->setFont(font);
}

DWORD CWnd::GetStyle() const { return window() ? window()->style : 0; }
// Removes before it adds, so a bit in both masks ends up set. Style 6 with remove 2 and add 1
// becomes 5 and returns true; the result is false if the style is the same afterwards.
bool CWnd::ModifyStyle(DWORD remove, DWORD add) const {
  Window* w = window();
  if (!w) return false;
  const DWORD old = w->style;
  w->setStyle((old & ~remove) | add);
  return w->style != old;
}
// Unlike ModifyStyle, returns true whenever there is a window, even if no bit changed.
bool CWnd::ModifyStyleEx(DWORD remove, DWORD add) const {
  Window* w = window();
  if (!w) return false;
  w->styleEx = (w->styleEx & ~remove) | add;
  w->invalidate();
  return true;
}
void CWnd::SetIcon(const HICON& icon) const {
  if (Window* w = window()) w->icon = icon;
}
void CWnd::SetTip(std::wstring_view text) const {
  if (Window* w = window()) w->tip = text;
}

OdString CWnd::GetToolTip(CPoint point) const { return window() ? window()->tipAt(point) : OdString(); }

// Any command but SW_HIDE shows the window. The old state is read first, and from the window's own
// WS_VISIBLE flag, whereas IsWindowVisible asks isShown().
bool CWnd::ShowWindow(int command) const {
  const bool visible = GetStyle() & WS_VISIBLE;
  if (Window* w = window()) w->show(command != SW_HIDE);
  return visible;
}
bool CWnd::IsWindowVisible() const { return window() && window()->isShown(); }
bool CWnd::EnableWindow(bool on) const {
  const bool disabled = GetStyle() & WS_DISABLED;
  if (Window* w = window()) w->enable(on);
  return disabled;
}
bool CWnd::IsWindowEnabled() const { return window() && !(window()->style & WS_DISABLED); }

// The client area moved to screen coordinates. MoveWindow expects coordinates relative to the
// parent, so for a child convert the result with the parent's ScreenToClient first.
CRect CWnd::GetWindowRect() const {
  CRect rect = GetClientRect();
  ClientToScreen(rect);
  return rect;
}
CRect CWnd::GetClientRect() const { return window() ? window()->client() : CRect(); }
void CWnd::MoveWindow(const CRect& frame) const {
  if (Window* w = window()) w->move(frame);
}
void CWnd::SetWindowPos(int x, int y, int width, int height) const { MoveWindow({x, y, x + width, y + height}); }
void CWnd::CenterWindow() const {
  Window* w = window();
  if (!w) return;
  // Centres in the parent's client area, else over the owner's frame, else in a fixed area. There,
  // a window of 400 x 300 gets x = (1280 - 400) / 2 = 440 and y = (800 - 300) / 2 = 250.
  const CRect around = w->parent ? w->parent->client() : w->owner() ? w->owner()->frame : CRect{0, 0, 1280, 800};
  const int x = around.left + (around.Width() - w->frame.Width()) / 2,
            y = around.top + (around.Height() - w->frame.Height()) / 2;
  w->move({x, y, x + w->frame.Width(), y + w->frame.Height()});
}
void CWnd::ClientToScreen(CPoint& p) const {
  if (window()) p = p + window()->screenOrigin();
}
void CWnd::ScreenToClient(CPoint& p) const {
  if (window()) p = p - window()->screenOrigin();
}
void CWnd::ClientToScreen(CRect& r) const {
  if (window()) r.OffsetRect(window()->screenOrigin().x, window()->screenOrigin().y);
}
void CWnd::ScreenToClient(CRect& r) const {
  if (window()) r.OffsetRect(-window()->screenOrigin().x, -window()->screenOrigin().y);
}

CWnd* CWnd::SetFocus() const {
  // Must be read before the focus moves. The result is null if no window had it.
  CWnd* old = GetFocus();
  if (window()) setFocus(window());
  return old;
}
CWnd* CWnd::GetFocus() { return focusWindow() ? FromHandle(focusWindow()->handle) : nullptr; }
bool CWnd::HasFocus() const { return window() && focusWindow() && focusWindow()->isInside(window()); }
CWnd* CWnd::GetActiveWindow() { return activeWindow() ? FromHandle(activeWindow()->handle) : nullptr; }
CWnd* CWnd::SetCapture() const {
  CWnd* old = GetCapture();
  if (window()) setCapture(window());
  return old;
}
CWnd* CWnd::GetCapture() { return captureWindow() ? FromHandle(captureWindow()->handle) : nullptr; }
void CWnd::ReleaseCapture() { setCapture(nullptr); }
void CWnd::BringWindowToTop() const {
  if (window()) activate(window()->topLevel());
}
void CWnd::TrackMouse(bool hover) const { trackMouse(window(), hover); }

void CWnd::Invalidate() const {
  if (Window* w = window()) w->invalidate();
}
void CWnd::UpdateWindow() const {
  if (Window* w = window(); w && w->isShown()) w->paintNow();
}
// Marks the window first and paints second. A hidden window is only marked, as UpdateWindow skips
// it.
void CWnd::RedrawWindow() const {
  Invalidate();
  UpdateWindow();
}
// Invalidates in both cases; when drawing is switched on again, this gets the changes made in the
// meantime onto the screen.
void CWnd::SetRedraw(bool on) const {
  if (Window* w = window()) {
    w->redraws = on;
    w->invalidate();
  }
}
Pixels* CWnd::pixels() const { return window() ? &window()->surface() : nullptr; }

// The :: selects the global function; a plain name would find this member instead.
LRESULT CWnd::SendMessage(UINT m, WPARAM w, LPARAM l) const { return ::SendMessage(m_hWnd, m, w, l); }
void CWnd::PostMessage(UINT m, WPARAM w, LPARAM l) const { ::PostMessage(m_hWnd, m, w, l); }
void CWnd::SetTimer(uintptr_t id, int milliseconds) const { startTimer(m_hWnd, id, milliseconds); }
void CWnd::KillTimer(uintptr_t id) const { stopTimer(m_hWnd, id); }
bool CWnd::RegisterHotKey(int id, int modifiers, int key) const { return addHotKey(m_hWnd, id, modifiers, key); }

BOOL CWnd::PreTranslateMessage(MSG*) { return FALSE; }

// Uses the message of the innermost WindowProc, whichever object that belongs to. Call it only
// while this object is handling a message; with none in progress it returns 0.
LRESULT CWnd::Default() { return current ? DefWindowProc(current->message, current->wParam, current->lParam) : 0; }

LRESULT CWnd::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
  Window* w = window();
  return w ? w->respond(message, wParam, lParam) : 0;
}

// Only the newest handler registered for a message runs, and its result is final: neither older
// handlers nor dispatch see the message. A handler that wants the usual behaviour as well has to
// call Default().
LRESULT CWnd::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
  Answering answering(message, wParam, lParam);
  // Counts down without wrapping: with two entries it visits 1, then 0, and with none the body
  // never runs.
  for (size_t i = messageHandlers_.size(); i-- > 0;) {
    if (messageHandlers_[i].message != message) continue;
    const MessageHandler handler = messageHandlers_[i].handler;  // copy: the handler may delete this object
    return handler(wParam, lParam);
  }
  return dispatch(message, wParam, lParam);
}

LRESULT CWnd::dispatch(UINT message, WPARAM w, LPARAM l) {
  // Offers the message to the registered object of a child. Returns 0 if there is none, if it is
  // this object, or if it declines, so 0 doesn't tell whether the child answered.
  const auto toChild = [&](HWND child) {
    CWnd* object = Window::of(child) ? Window::of(child)->object : nullptr;
    LRESULT result = 0;
    return object && object != this && object->OnChildNotify(message, w, l, &result) ? result : LRESULT(0);
  };
  switch (message) {
    case WM_COMMAND:
      return OnCommand(w, l) ? 0 : Default();
    case WM_NOTIFY: {
      LRESULT result = 0;
      return OnNotify(w, l, &result) ? result : Default();
    }
    case WM_DRAWITEM:
      return toChild(in<DRAWITEMSTRUCT>(l).hwndItem);
    case WM_MEASUREITEM:
    case WM_COMPAREITEM:
    case WM_DELETEITEM:
      return toChild(reinterpret_cast<HWND>(w));
    case WM_VKEYTOITEM: {
      Window* list = Window::of(reinterpret_cast<HWND>(w));
      // A list without an object must yield -1, which lets it handle the key itself; the 0 that
      // toChild falls back to wouldn't say that.
      return list && list->object ? toChild(list->handle) : -1;
    }
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSTATIC: {
      CWnd* child = FromHandle(handleOf(l));
      // A brush from the control's own object wins. Only when that is null does the parent's
      // OnCtlColor choose.
      if (LRESULT own = toChild(handleOf(l))) return own;
      return child ? reinterpret_cast<LRESULT>(OnCtlColor(*reinterpret_cast<CDC*>(w), *child, message)) : 0;
    }
    case WM_CREATE:
      return OnCreate();
    case WM_DESTROY:
      OnDestroy();
      return 0;
    case WM_NCDESTROY:
      // The order matters: Default() needs the handle that Detach() clears, and PostNcDestroy()
      // has to come last because this object may be gone after it.
      Default();
      Detach();
      PostNcDestroy();  // may delete this object
      return 0;
    case WM_CLOSE:
      OnClose();
      return 0;
    case WM_SHOWWINDOW:
      OnShowWindow(BOOL(w));
      return 0;
    case WM_ENABLE:
      OnEnable(BOOL(w));
      return 0;
    case WM_ACTIVATE:
      OnActivate(BOOL(w));
      return 0;
    case WM_SIZE:
      // The width is in the low word and the height in the high word: 0x01E00280 means 640 x 480.
      OnSize(UINT(w), LOWORD(uintptr_t(l)), HIWORD(uintptr_t(l)));
      return 0;
    case WM_MOVE:
      OnMove(pointFrom(l).x, pointFrom(l).y);
      return 0;
    case WM_GETMINMAXINFO:
      OnGetMinMaxInfo(in<MINMAXINFO>(l));
      return 0;
    case WM_PAINT:
      OnPaint();
      return 0;
    case WM_ERASEBKGND:
      // wParam carries a pointer to a CDC object here, not a device context handle.
      return OnEraseBkgnd(*reinterpret_cast<CDC*>(w));
    case WM_TIMER:
      OnTimer(w);
      return 0;
    case WM_HOTKEY:
      OnHotKey(int(w));
      return 0;
    case WM_SETFOCUS:
      OnSetFocus(FromHandle(reinterpret_cast<HWND>(w)));
      return 0;
    case WM_KILLFOCUS:
      OnKillFocus(FromHandle(reinterpret_cast<HWND>(w)));
      return 0;
    case WM_KEYDOWN:
      OnKeyDown(int(w));
      return 0;
    case WM_KEYUP:
      OnKeyUp(int(w));
      return 0;
    case WM_CHAR:
      OnChar(wchar_t(w));
      return 0;
    case WM_MOUSEMOVE:
      OnMouseMove(UINT(w), pointFrom(l));
      return 0;
    case WM_LBUTTONDOWN:
      OnLButtonDown(UINT(w), pointFrom(l));
      return 0;
    case WM_LBUTTONUP:
      OnLButtonUp(UINT(w), pointFrom(l));
      return 0;
    case WM_LBUTTONDBLCLK:
      OnLButtonDblClk(UINT(w), pointFrom(l));
      return 0;
    case WM_RBUTTONDOWN:
      OnRButtonDown(UINT(w), pointFrom(l));
      return 0;
    case WM_RBUTTONUP:
      OnRButtonUp(UINT(w), pointFrom(l));
      return 0;
    case WM_MOUSEWHEEL:
      // The cast to short keeps the sign of the wheel movement: a high word of 0xFF88 becomes -120
      // instead of 65416.
      return OnMouseWheel(short(HIWORD(w)), pointFrom(l));
    case WM_MOUSEHOVER:
      OnMouseHover(pointFrom(l));
      return 0;
    case WM_MOUSELEAVE:
      OnMouseLeave();
      return 0;
    case WM_CAPTURECHANGED:
      OnCaptureChanged(FromHandle(handleOf(l)));
      return 0;
    case WM_CONTEXTMENU:
      OnContextMenu(FromHandle(reinterpret_cast<HWND>(w)), pointFrom(l));
      return 0;
    case WM_DROPFILES:
      OnDropFiles(in<DroppedFiles>(l));
      return 0;
    case WM_HSCROLL:
      // The position has only 16 bits in this message, so it can't exceed 65535.
      OnHScroll(LOWORD(w), HIWORD(w), FromHandle(handleOf(l)));
      return 0;
    case WM_VSCROLL:
      OnVScroll(LOWORD(w), HIWORD(w), FromHandle(handleOf(l)));
      return 0;
    case WM_HELP:
      return OnHelpInfo();
    default:
      return Default();
  }
}

// Runs matching handlers from the newest to the oldest until one returns true; a void handler
// counts as true. The id is compared only for notifications from children, since reflected ones
// concern the control itself and are registered with id 0.
bool CWnd::callHandler(Source source, const Event& event) {
  // Iterate by index, since a handler may register others. It may also destroy this object, so don't touch members
  // after a handler returned true.
  for (size_t i = commandHandlers_.size(); i-- > 0;) {
    const CommandEntry& entry = commandHandlers_[i];
    if (entry.source != source || entry.code != event.code || (source == kFromChild && entry.id != event.id)) continue;
    // A copy, because the handler may register others, which can move the entries, or destroy this
    // object along with them. The reference to the entry must not be used after the call.
    const CommandHandler handler = entry.handler;
    if (handler(event)) return true;
  }
  return false;
}

// If the control's own object takes the command, the parent's handlers don't see it. Without a
// control the id comes from the low word of wParam.
BOOL CWnd::OnCommand(WPARAM wParam, LPARAM lParam) {
  Window* control = Window::of(handleOf(lParam));
  LRESULT result = 0;
  if (control && control->object && control->object != this &&
      control->object->OnChildNotify(WM_COMMAND, wParam, lParam, &result))
    return TRUE;
  // The message holds only 16 bits of the control's id.
  return callHandler(kFromChild, {short(HIWORD(wParam)), control ? control->id : LOWORD(wParam), nullptr});
}

// Asks the control's object first, then the handlers here. The answer for the sender is whatever
// they left in the result field of the notification; it replaces anything OnChildNotify wrote to
// *result.
BOOL CWnd::OnNotify(WPARAM wParam, LPARAM lParam, LRESULT* result) {
  auto& n = in<Notification>(lParam);
  Window* control = Window::of(n.hwndFrom);
  const bool taken = (control && control->object && control->object != this &&
                      control->object->OnChildNotify(WM_NOTIFY, wParam, lParam, result)) ||
                     callHandler(kFromChild, {n.code, n.idFrom, &n});
  *result = n.result;
  return taken;
}

// Runs on the control's object, called by its parent. TRUE means the message is dealt with and
// *result holds the answer; FALSE leaves it to the parent.
BOOL CWnd::OnChildNotify(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) {
  switch (message) {
    case WM_COMMAND:
      // Passes the control's own id, so a reflected handler that takes an int receives it.
      return callHandler(kReflected, {short(HIWORD(wParam)), GetDlgCtrlID(), nullptr});
    case WM_NOTIFY:
      return callHandler(kReflected, {in<Notification>(lParam).code, GetDlgCtrlID(), &in<Notification>(lParam)});
    case WM_DRAWITEM:
      DrawItem(in<DRAWITEMSTRUCT>(lParam));
      return *result = TRUE;
    case WM_MEASUREITEM:
      MeasureItem(in<MEASUREITEMSTRUCT>(lParam));
      return *result = TRUE;
    case WM_COMPAREITEM:
      *result = CompareItem(in<COMPAREITEMSTRUCT>(lParam));
      // Taken even if the comparison gave 0, which is a valid answer.
      return TRUE;
    case WM_DELETEITEM:
      DeleteItem(in<DELETEITEMSTRUCT>(lParam));
      return TRUE;
    case WM_VKEYTOITEM:
      *result = VKeyToItem(LOWORD(uintptr_t(lParam)), short(HIWORD(uintptr_t(lParam))));
      return TRUE;
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORSTATIC:
      *result = reinterpret_cast<LRESULT>(CtlColor(*reinterpret_cast<CDC*>(wParam), message));
      // A null brush counts as declined, so the parent gets to choose the colours.
      return *result != 0;
    default:
      return FALSE;
  }
}

// Calls respond directly rather than sending a message, so the drawing request doesn't pass
// through WindowProc and its handlers again.
void CWnd::DrawItem(const DRAWITEMSTRUCT& item) {
  // By default the control draws the item like one that isn't owner-drawn.
  if (Window* w = Window::of(item.hwndItem)) w->respond(WM_DRAWITEM, 0, reinterpret_cast<LPARAM>(&item));
}
