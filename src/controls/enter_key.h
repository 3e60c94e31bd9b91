// Helpers for PreTranslateMessage, for controls that handle Enter themselves instead of pressing the default button.
#pragma once
#include "windows/controls.h"
#include "windows/message_loop.h"
#include "windows/window.h"

inline bool isEnter(const MSG& message) { return message.message == WM_KEYDOWN && message.wParam == VK_RETURN; }
inline bool isEnterIn(const CWnd& control, const MSG& message) { return isEnter(message) && control.HasFocus(); }

// For dialogs that Enter shouldn't close while a field or list has the focus. A focused button still handles Enter.
inline bool isEnterOffButtons(const MSG& message) {
  return isEnter(message) && (!focusWindow() || !isPushButton(*focusWindow()));
}
