// Painters for CListCtrl::SetSample: draw a colour swatch or a line in the lineweight that the cell's text names, in
// front of the text. Example: list.SetSample(kColor, colorSample).
#pragma once
#include "core/text.h"

class CDC;
struct CRect;

void colorSample(CDC& dc, const CRect& place, const OdString& label);
void lineWeightSample(CDC& dc, const CRect& place, const OdString& label);
