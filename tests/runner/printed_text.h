// Failing tests show texts as they are read, not letter by letter.
#pragma once
#include <ostream>

#include "core/text.h"

inline void PrintTo(const OdString& text, std::ostream* out) { *out << '"' << utf8(text) << '"'; }
