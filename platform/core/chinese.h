// The two scripts of Chinese, character by character; everything else stays.
#pragma once
#include "core/text.h"

OdString toSimplified(std::wstring_view text);
OdString toTraditional(std::wstring_view text);
