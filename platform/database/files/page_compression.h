// LZ77 compression for the pages of .dwg files since version 2004.
#pragma once
#include <functional>
#include <string>

std::string compressPage(std::string_view page);
std::string decompressPage(std::string_view packed, size_t size);  // shorter if it is damaged
constexpr size_t largestUnpacked = 1 << 24;                        // damaged files may state any size

// Concatenates decompressed pages, of which `page` returns one, until there are `size` bytes. Uses several threads.
std::string joinPages(size_t count, size_t size, size_t pageSize, const std::function<std::string(size_t)>& page);
