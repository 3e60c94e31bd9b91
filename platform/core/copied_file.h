// Files that may be large beyond all measure: a few bytes of an archive become gigabytes of holes.
#pragma once
#include <functional>
#include <string_view>

// As copyFile of core/path.h. Asks often whether to go on; if not, nothing has changed.
bool copyFile(std::wstring_view from, std::wstring_view to, bool failIfExists, const std::function<bool()>& goesOn);
// As writeFile there, bit by bit. Whoever fills it gets the file, and asks as often. He may be at it still when the user
// has given up a disk that doesn't answer.
using GoesOn = std::function<bool()>;
bool fillFile(std::wstring_view path, const std::function<bool(int file, const GoesOn& goesOn)>& fill,
              const GoesOn& goesOn);
