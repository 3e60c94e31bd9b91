#include "windows/fields.h"

#include <cmath>

#include "core/units.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"
#include "windows/message_box.h"
#include "windows/message_loop.h"
#include "windows/window.h"

OdString fieldText(const CWnd& dialog, int id) { return dialog.GetDlgItemText(id).trim(); }
void showFieldText(const CWnd& dialog, int id, const OdString& text) { dialog.SetDlgItemText(id, text); }

static const OdString& kindOf(const CWnd& dialog, int id) {
  static const OdString none;
  const CWnd* control = dialog.GetDlgItem(id);
  return control && control->window() ? control->window()->kind : none;
}

int fieldChoice(const CWnd& dialog, const std::vector<int>& ids) {
  if (ids.size() > 1) {
    for (size_t i = 0; i < ids.size(); ++i)
      if (dialog.IsDlgButtonChecked(ids[i])) return int(i);
    return -1;
  }
  const OdString& kind = kindOf(dialog, ids[0]);
  if (kind == L"ComboBox") return dialog.item<CComboBox>(ids[0]).GetCurSel();
  if (kind == L"ListBox") return dialog.item<CListBox>(ids[0]).GetCurSel();
  if (kind == L"Slider") return dialog.item<CSliderCtrl>(ids[0]).GetPos();
  return dialog.IsDlgButtonChecked(ids[0]);
}

void showFieldChoice(const CWnd& dialog, const std::vector<int>& ids, int choice) {
  if (ids.size() > 1) {
    for (size_t i = 0; i < ids.size(); ++i) dialog.CheckDlgButton(ids[i], int(i) == choice);
    return;
  }
  const OdString& kind = kindOf(dialog, ids[0]);
  if (kind == L"ComboBox") {
    dialog.item<CComboBox>(ids[0]).SetCurSel(choice);
  } else if (kind == L"ListBox") {
    dialog.item<CListBox>(ids[0]).SetCurSel(choice);
  } else if (kind == L"Slider") {
    dialog.item<CSliderCtrl>(ids[0]).SetPos(choice);
  } else {
    dialog.CheckDlgButton(ids[0], choice);
  }
}

// Field rules ---------------------------------------------------------------------------------------------------------

FieldRule<int> CPwUiDialog::count(int least, int most) {
  const auto read = [](const OdString& text, int& value) {
    double number = 0;
    if (text.find_first_of(L"eE") != text.npos || kvdbDisToF(text, kDecimal, number) != RTNORM) return false;
    if (number != std::floor(number) || std::abs(number) > INT32_MAX) return false;
    value = int(number);
    return true;
  };
  return FieldRule<int>{read, [](int value) { return OdString(std::to_wstring(value)); }}.where(
      [=](int value) { return value >= least && value <= most; });
}

FieldRule<double> CPwUiDialog::distance() {
  return {[](const OdString& text, double& value) { return kvdbDisToF(text, kCurrentUnit, value) == RTNORM; },
          [](double value) { return fullDistanceText(value); }};
}

FieldRule<double> CPwUiDialog::number(double least, double most) {
  const auto read = [](const OdString& text, double& value) { return kvdbDisToF(text, kDecimal, value) == RTNORM; };
  return FieldRule<double>{read, [](double value) { return fullDistanceText(value, kDecimal); }}.where(
      [=](double value) { return value >= least && value <= most; });
}

FieldRule<double> CPwUiDialog::direction() {
  return {[](const OdString& text, double& value) { return kvdbAngToF(text, kCurrentUnit, value) == RTNORM; },
          [](double value) { return kvdbAngToS(value); }};
}

FieldRule<double> CPwUiDialog::turn() {
  const auto read = [](const OdString& text, double& value) {
    if (kvdbRawAngToF(text, kCurrentUnit, value) != RTNORM) return false;
    value = std::fmod(value, Oda2PI);
    return true;
  };
  return {read, [](double value) { return kvdbRawAngToS(value); }};
}

