// Dialogs that edit a table style. `style` isn't in the drawing. If cancelled, they return false, but may have changed
// it.
#pragma once
#include "tables/table_style.h"

class CWnd;

// `stored` is the original of `style`, which determines whether cell styles are in use. Null for a new style.
bool editTableStyle(CWnd* parent, OdDbTableStyle& style, const OdString& title, OdDbObjectId stored = {});

bool manageCellStyles(CWnd* parent, OdDbTableStyle& style, OdDbObjectId stored, OdString& current);
// Creates a cell style as a copy of another one, and returns its name in `name`.
bool createCellStyle(CWnd* parent, OdDbTableStyle& style, const OdString& base, OdString& name);
