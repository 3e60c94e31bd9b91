// Reads workbooks in the binary format of 1997 to 2003 (.xls) and converts them to the parts of an .xlsx file.
#pragma once
#include <map>
#include <string>

#include "core/text.h"

bool isCompoundFile(std::wstring_view path);  // the container format, also used for other files
// Returns false with the reason if the file is protected, older or damaged. Throws std::bad_alloc if it would take too
// much memory.
bool readOldWorkbook(std::wstring_view path, std::map<std::string, std::string>& parts, OdString& error);
