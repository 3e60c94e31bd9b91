// The units of blocks and drawings as texts in the language of the user.
#pragma once
#include "core/text.h"

class CComboBox;

OdString insertionUnitName(int insunits);
void fillUnitsList(const CComboBox& list);  // the index is the OdDb::UnitsValue
