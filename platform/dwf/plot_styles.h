// Colours, line patterns and other values that command streams refer to by number or name.
#pragma once
#include <string_view>
#include <vector>

#include "dwf/page_picture.h"

constexpr uint32_t argbOf(uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha) {
  return (alpha & 255) << 24 | (red & 255) << 16 | (green & 255) << 8 | (blue & 255);
}
std::vector<uint32_t> defaultColorMap();
// The colours of a triangle: the corners are at the lower left, lower right and upper left of the image.
Pixels shades(uint32_t first, uint32_t right, uint32_t up);

constexpr int solidLine = 1, lastLineInPixels = 17;    // the dashes of further patterns are measured in line widths
int numberOfLinePattern(std::string_view name);        // 0 if it is unknown
const std::vector<double>& dashesOf(int linePattern);  // dash and gap in turn; empty for unknown patterns

PageHatch hatchNamed(std::string_view name);  // solid if it is unknown
int charsetNamed(std::string_view name);
const wchar_t* codePageOf(int charset);
