// Where the links in a path lead to; some lead nowhere. What was read through one goes back there, since to write a
// file replaces a link.
#pragma once
#include <filesystem>

#include "core/text.h"

std::filesystem::path realPath(const std::filesystem::path& native);
OdString realPath(const OdString& path);
