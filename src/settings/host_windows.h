#pragma once
#include "windows/resources.h"

constexpr Text notAvailable{2917501, L"\n此程序不提供 %s。"};  // "RIBBON"
