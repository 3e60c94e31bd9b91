// The dialogs of the page that refines the extracted rows.
#pragma once
#include <vector>

#include "core/text.h"

class CListCtrl;
class CWnd;

struct SortCriterion {
  OdString column;
  bool ascending = true;
};
bool chooseSorting(const std::vector<OdString>& columns, std::vector<SortCriterion>& criteria, CWnd* parent);

void showFullPreview(const std::vector<std::vector<OdString>>& grid, CWnd* parent);
void composeFormula(const std::vector<OdString>& columns, CWnd* parent);
void linkExternalData(CWnd* parent);
