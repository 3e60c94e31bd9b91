// Dimension styles of the current drawing, made from and compared with its current settings.
#pragma once
#include "database/styles/dimension_style.h"

OdDbObjectId dimStyleNamed(const OdString& name);  // null: there is none
// Null when the name is taken or can't be one.
OdDbObjectId addDimStyle(std::unique_ptr<OdDbDimStyleTableRecord> record);
// The settings as they are now, also those that differ from the current style.
std::unique_ptr<OdDbDimStyleTableRecord> currentDimSettings();
void createDimStyleFromCurrent(const OdString& name, bool isAnnotative);  // and makes it the current one
void redefineDimStyleFromCurrent(OdDbObjectId style, bool isAnnotative);
void setDimStyleAnnotative(OdDbDimStyleTableRecord& record, bool isAnnotative);
void makeDimStyleCurrent(OdDbObjectId style);  // with its values

// The value as lists show it.
OdString dimVarText(const DimensionSettings& settings, Dim which);

struct DimVarRow {
  Dim which;
  OdString value1, value2;
};
// Numbers that read the same are no difference.
std::vector<DimVarRow> compareDimStyleVars(const DimensionSettings& first, const DimensionSettings& second,
                                           bool differencesOnly);
// What the current settings have beside the current style.
std::vector<DimVarRow> currentDimOverrides();
