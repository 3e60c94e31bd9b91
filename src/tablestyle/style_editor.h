// The dialogs that change a table style. They work on a free copy; false: it may have changed, but isn't wanted.
#pragma once
#include "tables/table_style.h"

class CWnd;

// `stored`: the style that the copy comes from, which tells what is in use; null for a new one.
bool editTableStyle(CWnd* parent, OdDbTableStyle& style, const OdString& title, OdDbObjectId stored = {});

bool manageCellStyles(CWnd* parent, OdDbTableStyle& style, OdDbObjectId stored, OdString& current);
// A new one like another; its name comes back.
bool createCellStyle(CWnd* parent, OdDbTableStyle& style, const OdString& base, OdString& name);
