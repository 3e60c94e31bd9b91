/*
 * Unpacks two kinds of compressed plot data. inflatePlot runs zlib and supplies a preset
 * dictionary when the stream asks for one; unpackPlot decodes a byte-oriented scheme of plain runs
 * and back references, which from version 23 on may also reach into a history placed before the
 * output. Both build on commonHistory, so changing one byte or the order there breaks both. Each
 * moves the caller's view past the input it used, but inflatePlot appends to its output while
 * unpackPlot replaces it.
 */
#include "dwf/compression.h"

#include <zlib.h>

#include "dwf/plot_styles.h"

static constexpr size_t most = size_t(512) << 20;  // a small file may unpack to any size

static std::string names(std::initializer_list<std::string_view> all) {
  std::string text;
  for (std::string_view name : all) (text += '(').append(name) += ' ';
  return text;
}

// The length is explicit because the text contains zero bytes, and it would otherwise end at the
// first.
static constexpr std::string_view colorMapStart("\x7B\4\4\0\0\1\0\0", 8);

static void addColor(std::string& to, uint32_t red, uint32_t green, uint32_t blue) {
  for (uint32_t part : {blue, green, red, 255U}) to += char(part);
}

static std::string defaultColors() {
  std::string colors;
  for (uint32_t argb : defaultColorMap()) addColor(colors, argb >> 16 & 255, argb >> 8 & 255, argb & 255);
  return colors;
}

// The shortest cyclic text that contains every group of four digits: all Lyndon words whose length divides 4, in order.
static std::string digits() {
  std::string text;
  std::string word = "0";
  // The next word comes from repeating this one to four digits, dropping nines at the end and
  // raising the last digit: 0 leads to 0001, and 0009 to 001.
  while (!word.empty()) {
    if (4 % word.size() == 0) text += word;
    const size_t length = word.size();
    while (word.size() < 4) word += word[word.size() - length];
    while (!word.empty() && word.back() == '9') word.pop_back();
    if (!word.empty()) ++word.back();
  }
  // Repeats the first three digits, so that groups running over the end of the cycle, such as
  // 9000, are found too.
  return text + "000";
}

// What both codings may refer to before the first byte, without its end.
static const std::string& commonHistory() {
  static const std::string text =
      names({"DashPattern", "LineStyle", "Copyright", "Keywords", "Viewport", "CodePage"}) +
      std::string(colorMapStart) + defaultColors() +
      names({"NamedView", "Author", "Background", "Bezier", "Bounds", "Clip", "Color", "ColorMap", "Comment", "Created",
             "Creator", "Description", "DrawingInfo"}) +
      ")(Embed 'image/vnd.dwg;' '\x41\x75\x74\x6F\x43\x41\x44\x2D\x72\x31\x33' 'unknown.dwg' '')" +
      names({"View", "Gouraud", "Image", "Layer", "LineCap", "LineJoin", "LinePattern", "LineWeight", "Modified",
             "Projection", "Scale", "SourceCreated", "SourceFilename", "SourceModified", "Text"}) +
      "(URL 'http://www.com')'ftp://ftp." + digits();
  return text;
}

bool inflatePlot(std::string_view& bytes, std::string& unpacked) {
  static const std::string dictionary = commonHistory() + std::string(colorMapStart) + '\xFF';
  z_stream stream{};
  if (inflateInit(&stream) != Z_OK) return false;
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  stream.avail_in = uInt(std::min(bytes.size(), size_t(1) << 30));
  static constexpr size_t step = 1 << 18;
  int result = Z_OK;
  // At the size limit the result is still Z_OK, so the function returns false. Input that ends
  // early stops the loop with Z_BUF_ERROR.
  while (result == Z_OK && unpacked.size() < most) {
    const size_t size = unpacked.size();
    unpacked.resize(size + step);
    stream.next_out = reinterpret_cast<Bytef*>(&unpacked[size]);
    stream.avail_out = step;
    result = inflate(&stream, Z_NO_FLUSH);
    // Setting the dictionary gives Z_OK and the loop goes on; if its checksum isn't the one the
    // stream names, the error ends the loop.
    if (result == Z_NEED_DICT)
      result =
          inflateSetDictionary(&stream, reinterpret_cast<const Bytef*>(dictionary.data()), uInt(dictionary.size()));
    unpacked.resize(size + step - stream.avail_out);
  }
  bytes.remove_prefix(stream.total_in);
  inflateEnd(&stream);
  return result == Z_STREAM_END;
}

