// Inserts formulas that refer to picked cells.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

// "Sum", "Average" and "Count" ask for a range, "Cel" for one cell, "Formula" for nothing. Then opens the cell editor
// with the formula.
HostStatus insertFormula(OdDbObjectId table, int row, int column, const OdString& function);
