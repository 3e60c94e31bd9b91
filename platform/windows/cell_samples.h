// What the text of a table's cell means, drawn before it: list.SetSample(kColor, colorSample).
#pragma once
#include "core/text.h"

class CDC;
struct CRect;

void colorSample(CDC& dc, const CRect& place, const OdString& label);
void lineWeightSample(CDC& dc, const CRect& place, const OdString& label);
