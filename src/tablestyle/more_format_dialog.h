// Dialog for additional format settings: a factor, custom separators, suppressed zeros.
#pragma once
#include "core/value_format.h"
#include "tablestyle/table_words.h"

class CWnd;

OdValue exampleOf(CellData data);
// Returns false and changes nothing if cancelled.
bool editMoreFormat(CWnd* parent, CellData data, ValueFormat& format, const OdValue& example);
