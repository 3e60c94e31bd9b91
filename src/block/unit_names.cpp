#include "block/unit_names.h"

#include "core/translation.h"
#include "core/units.h"
#include "database/insertion_units.h"
#include "windows/controls.h"

OdString insertionUnitName(int insunits) { return translatedCaption(kvedGetUnitsValueString(insunits)); }

void chooseUnit(const CComboBox& list, int unit) {
  for (int i = list.GetCount(); i <= std::max<int>(unit, OdDb::kUnitsParsecs); ++i) list.AddString(insertionUnitName(i));
  list.SetCurSel(unit);
}