FieldRule<OdString> CPwUiDialog::text(int most) {
  const auto read = [](const OdString& typed, OdString& value) {
    value = typed;
    return true;
  };
  return FieldRule<OdString>{read, [](const OdString& value) { return value; }}.where(
      [=](const OdString& value) { return value.getLength() <= most; });
}

// The fields of a dialog ----------------------------------------------------------------------------------------------

CPwUiDialog::CPwUiDialog(int templateNumber, CWnd* parent) : CPwUiBaseDialog(templateNumber, parent) {}
CPwUiDialog::~CPwUiDialog() = default;

DialogField& CPwUiDialog::addField(std::unique_ptr<DialogField> field) {
  fields_.push_back(std::move(field));
  return *fields_.back();
}

DialogField* CPwUiDialog::fieldOf(int id) const {
  for (const auto& field : fields_)
    if (std::find(field->ids.begin(), field->ids.end(), id) != field->ids.end()) return field.get();
  return nullptr;
}

int CPwUiDialog::focusedField() const {
  const CWnd* focus = GetFocus();
  // Walk up, since the edit of a combo box is its child.
  for (const CWnd* w = focus; w && w != this; w = w->GetParent())
    if (w->GetParent() == this) return fieldOf(w->GetDlgCtrlID()) ? w->GetDlgCtrlID() : 0;
  return 0;
}

void CPwUiDialog::showField(int id) const {
  if (DialogField* field = fieldOf(id)) field->show(*this);
}

bool CPwUiDialog::takeField(int id) {
  DialogField* field = fieldOf(id);
  if (!field) return true;
  const DialogField::Answer answer = field->take(*this);
  if (!answer.good) return refuseField(id, answer.fault);
  if (answer.changed) fieldChanged(id);
  return true;
}

void CPwUiDialog::reformatFields(std::initializer_list<int> ids) {
  on(EN_KILLFOCUS, ids, [this](int id) {
    const DialogField::Answer answer = fieldOf(id)->take(*this);  // invalid input is reported by OK, not here
    if (answer.good && answer.changed) fieldChanged(id);
  });
}

bool CPwUiDialog::refuseField(int id, const Text& why) const {
  KvUiMessageBox(nullptr, why, MB_ICONEXCLAMATION);
  GotoDlgCtrl(GetDlgItem(id));  // also selects its text
  return false;
}

bool CPwUiDialog::exchangeFields(bool saving) {
  for (const auto& field : fields_) {
    if (!saving) {
      field->show(*this);
      continue;
    }
    const auto isEnabled = [this](int id) { return GetDlgItem(id) && GetDlgItem(id)->IsWindowEnabled(); };
    if (std::ranges::any_of(field->ids, isEnabled) && !takeField(field->ids[0])) return false;
  }
  return true;
}

void CPwUiDialog::restoreFields() {
  for (const auto& field : fields_)
    if (field->recall) field->recall();
}

void CPwUiDialog::saveFields() const {
  for (const auto& field : fields_)
    if (field->keep) field->keep();
}

void CPwUiDialog::OnOK() {
  if (!UpdateData(true)) return;
  saveFields();
  EndDialog(IDOK);
}

BOOL CPwUiDialog::PreTranslateMessage(MSG* message) {
  const bool isClick = message->message == WM_LBUTTONDOWN || message->message == WM_RBUTTONDOWN;
  const bool isTab = message->message == WM_KEYDOWN && message->wParam == VK_TAB;
  const int field = fieldsChecked_ && (isClick || isTab) ? focusedField() : 0;
  const Window *target = Window::of(message->hwnd), *control = field ? GetDlgItem(field)->window() : nullptr;
  const bool leaves = isTab || (control && target && !target->isInside(control) && target->id != IDCANCEL);
  if (field && leaves) {
    if (!takeField(field)) return TRUE;
    fieldLeft(field);
  }
  return CPwUiBaseDialog::PreTranslateMessage(message);
}
