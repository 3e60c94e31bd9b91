#include "array/classic_page.h"

#include <cmath>

#include "core/units.h"
#include "geometry/point.h"
#include "windows/controls.h"
#include "windows/message_box.h"
#include "windows/message_loop.h"
#include "windows/resources.h"
#include "windows/window.h"

ArrayPage::ArrayPage(int templateNumber, std::vector<int> fields)
    : CKvUiDialog(templateNumber), fields_(std::move(fields)) {}

int ArrayPage::focusedField() const {
  const CWnd* focus = GetFocus();
  const int id = focus && focus->GetParent() == this ? focus->GetDlgCtrlID() : 0;
  return std::find(fields_.begin(), fields_.end(), id) == fields_.end() ? 0 : id;
}

bool ArrayPage::isInFocusedField(const MSG& click) const {
  const int id = focusedField();
  return id && GetDlgItem(id)->m_hWnd == click.hwnd;
}

BOOL ArrayPage::PreTranslateMessage(MSG* message) {
  const bool isKey = message->message == WM_KEYDOWN;
  if (isKey && message->wParam == VK_RETURN) {  // it only closes an open list
    const CWnd* focus = GetFocus();
    return !focus || !item<CComboBox>(focus->GetDlgCtrlID()).GetDroppedState();
  }
  const bool isClick = message->message == WM_LBUTTONDOWN || message->message == WM_RBUTTONDOWN;
  const bool leaves = (isClick && !isInFocusedField(*message)) || (isKey && message->wParam == VK_TAB);
  if (const int field = leaves ? focusedField() : 0) {
    if (!leaveField(field)) return TRUE;
    valuesChanged();
  }
  return CKvUiDialog::PreTranslateMessage(message);
}

void ArrayPage::updatePreview() const {
  if (previewCallback) previewCallback();
}

bool ArrayPage::refuse(int id, const Text& why) const {
  KvUiMessageBox(nullptr, why, MB_ICONEXCLAMATION);
  if (const CWnd* field = GetDlgItem(id)) field->SetFocus();
  return false;
}

bool ArrayPage::readDistance(int id, double& value) const { return kvdbDisToF(fieldText(id), -1, value) == RTNORM; }
void ArrayPage::showDistance(int id, double value) const { SetDlgItemText(id, kvdbRToS(value)); }

bool ArrayPage::readAngle(int id, double& radians) const {
  double angle;
  if (kvdbRawAngToF(fieldText(id), -1, angle) != RTNORM) return false;
  radians = std::fmod(angle, Oda2PI);
  return true;
}
void ArrayPage::showAngle(int id, double radians) const { SetDlgItemText(id, kvdbRawAngToS(radians)); }
