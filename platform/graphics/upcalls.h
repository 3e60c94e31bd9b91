// Functions of services that the graphics need to find files. They can't include its headers.
#pragma once
#include <string_view>
#include <vector>

#include "core/text.h"

class OdDbDatabase;

// Searches a drawing's font files; null means the current drawing. Returns an empty string if not found.
OdString findFontFile(std::wstring_view name, const OdDbDatabase* drawing);
std::vector<OdString> findPatternFiles(const std::vector<OdString>& names, const OdDbDatabase* drawing);
std::vector<OdString> ownPatternFiles();  // all in the user's support folders
