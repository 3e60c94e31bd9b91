// Where files really lie, and which folders hold files that have nothing to do with each other.
#pragma once
#include <filesystem>

#include "core/text.h"

std::filesystem::path placeOf(const OdString& file);  // with all links followed
// The same, or below it and not hidden: there lie keys and settings.
bool liesIn(const std::filesystem::path& folder, const std::filesystem::path& file);
// Home, the desktop, downloads and temporary folders.
bool holdsAllKinds(const std::filesystem::path& folder);
// Programs put there what they open for a moment, like mail its attachments, and remove it as they end.
bool passesAway(const std::filesystem::path& file);
