// Virtual lists: for very many rows, whose texts are computed only when they are visible.
#pragma once
#include "windows/list_view.h"

// Replaces all rows. `textsOf` is called whenever a row is drawn, until the list is refilled.
void showRows(const CListCtrl& list, int count, std::function<std::vector<OdString>(int row)> textsOf);
