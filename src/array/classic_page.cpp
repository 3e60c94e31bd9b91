#include "array/classic_page.h"

#include "windows/controls.h"
#include "windows/message_loop.h"

bool ArrayPage::isInFocusedField(const MSG& click) const {
  const int id = focusedField();
  return id && GetDlgItem(id)->m_hWnd == click.hwnd;
}

BOOL ArrayPage::PreTranslateMessage(MSG* message) {
  if (message->message == WM_KEYDOWN && message->wParam == VK_RETURN) {  // it only closes an open list
    const CWnd* focus = GetFocus();
    return !focus || !item<CComboBox>(focus->GetDlgCtrlID()).GetDroppedState();
  }
  return CKvUiDialog::PreTranslateMessage(message);
}

void ArrayPage::updatePreview() const {
  if (previewCallback) previewCallback();
}
