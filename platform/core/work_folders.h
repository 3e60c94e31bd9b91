// Real locations of files, and folders in which unrelated files are collected.
#pragma once
#include <filesystem>

#include "core/text.h"

std::filesystem::path placeOf(const OdString& file);  // with all symbolic links resolved
// Whether the file is the folder itself or inside it, and not in a hidden subfolder, where keys and settings are
// stored.
bool containsFile(const std::filesystem::path& folder, const std::filesystem::path& file);
// True for the home folder, the desktop, downloads and temporary folders.
bool holdsUnrelatedFiles(const std::filesystem::path& folder);
// Whether the file is in a folder for temporary copies, like those that mail programs make of attachments and delete
// when they end.
bool isTemporary(const std::filesystem::path& file);
