#include "properties/lamp_colors.h"

#include <array>

static OdCmEntityColor colorOf(int red, int green, int blue) {
  OdCmEntityColor color;
  color.setRGB(uint8_t(red), uint8_t(green), uint8_t(blue));
  return color;
}

OdCmEntityColor lampSwatch(int preset) {
  static constexpr int swatches[] = {0xFFFFFF, 0xFFFDE5, 0xFFFDE5, 0xFFF9DD, 0xF8FFF8, 0xFFF4D6, 0xFFFCFF,
                                     0xFFF7DB, 0xFFF7DB, 0xFFFAE1, 0xE9FFE9, 0xDEFFDE, 0xFFECCC, 0xFFE6CC};
  const int rgb = swatches[std::clamp(preset, 0, int(std::size(swatches)) - 1)];
  return colorOf(rgb >> 16, rgb >> 8 & 255, rgb & 255);
}

// RGB colours for colour temperatures from 1000 K, in steps of 500 K.
static constexpr int lowest = 1000, step = 500;
static constexpr std::array<double, 3> glow[] = {
    {1, 0.75, 0.75},         {1, 0.76386, 0.730263},  {1, 0.787474, 0.710899}, {1, 0.812225, 0.709929},
    {1, 0.836764, 0.720981}, {1, 0.860438, 0.742646}, {1, 0.882938, 0.77311},  {1, 0.904141, 0.81058},
    {1, 0.924027, 0.853459}, {1, 0.942648, 0.900401}, {1, 0.961257, 0.95177},  {0.997889, 0.976421, 1},
    {0.956737, 0.950378, 1}, {0.926, 0.930236, 1},    {0.902652, 0.914468, 1}, {0.884705, 0.902022, 1},
    {0.870803, 0.892153, 1}, {0.859997, 0.884317, 1}, {0.851603, 0.878113, 1}, {0.845123, 0.873234, 1},
    {0.840177, 0.869444, 1}, {0.836483, 0.86656, 1},  {0.833817, 0.864435, 1}, {0.832007, 0.862953, 1},
    {0.830915, 0.862019, 1}, {0.830431, 0.861556, 1}, {0.830465, 0.861499, 1}, {0.830944, 0.861797, 1},
    {0.831807, 0.862404, 1}, {0.833005, 0.863283, 1}, {0.834496, 0.864402, 1}, {0.836243, 0.865733, 1},
    {0.838217, 0.867255, 1}, {0.840393, 0.868945, 1}, {0.842748, 0.870788, 1}, {0.845262, 0.872768, 1},
    {0.847921, 0.874872, 1}, {0.850708, 0.877088, 1}, {0.853613, 0.879406, 1}};

// Interpolates with a uniform cubic B-spline.
OdCmEntityColor colorOfTemperature(double kelvin) {
  constexpr int last = int(std::size(glow)) - 1;
  const double place = (std::clamp(kelvin, double(lowest), double(lowest + last * step)) - lowest) / step;
  const int row = int(place);
  const double t = place - row;
  const double weights[] = {(1 - t) * (1 - t) * (1 - t), 3 * t * t * t - 6 * t * t + 4,
                            -3 * t * t * t + 3 * t * t + 3 * t + 1, t * t * t};
  int parts[3];
  for (size_t part = 0; part < 3; ++part) {
    double sum = 0;
    for (int i = 0; i < 4; ++i) sum += weights[i] * glow[std::clamp(row - 1 + i, 0, last)][part];
    parts[part] = std::clamp(int(std::lround(sum / 6 * 255)), 0, 255);
  }
  return colorOf(parts[0], parts[1], parts[2]);
}
