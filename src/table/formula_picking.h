// Formulas over cells that are picked in the drawing.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

// "Sum", "Average" and "Count" ask for a range, "Cel" for one cell, "Formula" for nothing. Then the text of the cell is
// edited, which shows the formula.
HostStatus insertFormula(OdDbObjectId table, int row, int column, const OdString& function);
