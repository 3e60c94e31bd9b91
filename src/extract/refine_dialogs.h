// Dialogs of the refine page.
#pragma once
#include <functional>
#include <optional>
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

struct FormulaColumn {
  OdString name, formula;  // "<Number> * <Length> / 1000", with names of other columns
};
// Empty: cancelled. Refuses names of existing columns.
std::optional<FormulaColumn> composeFormula(const std::vector<OdString>& columns, const std::vector<OdString>& taken,
                                            CWnd* parent);
// Empty if one of the texts isn't a number.
std::optional<double> computeColumn(const OdString& formula,
                                    const std::function<OdString(const OdString& column)>& textOf);

void linkExternalData(CWnd* parent);
