// The units of blocks and drawings as texts in the language of the user.
#pragma once
#include "core/text.h"

class CComboBox;

OdString insertionUnitName(int insunits);
// The index is the OdDb::UnitsValue. The units of American surveys are offered only where they are in use.
void chooseUnit(const CComboBox& list, int unit);
