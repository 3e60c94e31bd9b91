// Lets GoogleTest print OdString as text instead of a list of characters.
#pragma once
#include <ostream>

#include "core/text.h"

inline void PrintTo(const OdString& text, std::ostream* out) { *out << '"' << utf8(text) << '"'; }
