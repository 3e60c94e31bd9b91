#include "controls/value_edits.h"

#include <cmath>

#include "core/units.h"
#include "core/variables.h"
#include "editor/input.h"
#include "windows/message_loop.h"
#include "windows/notification.h"
#include "windows/window.h"

namespace {

// Removes trailing zeros beyond the drawing's precision (LUPREC).
OdString trimTrailingZeros(OdString text) {
  const size_t point = text.find(L'.');
  if (point == text.npos) return text;
  const size_t least = point + 1 + size_t(std::max(shortVariable(L"LUPREC"), 0));
  while (text.size() > least && text.back() == L'0') text.pop_back();
  if (text.back() == L'.') text.pop_back();
  return text;
}

double distanceOf(const OdString& text) {
  double value = 0;
  kvdbDisToF(text, kCurrentUnit, value);
  return value;
}

void keepInEdit(const CEdit& edit) {
  edit.SetFocus();
  edit.SetSel(0, -1);
}

}  // namespace

void CKvUiDimEdit::OnKillFocus(CWnd* next) {
  const bool isCancelling = next && next->GetDlgCtrlID() == IDCANCEL;
  if (!isCancelling && next != this && !commitText()) return keepInEdit(*this);
  CKvUiStringEdit::OnKillFocus(next);
}

bool CKvUiDimEdit::isLeavingFor(int id) { return GetFocus() && GetFocus()->GetDlgCtrlID() == id; }
bool CKvUiDimEdit::isGoingElsewhere() const { return GetFocus() && !isLeavingFor(IDCANCEL); }

// Distances -----------------------------------------------------------------------------------------------------------

void CKvUiDimdoubleEdit::store(double value) {
  value_ = value;
  SetModify(false);
}

void CKvUiDimdoubleEdit::setValue(double value, bool raw) {
  store(raw ? value : normalizeValue(value));
  if (raw)
    SetWindowText(formatText(L"%.14f", value));
  else
    showValue(value_);
}

bool CKvUiDimdoubleEdit::parseValue(double& value) const {
  return kvdbDisToF(GetWindowText(), kCurrentUnit, value) == RTNORM && isValueAllowed(value);
}

bool CKvUiDimdoubleEdit::validateText() const {
  double value;
  return parseValue(value);
}

// Uses the drawing's precision, plus up to two decimals if it would hide part of the value.
bool CKvUiDimdoubleEdit::showValue(double value) {
  if (!isValueAllowed(value)) return false;
  const int precision = shortVariable(L"LUPREC");
  const OdString usual = kvdbRToS(value, kCurrentUnit, precision), exact = kvdbRToS(value, kCurrentUnit, precision + 2);
  const bool isEnough = std::abs(distanceOf(exact) - distanceOf(usual)) < std::pow(0.1, precision + 2);
  SetWindowText(isEnough ? usual : trimTrailingZeros(exact));
  return true;
}

bool CKvUiDimdoubleEdit::commitText() {
  if (!isModified()) return true;
  const OdString typed = GetWindowText();
  if (double value; parseValue(value)) {
    valueAccepted(value);
    showValue(value);
    store(value);
    return true;
  }
  // Not allowed: show how the input was interpreted.
  if (double value; kvdbDisToF(typed, kCurrentUnit, value) == RTNORM) {
    SetWindowText(distanceText(value, linearStyle(kCurrentUnit, 8).withZeros(noTrailingZeros)));
    SetModify(true);
  }
  return typed.empty();
}

void CKvUiDimdoubleEdit::stepValue(double step) {
  const double value = addStep(normalizeValue(value_), step);
  valueAccepted(value);
  showValue(value);
  store(value);
}

BOOL CKvUiDimdoubleEdit::PreTranslateMessage(MSG* message) {
  const bool isKey = message->message == WM_KEYDOWN;
  if (isKey && message->wParam == VK_RETURN) {
    if (!validateText()) {
      SetSel(-1, 0);
    } else {
      if (reportsEnter() && GetParent())
        GetParent()->SendMessage(WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(), EN_KILLFOCUS),
                                 reinterpret_cast<LPARAM>(m_hWnd));
      return TRUE;
    }
  }
  if (isKey && message->wParam == VK_ESCAPE && !validateText()) {
    showValue(value_);
    SetSel(0, -1);
    return TRUE;
  }
  return CKvUiDimEdit::PreTranslateMessage(message);
}

// Factors and angles --------------------------------------------------------------------------------------------------

bool CKvUiDimCoefdblEdit::showValue(double value) {
  if (!isValueAllowed(value)) return false;
  const OdString text = kvdbRToS(value, kDecimal, 14);
  SetWindowText(shortVariable(L"DIMZIN") & 8 ? text : trimTrailingZeros(text));
  return true;
}

bool CKvUiDimCoefdblEdit::commitText() {
  if (!isModified()) return true;
  if (double value; parseValue(value)) {
    if (isLeavingFor(IDOK)) {
      showValue(value);
      store(value);
    }
    SetModify(false);
    return true;
  }
  return GetWindowText().empty() || !isGoingElsewhere();
}

