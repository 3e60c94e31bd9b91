// Searches for files, also for those that were moved together with a drawing from another machine or folder.
#pragma once
#include "core/path.h"

// Full paths that match the wildcards * and ? in the last name, sorted by name.
std::vector<OdString> findFiles(std::wstring_view pattern);
// Whether a folder contains this name. Cached for the current search round, since drawings name thousands of fonts.
bool isInFolder(const OdString& folder, const OdString& name);
// Keeps as many of the path's last folders as match an existing file below `folder`: "xref\a.dxf" for
// "C:\plans\xref\a.dxf", else "a.dxf". Empty if there is none.
OdString findFileBelow(std::wstring_view folder, std::wstring_view path);
bool isBelow(std::wstring_view path, std::wstring_view folder);
// Also true for copies with equal contents: many folders contain the same font.
bool isSameFile(std::wstring_view path, std::wstring_view other);
