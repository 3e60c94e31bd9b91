// The units of blocks and drawings as a list: the index is the OdDb::UnitsValue.
#pragma once

class CComboBox;

void fillUnitsList(const CComboBox& list);
