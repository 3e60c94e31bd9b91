// Converts between RGB and HLS colours. Hue, lightness and saturation range from 0 to 255.
#pragma once
#include <cstdint>

// HLS: lightness in the lowest byte, then saturation, then hue.
uint32_t rgbToHls(uint32_t rgb);  // 0xRRGGBB
uint32_t hlsToRgb(uint32_t hls);
