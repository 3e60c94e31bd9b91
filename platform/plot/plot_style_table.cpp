#include "plot/plot_style_table.h"

#include <zlib.h>
#include <cmath>

#include <functional>
#include <map>

#include "core/color.h"
#include "core/path.h"
#include "core/text_file.h"
#include "database/followed_files.h"
#include "services/folders.h"

namespace {

constexpr std::string_view mark = "PIAFILEVERSION_";
constexpr size_t headSize = 60, largest = 16 << 20;

// The first line names the format; the text after it may be compressed.
bool unpack(const std::string& bytes, std::string& text) {
  const std::string_view firstLine = std::string_view(bytes).substr(0, bytes.find('\n'));
  if (!firstLine.starts_with(mark)) return false;
  if (firstLine.find("compress") == firstLine.npos) {
    text = bytes.substr(firstLine.size());
    return true;
  }
  if (bytes.size() <= headSize) return false;
  text.resize(std::min(largest, (bytes.size() - headSize) * 1024));
  uLongf size = text.size();
  const int result = uncompress(reinterpret_cast<Bytef*>(text.data()), &size,
                                reinterpret_cast<const Bytef*>(bytes.data() + headSize), bytes.size() - headSize);
  text.resize(result == Z_OK ? size : 0);
  return result == Z_OK;
}

// A line within nested braces, without leading and trailing blanks.
struct Line {
  std::vector<std::string_view> groups;  // names of the enclosing groups, outermost first
  std::string_view key, value;
};

// Calls `use` for each line of a text such as
//   plot_style{
//    0{
//     name="Normal
void forEachLine(std::string_view text, const std::function<void(const Line&)>& use) {
  Line line;
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find('\n', at), text.size());
    std::string_view words = text.substr(at, end - at);
    at = end + 1;
    words.remove_prefix(std::min(words.find_first_not_of(" \t"), words.size()));
    while (!words.empty() && (words.back() == '\r' || words.back() == '\0')) words.remove_suffix(1);
    const size_t equals = words.find('=');
    if (equals != words.npos) {
      line.key = words.substr(0, equals);
      line.value = words.substr(equals + 1);
      use(line);
    } else if (words == "}" && !line.groups.empty()) {
      line.groups.pop_back();
    } else if (words.ends_with('{')) {
      line.groups.push_back(words.substr(0, words.size() - 1));
    }
  }
}

double number(std::string_view text) {
  const double value = std::strtod(std::string(text).c_str(), nullptr);
  return std::isfinite(value) ? value : 0;  // strtod also accepts "inf"
}

std::vector<PlotStyle> stylesIn(std::string_view text) {
  std::vector<PlotStyle> styles;
  std::vector<int> widths;  // index of each style's lineweight
  std::map<int, double> lineweights;
  std::string_view current;
  forEachLine(text, [&](const Line& line) {
    if (line.groups.size() == 1 && line.groups[0] == "custom_lineweight_table")
      lineweights[int(number(line.key))] = number(line.value);
    if (line.groups.size() != 2 || line.groups[0] != "plot_style") return;
    if (styles.empty() || line.groups[1].data() != current.data()) {
      styles.emplace_back();
      widths.push_back(0);
    }
    current = line.groups[1];
    PlotStyle& style = styles.back();
    enum { kGray = 2, kLinetypeOfObject = 31 };
    if (line.key == "name") style.name = fromUtf8(line.value.substr(line.value.starts_with('"'))).trimRight(L"\"");
    if (line.key == "mode_color" || (line.key == "color" && !style.pen.rgb)) {
      const OdCmEntityColor color(uint32_t(int64_t(number(line.value))));
      const bool isObjects = (color.color() & 0xFFFFFF) == 0xFFFFFF && !color.isByColor();
      if (!isObjects) style.pen.rgb = color.rgb() & 0xFFFFFF;
    }
    if (line.key == "color_policy") style.pen.isGray = int(number(line.value)) & kGray;
    if (line.key == "screen") style.pen.ink = std::clamp(number(line.value) / 100, 0.0, 1.0);
    if (line.key == "lineweight") widths.back() = int(number(line.value));
    if (line.key == "linetype") style.hasLinetype = int(number(line.value)) != kLinetypeOfObject;
  });
  for (size_t i = 0; i < styles.size(); ++i)
    if (const auto width = lineweights.find(widths[i]); width != lineweights.end()) styles[i].pen.width = width->second;
  return styles;
}

bool readFirst(const std::vector<OdString>& places, std::vector<PlotStyle>& styles) {
  for (const OdString& place : places) {
    std::string bytes, text;
    if (!readSupportBytes(place, bytes)) continue;
    if (!unpack(bytes, text)) return false;
    styles = stylesIn(text);
    return true;
  }
  return false;
}

}  // namespace

bool readPlotStyles(const OdDbDatabase& drawing, const OdString& file, std::vector<PlotStyle>& styles) {
  OdString folders;
  kvedGetEnv(L"PrinterStyleSheetDir", folders);
  std::vector<OdString> places = SplitPahtUseSemicolon(folders);
  for (OdString& place : places) place = joinPath(place, fileName(file));
  places.push_back(findFileBeside(file, drawing));
  return readFirst(places, styles);
}

bool readPlotStyleNames(const OdDbDatabase& drawing, const OdString& file, OdArray<OdString>& names) {
  std::vector<PlotStyle> styles;
  if (!readPlotStyles(drawing, file, styles)) return false;
  names.clear();
  for (const PlotStyle& style : styles) names.push_back(style.name);
  return true;
}
