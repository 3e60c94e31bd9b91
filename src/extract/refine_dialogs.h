// The dialogs of the page that refines the extracted rows.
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
  OdString name, formula;  // "<Number> * <Length> / 1000": the texts of other columns
};
// Nothing: the user gave up. A column that is there already can't be made.
std::optional<FormulaColumn> composeFormula(const std::vector<OdString>& columns, const std::vector<OdString>& taken,
                                            CWnd* parent);
// Nothing where one of the texts is no number.
std::optional<double> computeColumn(const OdString& formula,
                                    const std::function<OdString(const OdString& column)>& textOf);

void linkExternalData(CWnd* parent);
