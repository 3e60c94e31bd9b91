#include "windows/data_exchange.h"

#include "core/translation.h"
#include "windows/controls.h"
#include "windows/message_box.h"
#include "windows/window.h"

static bool hasControl(const CDataExchange& dx, int id) { return dx.dialog.item<CWnd>(id).m_hWnd; }

void CDataExchange::Fail(int id, std::wstring_view message) {
  AfxMessageBox(OdString(message).c_str(), MB_ICONEXCLAMATION);
  CWnd& control = dialog.item<CWnd>(id);
  control.SetFocus();
  dialog.item<CEdit>(id).SetSel(0, -1);
  throw Failed();
}

void DDX_Control(CDataExchange& dx, int id, CWnd& member) {
  if (!member.m_hWnd && hasControl(dx, id)) member.SubclassDlgItem(id, &dx.dialog);
}

void DDX_Text(CDataExchange& dx, int id, OdString& value) {
  if (!hasControl(dx, id)) return;
  if (dx.saving)
    value = dx.dialog.GetDlgItemText(id);
  else
    dx.dialog.SetDlgItemText(id, value);
}

void DDX_Text(CDataExchange& dx, int id, int& value) {
  if (!hasControl(dx, id)) return;
  if (!dx.saving) return dx.dialog.SetDlgItemText(id, std::to_wstring(value));
  const OdString text = dx.dialog.GetDlgItemText(id).trim();
  wchar_t* end;
  const long long number = std::wcstoll(text.c_str(), &end, 10);
  if (text.empty() || *end || number < INT32_MIN || number > INT32_MAX)
    dx.Fail(id, Text{0, L"Please enter an integer."});
  value = int(number);
}

void DDX_Text(CDataExchange& dx, int id, short& value) {
  int number = value;
  DDX_Text(dx, id, number);
  if (number != short(number)) dx.Fail(id, Text{0, L"Please enter an integer between -32768 and 32767."});
  value = short(number);
}

void DDX_Text(CDataExchange& dx, int id, double& value) {
  if (!hasControl(dx, id)) return;
  if (!dx.saving) return dx.dialog.SetDlgItemText(id, formatText(L"%.15g", value));
  const OdString text = dx.dialog.GetDlgItemText(id).trim();
  wchar_t* end;
  const double number = std::wcstod(text.c_str(), &end);
  if (text.empty() || *end || !std::isfinite(number)) dx.Fail(id, Text{0, L"Please enter a number."});
  value = number;
}

void DDX_Check(CDataExchange& dx, int id, int& value) {
  if (!hasControl(dx, id)) return;
  if (dx.saving)
    value = dx.dialog.IsDlgButtonChecked(id);
  else
    dx.dialog.CheckDlgButton(id, value);
}

void DDX_Check(CDataExchange& dx, int id, bool& value) {
  int state = value;
  DDX_Check(dx, id, state);
  value = state != 0;
}

void DDX_CBString(CDataExchange& dx, int id, OdString& text) {
  CComboBox& box = dx.dialog.item<CComboBox>(id);
  if (!hasControl(dx, id)) return;
  if (dx.saving) {
    text = box.GetWindowText();
    return;
  }
  int found = box.FindStringExact(-1, text);
  if (found < 0 && !text.empty()) found = box.FindString(-1, text);
  if (found >= 0)
    box.SetCurSel(found);
  else
    box.SetWindowText(text);
}

void DDX_CBIndex(CDataExchange& dx, int id, int& index) {
  CComboBox& box = dx.dialog.item<CComboBox>(id);
  if (!hasControl(dx, id)) return;
  if (dx.saving)
    index = box.GetCurSel();
  else
    box.SetCurSel(index);
}
