// Converts between formulas as typed by the user, such as "=Sum(A1:A3)*2", and the fields in cells.
#pragma once
#include "tables/table.h"

// Returns false if the text isn't a formula. Keeps format codes that precede it.
bool formulaFromText(const OdString& contents, const OdDbTable& table, FieldText& field);
// Formula as typed, without the id for cells of `table` itself. For other fields, returns their code.
OdString textOfFormula(const FieldText& field, OdDbObjectId table);
