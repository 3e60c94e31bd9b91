// Enter presses the default button of a dialog. Where a control shall have it, PreTranslateMessage asks here.
#pragma once
#include "windows/controls.h"
#include "windows/message_loop.h"

inline bool isEnter(const MSG& message) { return message.message == WM_KEYDOWN && message.wParam == VK_RETURN; }
inline bool isEnterIn(const CWnd& control, const MSG& message) { return isEnter(message) && control.HasFocus(); }
