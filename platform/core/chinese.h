// Converts between simplified and traditional Chinese. All other characters stay.
#pragma once
#include "core/text.h"

OdString toSimplified(std::wstring_view text);
OdString toTraditional(std::wstring_view text);
