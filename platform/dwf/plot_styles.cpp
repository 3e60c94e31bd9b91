#include "dwf/plot_styles.h"

namespace {

struct LinePatternRow {
  std::string_view name, sign;  // `sign`: how old files write it
  std::vector<double> lengths;
};
const LinePatternRow linePatterns[] = {
    {"Solid", "----", {}},
    {"Dashed", "- -", {8, 6}},
    {"Dotted", "....", {1, 4}},
    {"Dash_Dot", "-.-.", {8, 4, 1, 4}},
    {"Short_Dash", "- - ", {4, 4}},
    {"Medium_Dash", "", {8, 8}},
    {"Long_Dash", "", {16, 8}},
    {"Short_Dash_X2", "...", {8, 8}},
    {"Medium_Dash_X2", "", {16, 16}},
    {"Long_Dash_X2", "-- --", {32, 16}},
    {"Medium_Long_Dash", "", {12, 8}},
    {"Medium_Dash_Short_Dash_Short_Dash", "-...", {12, 4, 4, 4, 4, 4}},
    {"Long_Dash_Short_Dash", "", {16, 6, 6, 6}},
    {"Long_Dash_Dot_Dot", "-..-..", {16, 4, 1, 4, 1, 4}},
    {"Long_Dash_Dot", "-..", {16, 4, 1, 4}},
    {"Medium_Dash_Dot_Short_Dash_Dot", "center", {12, 4, 1, 4, 6, 4, 1, 4}},
    {"Sparse_Dot", "phantom", {1, 8}},
    {"ISO_Dash", "", {6, 1.5}},
    {"ISO_Dash_Space", "", {6, 9}},
    {"ISO_Long_Dash_Dot", "", {12, 1.5, 0, 1.5}},
    {"ISO_Long_Dash_Double_Dot", "", {12, 1.5, 0, 1.5, 0, 1.5}},
    {"ISO_Long_Dash_Triple_Dot", "", {12, 1.5, 0, 1.5, 0, 1.5, 0, 1.5}},
    {"ISO_Dot", "", {0, 10}},
    {"ISO_Long_Dash_Short_Dash", "", {12, 1.5, 3, 1.5}},
    {"ISO_Long_Dash_Double_Short_Dash", "", {12, 1.5, 3, 1.5, 3, 1.5}},
    {"ISO_Dash_Dot", "", {6, 1.5, 0, 1.5}},
    {"ISO_Double_Dash_Dot", "", {6, 1.5, 6, 1.5, 0, 1.5}},
    {"ISO_Dash_Double_Dot", "", {6, 1.5, 0, 1.5, 0, 1.5}},
    {"ISO_Double_Dash_Double_Dot", "", {6, 1.5, 6, 1.5, 0, 1.5, 0, 1.5}},
    {"ISO_Dash_Triple_Dot", "", {6, 1.5, 0, 1.5, 0, 1.5, 0, 1.5}},
    {"ISO_Double_Dash_Triple_Dot", "", {6, 1.5, 6, 1.5, 0, 1.5, 0, 1.5, 0, 1.5}},
};

constexpr std::pair<std::string_view, PageHatch> hatches[] = {
    {"Checkerboard", PageHatch::kCheckerboard}, {"Crosshatch", PageHatch::kCrosshatch},
    {"Diamonds", PageHatch::kDiamonds},         {"Horizontal Bars", PageHatch::kHorizontal},
    {"Slant Left", PageHatch::kSlantLeft},      {"Slant Right", PageHatch::kSlantRight},
    {"Square Dots", PageHatch::kDots},          {"Vertical Bars", PageHatch::kVertical}};

constexpr std::pair<std::string_view, int> charsets[] = {
    {"ANSI", 0},          {"SYMBOL", 2},    {"SHIFTJIS", 128}, {"HANGEUL", 129},   {"GB2312", 134},
    {"CHINESEBIG5", 136}, {"GREEK", 161},   {"TURKISH", 162},  {"HEBREW", 177},    {"ARABIC", 178},
    {"BALTIC", 186},      {"RUSSIAN", 204}, {"THAI", 222},     {"EASTEUROPE", 238}};
constexpr std::pair<int, const wchar_t*> codePages[] = {{128, L"ANSI_932"},  {129, L"ANSI_949"},  {134, L"ANSI_936"},
                                                        {136, L"ANSI_950"},  {161, L"ANSI_1253"}, {162, L"ANSI_1254"},
                                                        {177, L"ANSI_1255"}, {178, L"ANSI_1256"}, {186, L"ANSI_1257"},
                                                        {204, L"ANSI_1251"}, {222, L"ANSI_874"},  {238, L"ANSI_1250"}};

template <class Rows, class Key>
auto valueIn(const Rows& rows, const Key& key, decltype(std::begin(rows)->second) usual) {
  for (const auto& [known, value] : rows)
    if (known == key) return value;
  return usual;
}

}  // namespace

std::vector<uint32_t> defaultColorMap() {
  std::vector<uint32_t> map{0xFF000000, 0xFF800000, 0xFF008000, 0xFF808000, 0xFF000080,
                            0xFF800080, 0xFF008080, 0xFFC0C0C0, 0xFFC0DCC0, 0xFFA6CAF0};
  for (uint32_t red = 0; red < 256; red += 51)
    for (uint32_t green = 0; green < 256; green += 51)
      for (uint32_t blue = 0; blue < 256; blue += 51) map.push_back(argbOf(red, green, blue, 255));
  for (uint32_t grey : {0, 13, 26, 40, 53, 67, 80, 93, 107, 120, 134, 147, 161, 174, 187, 201, 214, 228, 241, 255})
    map.push_back(argbOf(grey, grey, grey, 255));
  map.insert(map.end(), {0xFFFFFBF0, 0xFFA0A0A4, 0xFF808080, 0xFFFF0000, 0xFF00FF00, 0xFFFFFF00, 0xFF0000FF, 0xFFFF00FF,
                         0xFF00FFFF, 0xFFFFFFFF});
  return map;
}

Pixels shades(uint32_t first, uint32_t right, uint32_t up) {
  constexpr int side = 32;
  Pixels pixels(side, side);
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      const double toRight = (x + 0.5) / side, toUp = std::min(1 - (y + 0.5) / side, 1 - toRight);
      const auto part = [&](int shift) {
        const auto of = [&](uint32_t argb) { return double(argb >> shift & 255); };
        return of(first) * (1 - toRight - toUp) + of(right) * toRight + of(up) * toUp;
      };
      const double alpha = part(24);
      uint32_t& pixel = pixels.at(x, y);
      pixel = uint32_t(alpha) << 24;
      for (int shift : {16, 8, 0}) pixel |= uint32_t(part(shift) * alpha / 255) << shift;
    }
  return pixels;
}

int numberOfLinePattern(std::string_view name) {
  const auto isIt = [&](const LinePatternRow& row) { return row.name == name || (!name.empty() && row.sign == name); };
  const auto* const row = std::ranges::find_if(linePatterns, isIt);
  return row == std::end(linePatterns) ? 0 : int(row - linePatterns) + 1;
}
const std::vector<double>& dashesOf(int linePattern) {
  const bool isKnown = linePattern > 0 && linePattern <= int(std::size(linePatterns));
  return linePatterns[isKnown ? linePattern - 1 : 0].lengths;
}

PageHatch hatchNamed(std::string_view name) { return valueIn(hatches, name, PageHatch::kSolid); }
int charsetNamed(std::string_view name) { return valueIn(charsets, name, 1); }
const wchar_t* codePageOf(int charset) { return valueIn(codePages, charset, L"ANSI_1252"); }
