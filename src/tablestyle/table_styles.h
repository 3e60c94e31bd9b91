// Shared functions for table styles: previews, usage, and storing changes.
#pragma once
#include "tables/table.h"

OdDbObjectIdArray tablesOfStyle(OdDbObjectId style);
bool isCellStyleUsed(OdDbObjectId style, const OdString& name);

// Creates a preview table in which each row shows the name and format of its cell style. For styles with a starting
// table, returns a copy of that.
std::unique_ptr<OdDbTable> sampleOfStyle(const OdDbTableStyle& style, const OdString (&rows)[3]);
std::unique_ptr<OdDbTable> sampleOfStyle(const OdDbTableStyle& style);
std::unique_ptr<OdDbTable> sampleOfCellStyle(const OdDbTableStyle& style, const OdString& name);

// Replaces the stored style with the edited copy, and updates its tables, including renamed cell styles.
void storeTableStyle(OdDbObjectId style, const OdDbTableStyle& edited);