// The colour maps of the first versions.
static std::string oldColors(bool isSecond) {
  constexpr uint32_t named[][3] = {{255, 255, 255}, {255, 0, 0}, {255, 255, 0}, {0, 255, 0},
                                   {0, 255, 255},   {0, 0, 255}, {255, 0, 255}, {0, 0, 0}};
  constexpr double values[][5] = {{1, .65, .5, .3, .15}, {1, .8, .6, .5, .3}};
  constexpr uint32_t greys[][6] = {{0, 45, 91, 137, 183, 179}, {51, 91, 132, 173, 214, 255}};
  std::string colors;
  for (int i = 0; i < 8; ++i) {
    // The second map swaps the ends: index 0 takes black and index 7 white.
    const uint32_t* color = named[!isSecond || (i && i < 7) ? i : 7 - i];
    addColor(colors, color[0], color[1], color[2]);
  }
  for (uint32_t grey : {128, 192}) addColor(colors, grey, grey, grey);
  const auto part = [](int hue) {
    hue %= 24;
    // Full from hue 20 through 0 to 4, none from 8 to 16 and linear between, so hue 6 gives 0.5.
    return hue <= 4 || hue >= 20 ? 1.0 : hue < 8 ? (8 - hue) / 4.0 : hue <= 16 ? 0.0 : (hue - 16) / 4.0;
  };
  for (int hue = 0; hue < 24; ++hue)
    for (double value : values[isSecond])
      for (bool isPale : {false, true}) {
        const auto level = [&](int at) {
          const double full = part(at);
          return uint32_t(255 * value * (isPale ? (1 + full) / 2 : full));
        };
        // Green and blue follow the same curve, shifted by a third of the circle: hue 0 is red, 4
        // yellow, 8 green. These 240 colours and the 16 others make 256.
        addColor(colors, level(hue), level(hue + 16), level(hue + 8));
      }
  for (uint32_t grey : greys[isSecond]) addColor(colors, grey, grey, grey);
  return colors;
}

bool unpackPlot(std::string_view& bytes, int version, std::string& unpacked) {
  constexpr size_t room = 65536;
  constexpr int withHistory = 23;
  std::string history;
  if (version >= withHistory)
    history = commonHistory() + std::string(colorMapStart) + oldColors(false) + oldColors(true);
  const size_t before = history.size();
  size_t at = 0;
  bool isWhole = false;
  const auto next = [&] {
    if (at < bytes.size()) return size_t(uint8_t(bytes[at++]));
    // Moves on even past the end, which is why later uses of the position are limited to the
    // input's size.
    ++at;
    return size_t(0);
  };
  while (at < bytes.size() && history.size() < most) {
    const size_t code = next();
    if (!code) {
      isWhole = true;
      break;
    }
    // The bytes 21 (hex), 'a', 0, 0 mean one plain byte, then 2 + 3 copied ones: six times 'a'.
    size_t plain = code & 15, copied = code >> 4;
    if (plain == 15) plain += next();
    plain = std::min(plain, bytes.size() - std::min(at, bytes.size()));
    history.append(bytes.substr(std::min(at, bytes.size()), plain));
    at += plain;
    if (!copied) continue;
    if (copied == 15) copied += next();
    copied += 3;
    size_t distance = next();
    distance |= next() << 8;
    const size_t kept = std::min(history.size(), room);
    if (distance >= kept) break;
    // Newer versions count back from the last byte, where 0 is that byte itself; older ones count
    // forward from the start of the last 64 KB. The copy goes byte by byte because it may run into
    // what it has just written.
    size_t from = version >= withHistory ? history.size() - 1 - distance : history.size() - kept + distance;
    while (copied--) history += history[from++];
  }
  bytes.remove_prefix(std::min(at, bytes.size()));
  unpacked = history.substr(before);
  return isWhole;
}
