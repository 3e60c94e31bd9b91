// Makes the Delete key in a list press the dialog's Delete button.
#pragma once
#include "windows/cwnd.h"
#include "windows/notification.h"

//   on(LVN_KEYDOWN, kStyles, deleteKeyPresses(*this, kDelete));
inline auto deleteKeyPresses(const CWnd& dialog, int button) {
  return [&dialog, button](Notification& key) {
    if (key.key == VK_DELETE) dialog.item<CWnd>(button).SendMessage(BM_CLICK);
  };
}
