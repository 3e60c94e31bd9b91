#include "hatch/color_model.h"

#include <algorithm>

uint32_t rgbToHls(uint32_t rgb) {
  const int red = rgb >> 16 & 255, green = rgb >> 8 & 255, blue = rgb & 255;
  const int most = std::max({red, green, blue}), least = std::min({red, green, blue});
  const int sum = most + least, range = most - least;
  const int lightness = (sum + 1) * 255 / 510;
  if (!range) return uint32_t(170 << 16 | lightness);
  const int whole = lightness <= 127 ? sum : 510 - sum;
  const int saturation = (range * 255 + whole / 2) / whole;
  const auto delta = [&](int channel) { return ((most - channel) * 42 + range / 2) / range; };
  const int hue = red == most     ? delta(blue) - delta(green)
                  : green == most ? 85 + delta(red) - delta(blue)
                                  : 170 + delta(green) - delta(red);
  return uint32_t((hue & 255) << 16 | saturation << 8 | lightness);
}

uint32_t hlsToRgb(uint32_t hls) {
  const float hue = float(hls >> 16 & 255) * 360 / 255, lightness = float(hls & 255) / 255;
  const float saturation = float(hls >> 8 & 255) / 255;
  const float high = lightness <= 0.5f ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
  const float low = 2 * lightness - high;
  const auto channel = [&](float angle) {
    if (angle < 0) angle += 360;
    if (angle > 360) angle -= 360;
    const float value = saturation == 0 ? lightness
                        : angle < 60    ? low + (high - low) * angle / 60
                        : angle < 180   ? high
                        : angle < 240   ? low + (high - low) * (240 - angle) / 60
                                        : low;
    return uint32_t(value * 255 + 1e-4f);
  };
  return channel(hue + 120) << 16 | channel(hue) << 8 | channel(hue - 120);
}
