// A small table that shows what a table style looks like: every cell says the cell style of its row.
#pragma once
#include "tables/table.h"

struct RowStyles {
  OdString first = OdDbTableStyle::kTitle, second = OdDbTableStyle::kHeader, others = OdDbTableStyle::kData;
  const OdString& of(int row) const { return row == 0 ? first : row == 1 ? second : others; }
};
std::unique_ptr<OdDbTable> sampleTable(OdDbObjectId style, const RowStyles& rows = {});

// The three cell styles of every table style have names of their own for users.
OdString shownCellStyle(const OdString& name);
OdString mapCellStyleName(const OdString& shown);  // and back; any other name stays
