// Saved coordinate systems as the command line tells of them.
#pragma once
#include "database/id.h"
#include "database/styles/view_records.h"

OdDbObjectIdArray savedUcsIds();
// The numbers are those of the current UCS. The pattern takes the name, then origin, X, Y and Z axis.
void printUcsRecord(const wchar_t* pattern, const OdDbUCSTableRecord& record);
