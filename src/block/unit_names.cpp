#include "block/unit_names.h"

#include "core/units.h"
#include "database/insertion_units.h"
#include "windows/controls.h"

void fillUnitsList(const CComboBox& list) {
  for (int unit = OdDb::kUnitsUndefined; unit <= OdDb::kUnitsParsecs; ++unit) {
    list.AddString(kvedGetUnitsValueString(unit));
  }
}
