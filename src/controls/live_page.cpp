#include "controls/live_page.h"

#include "core/scoped_value.h"
#include "core/units.h"
#include "core/variables.h"
#include "windows/color_combo_box.h"
#include "windows/controls.h"
#include "windows/message_loop.h"
#include "windows/notification.h"
#include "windows/property_combo_boxes.h"

namespace {

double stepOf(bool isDistance) {
  const int precision = shortVariable(L"LUPREC"), unit = lengthUnit();
  const bool isFraction = isDistance && (unit == kArchitectural || unit == kFractional);
  return isFraction ? std::pow(2, -precision) : 5 * std::pow(0.1, precision);
}

}  // namespace

bool LivePage::Numbers::read(const OdString& text, double& value) const {
  if (kind == kCount) {
    const OdString digits = OdString(text).trim();
    constexpr size_t longest = 9;
    if (digits.empty() || digits.size() > longest || digits.find_first_not_of(L"0123456789") != digits.npos)
      return false;
    value = std::stoi(digits);
    return contains(value);
  }
  const HostStatus status = kind == kAngle       ? kvdbRawAngToF(text, kCurrentUnit, value)
                            : kind == kDirection ? kvdbAngToF(text, kCurrentUnit, value)
                                                 : kvdbDisToF(text, kind == kFactor ? kDecimal : kCurrentUnit, value);
  if (kind == kAngle) {  // normalize: a slant of 300° is the same as -60°
    if (value < least) value += Oda2PI * std::ceil((least - value) / Oda2PI);
    if (value > most) value -= Oda2PI * std::ceil((value - most) / Oda2PI);
  }
  return status == RTNORM && contains(value);
}

OdString LivePage::Numbers::show(double value) const {
  if (kind == kCount) return formatText(L"%d", int(value));
  if (kind == kDistance || kind == kFactor) return fullDistanceText(value, kind == kFactor ? kDecimal : kCurrentUnit);
  // Adds decimals, up to eight, if the drawing's precision would lose part of the angle.
  for (int places = shortVariable(L"AUPREC");; ++places) {
    const bool isRaw = kind == kAngle;
    const OdString text = isRaw ? kvdbRawAngToS(value, kCurrentUnit, places) : kvdbAngToS(value, kCurrentUnit, places);
    double again = 0;
    const HostStatus read = (isRaw ? kvdbRawAngToF : kvdbAngToF)(text, kCurrentUnit, again);
    if (places >= 8 || (read == RTNORM && std::abs(std::remainder(again - value, Oda2PI)) < 1e-9)) return text;
  }
}

void LivePage::addEdit(int id, std::function<OdString()> shown, std::function<bool()> isWrong) {
  rows_.push_back({id, [this, id, shown] { SetDlgItemText(id, accepted_[id] = shown()); }, isWrong});
  on(EN_KILLFOCUS, id, [this, id, isWrong, show = rows_.back().show] {
    const bool isEmpty = GetDlgItemText(id).trim().empty();  // keep the previous value
    if (isWrong() && !isEmpty) {
      if (staysIn(id)) {
        showError(id);
        GotoDlgCtrl(GetDlgItem(id));
      }
      return;
    }
    ScopedValue showing(isShowing_, true);
    show();
    showing.end();
    typedIn(id);
  });
}

// An invalid value must be corrected before the focus can move to another control, except to Cancel or to another
// window.
bool LivePage::staysIn(int edit) const {
  const CWnd* next = GetFocus();
  const bool isInDialog = next && next->GetTopLevelParent() == GetTopLevelParent();
  return isInDialog && next->GetDlgCtrlID() != IDCANCEL && GetDlgItem(edit)->IsWindowEnabled();
}

void LivePage::number(int edit, int spin, const Numbers& numbers, const Access<double>& value) {
  on(EN_CHANGE, edit, [=, this] {
    double typed = 0;
    if (numbers.read(GetDlgItemText(edit), typed)) change(edit, [&] { value.set(typed); });
  });
  on(UDN_DELTAPOS, spin, [=, this](Notification& step) {
    step.result = 1;
    const double now = value.get(), by = numbers.kind == kCount ? 1 : stepOf(numbers.kind == kDistance);
    double next = step.delta < 0 ? now + by : now - by;
    if (std::abs(next) < 1e-8 || !numbers.contains(next)) next = numbers.contains(0) ? 0 : now;
    change(0, [&] { value.set(next); });
  });
  addEdit(
      edit, [=] { return numbers.show(value.get()); },
      [=, this] {
        double typed = 0;
        return !numbers.read(GetDlgItemText(edit), typed);
      });
  rows_.back().isNumber = true;
}

void LivePage::text(int edit, const Access<OdString>& value, const OdString& forbidden) {
  const auto isWrong = [=, this] { return !forbidden.empty() && GetDlgItemText(edit).indexOf(forbidden) >= 0; };
  on(EN_CHANGE, edit, [=, this] {
    if (!isWrong()) change(edit, [&] { value.set(GetDlgItemText(edit)); });
  });
  addEdit(edit, value.get, isWrong);
}

void LivePage::check(int box, const Access<bool>& value) {
  on(BN_CLICKED, box, [=, this] { change(box, [&] { value.set(IsDlgButtonChecked(box)); }); });
  rows_.push_back({box, [=, this] { CheckDlgButton(box, value.get()); }, {}});
}

