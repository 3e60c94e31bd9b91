// LZ77 compression for the pages of .dwg files since version 2004.
#pragma once
#include <functional>
#include <string>

std::string packPage(std::string_view page);
std::string unpackPage(std::string_view packed, size_t size);  // shorter if it is damaged
constexpr size_t largestUnpacked = 1 << 24;                    // damaged files may state any size

// Unpacks pages on several threads until there are `size` bytes.
std::string joinPages(size_t count, size_t size, size_t pageSize, const std::function<std::string(size_t)>& page);
