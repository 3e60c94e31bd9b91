// Workbooks as spreadsheet programs wrote them from 1997 to 2003 (.xls), given as the parts of one of today's.
#pragma once
#include <map>
#include <string>

#include "core/text.h"

bool isCompoundFile(std::wstring_view path);  // what they are stored in, like other things of that time
// False and why: it is protected, older still or damaged. One that would take too much memory: std::bad_alloc.
bool readOldWorkbook(std::wstring_view path, std::map<std::string, std::string>& parts, OdString& error);
