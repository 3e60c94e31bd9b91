// Creates dimension styles from the current settings of the drawing, and compares them.
#pragma once
#include "database/styles/dimension_style.h"

OdDbObjectId dimStyleNamed(const OdString& name);  // null if it doesn't exist
// Returns null if the name exists or is invalid.
OdDbObjectId addDimStyle(std::unique_ptr<OdDbDimStyleTableRecord> record);
// The current settings, including overrides of the current style.
std::unique_ptr<OdDbDimStyleTableRecord> currentDimSettings();
void createDimStyleFromCurrent(const OdString& name, bool isAnnotative);  // also makes it the current style
void redefineDimStyleFromCurrent(OdDbObjectId style, bool isAnnotative);
void setDimStyleAnnotative(OdDbDimStyleTableRecord& record, bool isAnnotative);
void makeDimStyleCurrent(OdDbObjectId style);  // discards current overrides

// Value of a variable for display in lists.
OdString dimVarText(const DimensionSettings& settings, Dim which);

struct DimVarRow {
  Dim which;
  OdString value1, value2;
};
// Values with the same text are considered equal.
std::vector<DimVarRow> compareDimStyleVars(const DimensionSettings& first, const DimensionSettings& second,
                                           bool differencesOnly);
// Variables that override the current style.
std::vector<DimVarRow> currentDimOverrides();
