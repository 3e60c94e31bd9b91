// Formats file times (seconds since 1970, shown as local time) and file sizes.
#pragma once
#include <ctime>

#include "core/text.h"

std::tm localTime(int64_t seconds);
OdString fileTimeText(int64_t seconds);  // 2024-05-31 17:02:03
OdString fileSizeText(uint64_t bytes);   // three significant digits: 532 bytes, 12.7 KB
