// What commands of tables and their styles share: samples of styles, their users, and writing changed ones back.
#pragma once
#include "tables/table.h"

OdDbObjectIdArray tablesOfStyle(OdDbObjectId style);
bool isCellStyleUsed(OdDbObjectId style, const OdString& name);

// A table that shows the names of its cell styles in their looks; the starting table of a style that has one.
std::unique_ptr<OdDbTable> sampleOfStyle(const OdDbTableStyle& style, const OdString (&rows)[3]);
std::unique_ptr<OdDbTable> sampleOfStyle(const OdDbTableStyle& style);
std::unique_ptr<OdDbTable> sampleOfCellStyle(const OdDbTableStyle& style, const OdString& name);

// The stored style becomes like the edited copy; tables follow it, also to new names of cell styles.
void storeTableStyle(OdDbObjectId style, const OdDbTableStyle& edited);
