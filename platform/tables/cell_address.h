// Addresses of cells in formulas, such as B7. Rows and columns count from 0.
#pragma once
#include "core/text.h"

OdString columnLetters(int column);                                   // 0 A, 25 Z, 26 AA; empty for negative numbers
bool readCellAddress(std::wstring_view text, int& row, int& column);  // "B7"; case-insensitive
