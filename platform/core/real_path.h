// Resolves the symbolic links in a path, dangling ones included. Needed to write back a file that was read through a
// link, since writing a file replaces a link.
#pragma once
#include <filesystem>

#include "core/text.h"

std::filesystem::path realPath(const std::filesystem::path& native);
OdString realPath(const OdString& path);
