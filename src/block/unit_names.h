// Localised names for the units of blocks and drawings.
#pragma once
#include "core/text.h"

class CComboBox;

OdString insertionUnitName(int insunits);
// Fills the list and selects a unit; the index is the OdDb::UnitsValue. US survey units are only offered if they are in
// use.
void chooseUnit(const CComboBox& list, int unit);
