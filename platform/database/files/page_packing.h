// LZ77 compression for the pages of .dwg files since version 2004.
#pragma once
#include <string>

std::string packPage(std::string_view page);
std::string unpackPage(std::string_view packed, size_t size);  // shorter if it is damaged
constexpr size_t largestUnpacked = 1 << 24;                    // damaged files may state any size
