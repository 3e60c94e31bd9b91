// Files that came along from another machine or folder.
#pragma once
#include "core/path.h"

// With as many of its last folders as lead to a file below this one: of "C:\plans\xref\a.dxf" "xref\a.dxf", else
// "a.dxf". Empty when there is none.
OdString findFileBelow(std::wstring_view folder, std::wstring_view path);
bool isBelow(std::wstring_view path, std::wstring_view folder);
bool isSameFile(std::wstring_view path, std::wstring_view other);  // or a copy: many folders hold the same font
