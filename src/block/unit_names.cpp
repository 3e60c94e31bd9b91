#include "block/unit_names.h"

#include "core/translation.h"
#include "core/units.h"
#include "database/insertion_units.h"
#include "windows/controls.h"

OdString insertionUnitName(int insunits) { return translatedCaption(kvedGetUnitsValueString(insunits)); }

void fillUnitsList(const CComboBox& list) {
  for (int unit = OdDb::kUnitsUndefined; unit <= OdDb::kUnitsParsecs; ++unit) list.AddString(insertionUnitName(unit));
}
