// Writes and copies files that may be huge. writeFile() and copyFile() for others are in core/path.h.
#pragma once
#include <functional>
#include <string>

#include "core/path.h"

// Like writeFile(), but `fill` writes the contents piece by piece and calls `goesOn` regularly. It may still run after
// the user has given up a disk that doesn't respond, so it must own everything it uses.
using GoesOn = std::function<bool()>;
bool fillFile(std::wstring_view path, const std::function<bool(int file, const GoesOn& goesOn)>& fill,
              const GoesOn& goesOn);
// For files that may be huge, such as sparse files of many gigabytes from a small archive: calls `goesOn` regularly. If
// that returns false, the copy is cancelled and nothing has changed.
bool copyFile(std::wstring_view from, std::wstring_view to, bool failIfExists, const GoesOn& goesOn);
