// Lists saved coordinate systems at the command line.
#pragma once
#include "database/id.h"
#include "database/styles/view_records.h"

OdDbObjectIdArray savedUcsIds();
// Coordinates are relative to the current UCS. `pattern` is a format string for the name, origin, X, Y and Z axis.
void printUcsRecord(const wchar_t* pattern, const OdDbUCSTableRecord& record);
