#pragma once
#include <cstdint>
#include <vector>

// A packed bitmap as PNG, the form of thumbnails in .dwg files since version 2013. Empty unless it has 24 bits per
// pixel.
std::vector<uint8_t> pngFromPacked(const std::vector<uint8_t>& bitmap);
// The inverse. Returns other data unchanged, and nothing for a PNG that pngFromPacked wouldn't write.
std::vector<uint8_t> packedFromPng(std::vector<uint8_t> picture);
