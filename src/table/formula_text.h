// Formulas as users type them, "=Sum(A1:A3)*2", and as cells keep them.
#pragma once
#include "tables/table.h"

// False when the text is none. Format codes before the formula stay around it.
bool formulaFromText(const OdString& contents, const OdDbTable& table, FieldText& field);
// As it was typed; cells of the table itself without its name. Other fields show their codes.
OdString textOfFormula(const FieldText& field, OdDbObjectId table);
