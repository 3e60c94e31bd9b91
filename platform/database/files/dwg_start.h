// Recognises .dwg files, and reads their thumbnails.
#pragma once
#include <cstdint>
#include <iosfwd>
#include <string_view>
#include <vector>

bool isDwg(std::string_view firstBytes);
// Embedded thumbnail, as packed bitmap or PNG; empty if there is none.
std::vector<uint8_t> dwgThumbnail(std::istream& file);
