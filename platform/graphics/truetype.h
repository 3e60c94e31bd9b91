// Outline fonts of files and of the machine.
#pragma once
#include "graphics/font.h"

std::shared_ptr<const OdFont> readTrueTypeFile(const std::string& nativePath);
// The installed font of exactly this face, or null.
std::shared_ptr<const OdFont> installedFont(std::wstring_view typeface, bool bold, bool italic);
// The installed font whose file has this name, or null.
std::shared_ptr<const OdFont> installedFile(std::wstring_view fileName);
// The outline of a letter from any installed font that has it, on a square of side 1. Nothing when none has it.
std::vector<OdGePoint2dArray> installedOutline(char32_t letter);
