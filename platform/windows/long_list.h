// Lists of very many rows: only what shows gets its texts.
#pragma once
#include "windows/list_view.h"

// In place of all rows. `textsOf` is asked whenever one shows, until the list is filled anew.
void showRows(const CListCtrl& list, int count, std::function<std::vector<OdString>(int row)> textsOf);
