// How the titles, heads and data of a table style look, in a dialog.
#pragma once
#include "tables/table_style.h"

class CWnd;

bool editTableStyle(CWnd* parent, OdDbTableStyle& style, const OdString& title);  // false: left as it was
