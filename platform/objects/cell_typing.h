// Lets the Properties palette fill table cells in the same way as typing into the cell does: a text may be a formula, or
// give the cell its data type. The table commands set the function.
#pragma once

class OdDbTable;
class OdString;

using CellTyping = void (*)(OdDbTable& table, int row, int column, const OdString& text);
void setCellTyping(CellTyping type);
