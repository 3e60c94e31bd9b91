#include "settings/drafting_pages.h"

#include "core/units.h"

void DraftingPage::showBits(std::span<const BitBox> boxes, int bits) const {
  for (const BitBox& box : boxes) CheckDlgButton(box.id, (bits & box.bit) != 0);
}

int DraftingPage::bitsOf(std::span<const BitBox> boxes) const {
  int bits = 0;
  for (const BitBox& box : boxes) bits |= IsDlgButtonChecked(box.id) ? box.bit : 0;
  return bits;
}

bool DraftingPage::toggle(int id) const {
  GetDlgItem(id)->SetFocus();
  CheckDlgButton(id, !IsDlgButtonChecked(id));
  return true;
}

OdString withoutZeros(const OdString& number) {
  if (number.find(L'.') == number.npos) return number;
  return OdString(number).trimRight(L"0").trimRight(L".");
}

OdString exactDistance(double value, int unit) {
  constexpr int allPlaces = 14;
  NumberStyle style = linearStyle(unit, allPlaces);
  style.dimzin = 8;
  return withoutZeros(distanceText(value, style));
}