double CKvUiDimCoefdblEdit::addStep(double value, double step) const {
  const double next = value + step;
  if (allowZero_) return next < 1e-8 ? 0 : next;
  return next <= 1e-8 ? std::abs(value) : next;
}

static double withinOneTurn(double angle) { return angle >= Oda2PI ? std::fmod(angle, Oda2PI) : angle; }

bool CKvUiDimAngleEdit::isValueAllowed(double value) const {
  constexpr double fiveDegrees = OdaPI / 36;
  const double angle = withinOneTurn(value);
  return angle >= fiveDegrees - 1e-15 && angle <= OdaPI2;
}
double CKvUiDimAngleEdit::normalizeValue(double value) const {
  return isValueAllowed(value) ? withinOneTurn(value) : OdaPI / 4;
}
bool CKvUiDimAngleEdit::parseValue(double& value) const {
  return kvdbAngToF(GetWindowText(), kCurrentUnit, value) == RTNORM && isValueAllowed(value);
}
bool CKvUiDimAngleEdit::showValue(double value) {
  if (!isValueAllowed(value)) return false;
  SetWindowText(kvdbAngToS(value));
  return true;
}
void CKvUiDimAngleEdit::setValue(double value, bool raw) {
  if (raw) return CKvUiDimdoubleEdit::setValue(value, true);
  store(normalizeValue(value));
  showValue(value_);
}

// Integers ------------------------------------------------------------------------------------------------------------

bool CKvUiIntegerEdit::parseIntText(int& value) const {
  const OdString text = GetWindowText().trim();
  wchar_t* end;
  const long number = std::wcstol(text.c_str(), &end, 10);
  if (text.empty() || *end || number < INT32_MIN || number > INT32_MAX) return false;
  value = int(number);
  return true;
}

bool CKvUiIntegerEdit::validateText() const {
  int value;
  return parseIntText(value);
}

bool CKvUiIntegerEdit::setIntValue(int value) {
  if (!isValueAllowed(value)) return false;
  SetWindowText(std::to_wstring(value));
  return true;
}

void CKvUiIntegerEdit::setValue(int value) {
  value_ = normalizeValue(value);
  setIntValue(value_);
  SetModify(false);
}

bool CKvUiIntegerEdit::commitText() {
  if (!GetModify()) return true;
  if (int value; parseIntText(value)) {
    setValue(value);
    return true;
  }
  return GetWindowText().empty() || !isGoingElsewhere();
}

void CKvUiIntegerEdit::stepIntValue(int step) {
  int value;
  if (!parseIntText(value)) value = normalizeValue(value_);
  value_ = addStep(value, step);
  setIntValue(value_);
  SetModify(false);
}

// Spin buttons --------------------------------------------------------------------------------------------------------

// UDN_DELTAPOS uses a negative delta for the upper arrow. Steps the edit, notifies the parent and suppresses the
// default handling.
template <class Edit, class Step>
static void takeStep(const CSpinButtonCtrl& arrows, Edit* edit, void (Edit::*change)(Step), Step step,
                     Notification& notification) {
  const bool up = notification.delta < 0;
  if (edit) (edit->*change)(up ? step : -step);
  if (const CWnd* parent = arrows.GetParent()) parent->PostMessage(WM_DIMSPIN, WPARAM(arrows.GetDlgCtrlID()), up);
  notification.result = 1;
}

CKvUiDimdoubleSpin::CKvUiDimdoubleSpin() {
  reflect(UDN_DELTAPOS, &CKvUiDimdoubleSpin::stepped);
  CKvUiDimdoubleSpin::updateIncrement();
}

void CKvUiDimdoubleSpin::setBuddyEdit(CKvUiDimdoubleEdit* edit) {
  edit_ = edit;
  SetBuddy(edit);
}

void CKvUiDimdoubleSpin::updateIncrement() {
  const int unit = lengthUnit(), precision = shortVariable(L"LUPREC");
  if (unit >= kScientific && unit <= kEngineering) step_ = 5 * std::pow(0.1, precision);
  if (unit == kArchitectural || unit == kFractional) step_ = std::pow(2, -precision);
}

void CKvUiDimScaledoubleSpin::updateIncrement() { step_ = 5 * std::pow(0.1, shortVariable(L"LUPREC")); }

void CKvUiDimdoubleSpin::stepped(Notification& notification) {
  takeStep(*this, edit_, &CKvUiDimdoubleEdit::stepValue, step_, notification);
}

CKvUiIntegerSpin::CKvUiIntegerSpin() { reflect(UDN_DELTAPOS, &CKvUiIntegerSpin::stepped); }

void CKvUiIntegerSpin::setBuddyEdit(CKvUiIntegerEdit* edit) {
  edit_ = edit;
  SetBuddy(edit);
}

void CKvUiIntegerSpin::stepped(Notification& notification) {
  takeStep(*this, edit_, &CKvUiIntegerEdit::stepIntValue, step, notification);
}
