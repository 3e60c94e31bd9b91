#include "array/classic_page.h"

#include "windows/controls.h"
#include "windows/message_loop.h"

bool ArrayPage::isInFocusedField(const MSG& click) const {
  const int id = focusedField();
  return id && GetDlgItem(id)->m_hWnd == click.hwnd;
}

BOOL ArrayPage::PreTranslateMessage(MSG* message) {
  return (message->message == WM_KEYDOWN && message->wParam == VK_RETURN) ||  // Enter only closes open lists
         CKvUiDialog::PreTranslateMessage(message);
}

void ArrayPage::updatePreview() const {
  if (previewCallback) previewCallback();
}
