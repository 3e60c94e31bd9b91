// What few formats have: a factor, signs of their own, zeros left out.
#pragma once
#include "core/value_format.h"
#include "tablestyle/table_words.h"

class CWnd;

OdValue exampleOf(CellData data);
// False, and nothing changed, after Cancel.
bool editMoreFormat(CWnd* parent, CellData data, ValueFormat& format, const OdValue& example);
