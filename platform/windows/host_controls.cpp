#include "windows/host_controls.h"

#include "core/units.h"
#include "core/variables.h"
#include "windows/pictures.h"

bool CPwUiEdit::ConvertData(const OdString& text) const {
  double value;
  if (mask_ == kNumber) return kvdbDisToF(text, kCurrentUnit, value) == RTNORM;
  return mask_ != kAngle || kvdbAngToF(text, kCurrentUnit, value) == RTNORM;
}

void CPwUiEdit::Convert() const {
  const OdString typed = GetWindowText();
  const auto read = [this](const OdString& text, double& value) {
    return (mask_ == kAngle ? kvdbAngToF(text, kCurrentUnit, value) : kvdbDisToF(text, kCurrentUnit, value)) == RTNORM;
  };
  double value, again;
  if (mask_ == kText || !read(typed, value)) return;
  const int first = shortVariable(mask_ == kAngle ? L"AUPREC" : L"LUPREC", 4);
  for (int precision = first; precision <= std::max(first, 8); ++precision) {
    const OdString text =
        mask_ == kAngle ? kvdbAngToS(value, kCurrentUnit, precision) : kvdbRToS(value, kCurrentUnit, precision);
    if (!read(text, again) || (again != value && precision < 8)) continue;
    if (std::abs(again - value) <= 1e-9 * std::max(1.0, std::abs(value)) && text != typed) SetWindowText(text);
    return;
  }
}

void CPwUiBitmapButton::AutoLoad() const { SetBitmap(buttonPicture(GetWindowText())); }
