// Copies of files that may be large beyond all measure: a few bytes of an archive become gigabytes of holes.
#pragma once
#include <functional>
#include <string_view>

// As copyFile of core/path.h. Asks often whether to go on; if not, nothing has changed.
bool copyFile(std::wstring_view from, std::wstring_view to, bool failIfExists, const std::function<bool()>& goesOn);
