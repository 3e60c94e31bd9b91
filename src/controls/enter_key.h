// Enter presses the default button of a dialog. Where a control shall have it, PreTranslateMessage asks here.
#pragma once
#include "windows/controls.h"
#include "windows/message_loop.h"
#include "windows/window.h"

inline bool isEnter(const MSG& message) { return message.message == WM_KEYDOWN && message.wParam == VK_RETURN; }
inline bool isEnterIn(const CWnd& control, const MSG& message) { return isEnter(message) && control.HasFocus(); }

// For dialogs that Enter doesn't close from a field or list. A button that has the focus takes it, as everywhere.
inline bool isEnterOffButtons(const MSG& message) {
  return isEnter(message) && (!focusWindow() || !isPushButton(*focusWindow()));
}