void LivePage::radio(const std::vector<int>& buttons, const Access<int>& value) {
  for (int i = 0; i < int(buttons.size()); ++i) {
    const int button = buttons[size_t(i)];
    on(BN_CLICKED, button, [=, this] { change(button, [&] { value.set(i); }); });
    rows_.push_back({button, [=, this] { CheckDlgButton(button, value.get() == i); }, {}});
  }
}

void LivePage::list(int box, const std::function<std::vector<Entry>()>& entries, const Access<int>& value) {
  on(CBN_SELCHANGE, box, [=, this] {
    const auto& control = item<CComboBox>(box);
    change(box, [&] { value.set(int(control.GetItemData(control.GetCurSel()))); });
  });
  const auto show = [=, this, shown = std::vector<Entry>()]() mutable {
    const auto& control = item<CComboBox>(box);
    if (std::vector<Entry> now = entries(); now != shown) {
      control.ResetContent();
      for (const Entry& entry : now) control.AddString(entry.text, entry.value);
      shown = std::move(now);
    }
    const auto at = std::ranges::find(shown, value.get(), &Entry::value);
    control.SetCurSel(at == shown.end() ? -1 : int(at - shown.begin()));
  };
  rows_.push_back({box, show, {}});
}

void LivePage::color(int box, const Access<OdCmColor>& value) {
  listOf<CKvUiTrueColorComboBox, OdCmColor>(
      box, value, [](CKvUiTrueColorComboBox& list, const OdCmColor& color) { list.SetCurrentColor(color); },
      [](const CKvUiTrueColorComboBox& list) { return list.GetCurrentItemColor(); });
}

void LivePage::linetype(int box, const Access<OdDbObjectId>& value) {
  listOf<CKvUiLineTypeComboBox, OdDbObjectId>(
      box, value,
      [](CKvUiLineTypeComboBox& list, const OdDbObjectId& id) {
        list.AddItems();  // another list may have loaded linetypes
        const int byBlock = list.FindString(-1, L"ByBlock");
        list.SetCurSel(id ? list.FindItemByOID(id) : byBlock);
      },
      [](const CKvUiLineTypeComboBox& list) {
        return list.GetCurSel() == list.FindString(-1, L"ByBlock") ? OdDbObjectId() : list.getOIDCurSel();
      });
}

void LivePage::lineweight(int box, const Access<int>& value, bool withDefault) {
  listOf<CKvUiLineWeightComboBox, int>(
      box, value,
      [](CKvUiLineWeightComboBox& list, const int& weight) { list.SetCurSel(list.FindItemByLineWeight(weight)); },
      [](const CKvUiLineWeightComboBox& list) { return list.GetCurrentItemLineWeight(); })
      .SetUseDefault(withDefault);
}

void LivePage::change(int id, const std::function<void()>& write) {
  if (isShowing_) return;
  write();
  showAllBut(id);
}

// Refreshes all controls except the one being edited and those with invalid input.
void LivePage::showAllBut(int id) {
  ScopedValue showing(isShowing_, true);
  for (const Row& row : rows_) {
    if (id == 0 || (row.id != id && !(row.isWrong && row.isWrong()))) row.show();
  }
  showing.end();
  allShown();
}

bool LivePage::goToWrongEdit() {
  for (const Row& row : rows_) {
    if (!row.isWrong || !GetDlgItem(row.id) || !GetDlgItem(row.id)->IsWindowEnabled() || !row.isWrong()) continue;
    showError(row.id);
    GotoDlgCtrl(GetDlgItem(row.id));
    return true;
  }
  return false;
}

// In an edit, the first Enter applies a typed number and the first Esc discards an invalid value. Only otherwise do
// they close the dialog.
BOOL LivePage::PreTranslateMessage(MSG* message) {
  const int key = message->message == WM_KEYDOWN ? int(message->wParam) : 0;
  const CWnd* focus = key == VK_RETURN || key == VK_ESCAPE ? GetFocus() : nullptr;
  const auto row = std::ranges::find_if(
      rows_, [focus](const Row& row) { return row.isWrong && focus && focus->GetDlgCtrlID() == row.id; });
  if (row == rows_.end() || focus->GetParent() != this ||
      (!row->isWrong() && (key == VK_ESCAPE || !row->isNumber || !focus->SendMessage(EM_GETMODIFY))))
    return CKvUiTabChildDialog::PreTranslateMessage(message);
  if (key == VK_RETURN && row->isWrong()) {
    goToWrongEdit();
    return TRUE;
  }
  // Typing "25x" has already applied 25, so restore the old value.
  if (row->isWrong()) SetDlgItemText(row->id, OdString(accepted_[row->id]));
  ScopedValue showing(isShowing_, true);
  row->show();
  showing.end();
  typedIn(row->id);
  if (GetDlgItem(row->id)->IsWindowEnabled()) GotoDlgCtrl(GetDlgItem(row->id));
  return TRUE;
}

BOOL LivePage::OnInitDialog() {
  CKvUiTabChildDialog::OnInitDialog();
  showAll();
  return TRUE;
}

void LivePage::DoDataExchange(CDataExchange& dx) {
  CKvUiTabChildDialog::DoDataExchange(dx);
  for (const auto& [id, object] : objects_) DDX_Control(dx, id, *object);
}
