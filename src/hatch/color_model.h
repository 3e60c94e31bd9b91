// Colours by hue, lightness and saturation, each from 0 to 255.
#pragma once
#include <cstdint>

// Lightness in the lowest byte, then saturation, then hue.
uint32_t rgbToHls(uint32_t rgb);  // 0xRRGGBB
uint32_t hlsToRgb(uint32_t hls);
