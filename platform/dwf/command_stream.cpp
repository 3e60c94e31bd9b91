#include "dwf/command_stream.h"

#include <ft2build.h>

#include <charconv>

#include "core/code_page.h"
#include "core/scoped_value.h"
#include "dwf/compression.h"
#include "dwf/embedded_fonts.h"
#include "dwf/embedded_image.h"
#include "dwf/plot_styles.h"
#include "dwf/stream_input.h"
#include "graphics/text_shape.h"
#include "graphics/text_style.h"
#include "graphics/truetype.h"
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H

int PlotLayers::numberOf(const OdString& name) {
  const auto [known, isNew] = numbers_.try_emplace(name, int(names_.size()));
  if (isNew) names_.push_back(name);
  return known->second;
}

namespace {

struct PlotFont {
  OdString name = L"Arial";
  int charset = 1, style = 0, flags = 0;  // style: 1 bold, 2 italic, 4 underlined
  double height = 1000, rotation = 0, width = 1, spacing = 1, slant = 0;
};

constexpr double wholeTurn = 65536;
double angleOf(double units) { return units * Oda2PI / wholeTurn; }
// Two control points and an end for each, after a common start.
constexpr size_t pointsOfCurves(size_t curves) { return 3 * curves + 1; }

class CommandStream {
 public:
  CommandStream(PagePicture& picture, PlotLayers& layers, PlotSheet& sheet, EmbeddedFonts* fonts)
      : picture_(picture), layers_(layers), sheet_(sheet), fonts_(fonts) {}
  bool read(std::string_view bytes);

 private:
  struct State {
    uint32_t color = 0xFFFFFFFF;
    bool isFilled = false, isVisible = true, isOutlined = false;
    PagePen pen;
    int pattern = solidLine, layer = -1, clip = -1;
    double patternScale = 0;
    std::vector<double> ownDashes;  // in pixels
    PageHatch hatch = PageHatch::kSolid;
    double hatchScale = 1;
    PlotFont font;
    int textAcross = 0, textUp = 1;  // alignment: left; baseline
    int marker = 0;
    double markerSize = 0;
  };
  struct Macro {
    double units = 1;
    std::string commands;
  };
  using Points = std::vector<OdGePoint2d>;

  void run(std::string_view bytes);
  bool shortCommand(uint8_t code);
  void textCommand();
  void block();
  void unpack(uint16_t code);

  // ---- Values ----
  OdGePoint2d step(bool isLong) {
    const double x = isLong ? in_.binary<int32_t>() : in_.binary<int16_t>(),
                 y = isLong ? in_.binary<int32_t>() : in_.binary<int16_t>();
    return current_ = {current_.x + x, current_.y + y};
  }
  Points steps(size_t count, bool isLong) {
    if (count > in_.left() / (isLong ? 8 : 4)) throw EndOfData();
    Points points(count);
    for (OdGePoint2d& p : points) p = step(isLong);
    return points;
  }
  Points typedPoints() { return typedPoints(size_t(std::max(0, in_.integer()))); }  // with their number in front
  Points typedPoints(size_t count) {
    Points points;
    for (; count-- && in_.hasNumber();) points.push_back(in_.point());
    return points;
  }
  uint32_t color() {
    constexpr int firstRedFirst = 33;
    const uint32_t a = in_.binary<uint8_t>(), green = in_.binary<uint8_t>(), b = in_.binary<uint8_t>(),
                   alpha = in_.binary<uint8_t>();
    return version_ < firstRedFirst ? argbOf(b, green, a, alpha) : argbOf(a, green, b, alpha);
  }
  uint32_t typedColor() {
    const uint32_t red = uint32_t(in_.integer()), green = uint32_t(in_.integer()), blue = uint32_t(in_.integer());
    return argbOf(red, green, blue, in_.hasNumber() ? uint32_t(in_.integer()) : 255);
  }
  uint32_t mapped(int index) const {
    return index >= 0 && size_t(index) < colorMap_.size() ? colorMap_[size_t(index)] : 0;
  }
  void readColorMap() {
    const size_t count = in_.binary<uint8_t>();
    std::vector<uint32_t> map(count ? count : 256);
    for (uint32_t& one : map) one = color();
    colorMap_ = map;
  }
  OdString text();
  OdString decoded(std::string_view bytes) const;

  // ---- Drawing ----
  bool draws() const { return state_.isVisible; }
  OdGePoint2d placed(OdGePoint2d p) const { return {origin_.x + p.x * scale_, origin_.y + p.y * scale_}; }
  void trace(const Points& points) {
    for (size_t i = 0; i < points.size(); ++i) {
      if (i)
        picture_.lineTo(placed(points[i]));
      else
        picture_.moveTo(placed(points[i]));
    }
  }
  PagePen pen() const;
  void begin() {
    picture_.setLayer(state_.layer);
    picture_.setClip(state_.clip);
  }
  void stroke() {
    begin();
    picture_.stroke(pen());
  }
  void fill(bool nonZero = false) {
    begin();
    if (state_.isOutlined) picture_.keepPath();
    picture_.fill(state_.color, nonZero, state_.hatch, state_.hatchScale);
    if (state_.isOutlined) picture_.stroke(pen());
  }
  void line(const Points& points);
  void polygon(const Points& points);
  void triangles(const Points& points);
  void contours(const std::vector<size_t>& sizes, const Points& points);
  void traceContours(const std::vector<size_t>& sizes, const Points& points);
  void ellipse(OdGePoint2d center, double x, double y, double from, double to, double tilt);
  void curve(const Points& points);
  void shaded(const Points& points, const std::vector<uint32_t>& colors, bool isLine);
  void markers(const Points& points);
  std::shared_ptr<const OdFont> embeddedFont(const OdString& text) const;
  void letters(OdGePoint2d at, const OdString& text, const Points& box);
  void drawText(const TextShape& shape, const OdGiTextStyle& style, OdGePoint2d start, OdGeVector2d right,
                OdGeVector2d up);
  void image(int format, int columns, int rows, OdGePoint2d low, OdGePoint2d high, std::string_view bytes,
             const std::vector<uint32_t>& map);

  // ---- Commands ----
  void readFont();
  void readFontOptions();
  void readText(bool isLong);
  void readTypedText();
  void readLineStyle();
  void readViewport();
  void readPaper(std::string_view how);
  void readImage(uint16_t code);
  void readTypedImage(bool isGroup4);
  std::vector<size_t> sizes(size_t rings) {
    if (rings > in_.left()) throw EndOfData();
    std::vector<size_t> all(rings);
    for (size_t& size : all) size = in_.count();
    return all;
  }

  PagePicture& picture_;
  PlotLayers& layers_;
  PlotSheet& sheet_;
  EmbeddedFonts* const fonts_;                  // null: there are none
  std::map<OdString, OdString> embeddedNames_;  // by the names that texts use
  StreamInput in_{{}};
  int version_ = 0, depth_ = 0;
  State state_;
  OdGePoint2d current_;
  OdGePoint2d origin_;  // of the macro that is being drawn
  double scale_ = 1;
  std::vector<uint32_t> colorMap_ = defaultColorMap();
  std::map<int, int> layerNumbers_;  // the stream's numbers to those of the file
  std::map<int, std::vector<double>> dashPatterns_;
  std::map<OdString, int> viewports_;
  std::map<int, std::shared_ptr<const Macro>> macros_;
  size_t macroSize_ = 0, unpacked_ = 0;  // bytes of all macros that were drawn, and of compressed parts
};

bool CommandStream::read(std::string_view bytes) {
  constexpr size_t header = 12;
  const bool isStream = bytes.starts_with("(DWF V") || bytes.starts_with("(W2D V");
  if (!isStream || bytes.size() < header || bytes[8] != '.') return false;
  std::from_chars(&bytes[6], &bytes[8], version_);
  int minor = 0;
  std::from_chars(&bytes[9], &bytes[11], minor);
  version_ = version_ * 100 + minor;
  constexpr int tooNew = 700;
  if (version_ >= tooNew) return false;
  try {
    run(bytes.substr(header));
  } catch (const EndOfData&) {
    picture_.dropPath();
    sheet_.isCutOff = true;
  }
  return true;
}

void CommandStream::run(std::string_view bytes) {
  constexpr int deepest = 8;  // macros may contain themselves
  if (depth_ == deepest) return;
  const ScopedValue depth(depth_, depth_ + 1);
  const StreamInput before = std::exchange(in_, StreamInput(bytes));
  while (in_.skipBlanks()) {
    const char first = in_.peek();
    in_.take(1);
    if (first == '(') {
      textCommand();
    } else if (first == '{') {
      block();
    } else if (!shortCommand(uint8_t(first))) {
      throw EndOfData();
    }
  }
  in_ = before;
}

// ---- Values ----

OdString CommandStream::decoded(std::string_view bytes) const {
  if (std::ranges::all_of(bytes, [](char c) { return uint8_t(c) < 128; })) return {bytes.begin(), bytes.end()};
  return CodePage(codePageOf(state_.font.charset)).decode(bytes);
}

OdString CommandStream::text() {
  if (!in_.skipBlanks()) throw EndOfData();
  if (in_.peek() == '{') {
    in_.take(1);
    const size_t count = in_.binary<uint32_t>();
    if (count > in_.left() / 2) throw EndOfData();
    std::u16string units(count, u'\0');
    if (count) std::memcpy(units.data(), in_.take(2 * count).data(), 2 * count);
    in_.take(1);
    OdString text;
    for (size_t i = 0; i < count; ++i) {
      const bool isPair = (units[i] & 0xFC00) == 0xD800 && i + 1 < count && (units[i + 1] & 0xFC00) == 0xDC00;
      text += isPair ? wchar_t(0x10000 + ((units[i] & 0x3FF) << 10) + (units[i + 1] & 0x3FF)) : wchar_t(units[i]);
      i += isPair;
    }
    return text;
  }
  if (in_.peek() == '"') {
    in_.take(1);
    OdString text;
    while (in_.peek() != '"') {
      const std::string_view digits = in_.take(4);
      unsigned letter = 0;
      std::from_chars(digits.data(), digits.data() + digits.size(), letter, 16);
      text += wchar_t(letter);
    }
    in_.take(1);
    return text;
  }
  if (in_.peek() != '\'') return decoded(in_.word());
  in_.take(1);
  std::string bytes;
  for (char c; (c = in_.take(1)[0]) != '\'';) bytes += c == '\\' ? in_.take(1)[0] : c;
  return decoded(bytes);
}

// ---- Drawing ----

PagePen CommandStream::pen() const {
  PagePen pen = state_.pen;
  pen.argb = state_.color;
  pen.width *= scale_;
  constexpr double pixel = 1 / 96.0;  // in inches
  pen.dashes = state_.ownDashes.empty() ? dashesOf(state_.pattern) : state_.ownDashes;
  pen.hasPaperDashes = !state_.ownDashes.empty() || state_.pattern <= lastLineInPixels;
  for (double& dash : pen.dashes) dash *= pen.hasPaperDashes ? pixel : std::max(pen.width, 1.0);
  if (state_.patternScale > 0 && !pen.dashes.empty()) {
    double period = 0;
    for (double dash : pen.dashes) period += dash;
    for (double& dash : pen.dashes) dash *= state_.patternScale * scale_ / period;
    pen.hasPaperDashes = false;
  }
  return pen;
}

void CommandStream::line(const Points& points) {
  if (!draws() || points.empty()) return;
  trace(points);
  if (const OdGePoint2d first = points.front(), last = points.back();
      points.size() > 2 && first.x == last.x && first.y == last.y)
    picture_.close();  // a join in place of two caps
  stroke();
}

void CommandStream::polygon(const Points& points) {
  if (!state_.isFilled) return line(points);
  if (!draws() || points.empty()) return;
  trace(points);
  picture_.close();
  fill(true);
}

void CommandStream::triangles(const Points& points) {
  if (!draws()) return;
  for (size_t i = 0; i + 2 < points.size(); ++i) {
    OdGePoint2d a = points[i], b = points[i + 1], c = points[i + 2];
    const double area = (b - a).crossProduct(c - a);
    if (area == 0) continue;
    if (area < 0) std::swap(b, c);  // all in the same direction, so that they don't erase each other
    trace({a, b, c});
    picture_.close();
  }
  fill(true);
}

void CommandStream::traceContours(const std::vector<size_t>& sizes, const Points& points) {
  for (size_t start = 0; size_t size : sizes) {
    size = std::min(size, points.size() - start);
    if (!size) continue;
    trace({points.begin() + ptrdiff_t(start), points.begin() + ptrdiff_t(start + size)});
    picture_.close();
    start += size;
  }
}

void CommandStream::contours(const std::vector<size_t>& sizes, const Points& points) {
  if (!draws()) return;
  traceContours(sizes, points);
  fill();
}

// Angles in units of the file, counter-clockwise.
void CommandStream::ellipse(OdGePoint2d center, double x, double y, double from, double to, double tilt) {
  if (!draws()) return;
  constexpr int endsOneEarly = 30;
  if (version_ <= endsOneEarly && from != to) ++to;
  if (to <= from) to += wholeTurn;
  const bool isWhole = to - from >= wholeTurn;
  const double angle = angleOf(tilt);
  const OdGeVector2d right(std::cos(angle), std::sin(angle));
  const bool isWedge = state_.isFilled && !isWhole;
  if (isWedge) picture_.moveTo(placed(center));
  picture_.arc(placed(center), right * x * scale_, right.perpVector() * y * scale_, angleOf(from), angleOf(to),
               isWedge);
  if (state_.isFilled || isWhole) picture_.close();
  if (state_.isFilled)
    fill();
  else
    stroke();
}

void CommandStream::curve(const Points& points) {
  if (!draws() || points.empty()) return;
  picture_.moveTo(placed(points[0]));
  for (size_t i = 1; i + 2 < points.size(); i += 3)
    picture_.curveTo(placed(points[i]), placed(points[i + 1]), placed(points[i + 2]));
  stroke();
}

// Lines have the average colour of their ends; triangles are shaded.
void CommandStream::shaded(const Points& points, const std::vector<uint32_t>& colors, bool isLine) {
  if (!draws()) return;
  const ScopedValue color(state_.color, state_.color);
  for (size_t i = 0; isLine && i + 1 < points.size(); ++i) {
    const uint32_t a = colors[i], b = colors[i + 1];
    state_.color = (a & b) + ((a ^ b) >> 1 & 0x7F7F7F7F);
    line({points[i], points[i + 1]});
  }
  for (size_t i = 0; !isLine && i + 2 < points.size(); ++i) {
    begin();
    trace({points[i], points[i + 1], points[i + 2]});
    picture_.close();
    picture_.fill(imagePattern(shades(colors[i], colors[i + 1], colors[i + 2]), placed(points[i]),
                               placed(points[i + 1]), placed(points[i + 2])));
  }
}

void CommandStream::markers(const Points& points) {
  constexpr int firstWithMacros = 601;
  if (version_ >= firstWithMacros) {
    const auto known = macros_.find(state_.marker);
    if (known == macros_.end() || !draws()) return;
    const std::shared_ptr<const Macro> macro = known->second;
    for (const OdGePoint2d& p : points) {
      constexpr size_t most = 30'000'000;  // macros may draw each other
      if ((macroSize_ += macro->commands.size() + 1) > most) throw EndOfData();
      const ScopedValue state(state_, state_);
      const ScopedValue origin(origin_, placed(p));
      const ScopedValue scale(scale_, scale_ * std::abs(state_.markerSize / macro->units));
      const ScopedValue current(current_, OdGePoint2d());
      run(macro->commands);
    }
    return;
  }
  const double size = state_.markerSize / 2;
  const ScopedValue filled(state_.isFilled, false);
  for (const OdGePoint2d& p : points) {
    enum { kPixel, kPlus, kCross, kStar, kCircle, kDisc };
    const int kind = state_.marker;
    const auto across = [&](double x, double y) { line({{p.x - x, p.y - y}, {p.x + x, p.y + y}}); };
    if (kind == kPlus || kind == kStar) {
      across(size, 0);
      across(0, size);
    }
    if (kind == kCross || kind == kStar) {
      across(size, size);
      across(size, -size);
    }
    state_.isFilled = kind == kDisc;
    if (kind == kCircle || kind == kDisc) ellipse(p, size, size, 0, 0, 0);
    if (kind < kPlus || kind > kDisc) line({p, p});
  }
}

std::shared_ptr<const OdFont> CommandStream::embeddedFont(const OdString& text) const {
  if (!fonts_) return nullptr;
  const PlotFont& font = state_.font;
  const auto full = embeddedNames_.find(font.name);
  for (const OdString& name : {full == embeddedNames_.end() ? font.name : full->second, font.name})
    if (auto found = fonts_->find(name, font.style & 1, font.style & 2, text)) return found;
  return nullptr;
}

// The font's height is that of its tallest letters plus the depth of its deepest ones.
void CommandStream::letters(OdGePoint2d at, const OdString& text, const Points& box) {
  const PlotFont& font = state_.font;
  if (!draws() || text.empty() || !(font.height > 0)) return;
  OdGiTextStyle style;
  style.setFont(font.name.left(int(longestFontName)), font.style & 1, font.style & 2);
  const std::shared_ptr<const OdFont> embedded = embeddedFont(text);
  // In em. Measures of the usual fonts, since a substitute may be larger.
  double ascent = 0.905, descent = 0.212, capHeight = 0.716;
  if (const auto exact = embedded ? embedded : style.getFont()) {
    const OutlineFace outline = outlineFaceOf(*exact);
    const auto face = static_cast<FT_Face>(outline.face);
    const auto* const sizes = face ? static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2)) : nullptr;
    if (sizes && sizes->usWinAscent + sizes->usWinDescent && face->units_per_EM) {
      ascent = double(sizes->usWinAscent) / face->units_per_EM;
      descent = double(sizes->usWinDescent) / face->units_per_EM;
      capHeight = 1 / outline.em;
    }
  }
  const double em = font.height / (ascent + descent);
  style.textSize = em * capHeight;
  style.xScale = font.width;
  style.trackingPercent = std::clamp(font.spacing, 0.75, 4.0);
  style.obliquingAngle = std::clamp(font.slant > OdaPI ? font.slant - Oda2PI : font.slant, -1.4, 1.4);
  style.isUnderlined = font.style & 4 || font.flags & 8;
  style.isOverlined = font.flags & 0x10;
  const TextShape shape = embedded ? embeddedText(embedded, style, text) : shapeText(style, text, true);
  OdGeVector2d right(std::cos(font.rotation), std::sin(font.rotation));
  OdGeVector2d up = right.perpVector();
  const double width = shape.end.x;
  if (box.size() == 4 && width > 0) {  // the box determines direction and width
    const OdGeVector2d bottom = box[1] - box[0];
    if (const double length = bottom.length(); length > 0) {
      up = (bottom / length).perpVector();
      right = bottom / width;
    }
  }
  const double heights[] = {-descent * em, 0, style.textSize / 2, style.textSize, ascent * em};
  const OdGePoint2d start =
      at - right * (width * state_.textAcross / 2) - up * heights[std::clamp(state_.textUp, 0, 4)];
  drawText(shape, style, start, right, up);
}

void CommandStream::drawText(const TextShape& shape, const OdGiTextStyle& style, OdGePoint2d start, OdGeVector2d right,
                             OdGeVector2d up) {
  const auto onPage = [&](OdGePoint2d p) { return placed(start + right * p.x + up * p.y); };
  begin();
  std::vector<cairo_glyph_t> glyphs;
  const auto& letters = shape.letters;
  const OdGeVector2d across = right * (style.xScale * style.textSize * scale_),
                     high = up * (style.textSize * scale_) + across * std::tan(style.obliquingAngle);
  for (size_t i = 0; i < letters.size(); ++i) {
    const TextShape::Letter& letter = letters[i];
    const OutlineFace face = letter.font ? outlineFaceOf(*letter.font) : OutlineFace();
    if (!face.face) continue;  // one of the outlines below
    const OdGePoint2d p = onPage(letter.origin);
    glyphs.push_back({FT_Get_Char_Index(static_cast<FT_Face>(face.face), letter.code), p.x, p.y});
    if (i + 1 < letters.size() && letters[i + 1].font == letter.font && letters[i + 1].em == letter.em) continue;
    const double em = letter.em ? letter.em : face.em;
    picture_.letters(letter.font, glyphs, across * em, high * em, state_.color);
    glyphs.clear();
  }
  for (const OdGePoint2dArray& outline : shape.unwritten) {
    for (const OdGePoint2d& p : outline) {
      if (&p == &outline.front())
        picture_.moveTo(onPage(p));
      else
        picture_.lineTo(onPage(p));
    }
    picture_.close();
  }
  picture_.fill(state_.color, true);
  for (const OdGePoint2dArray& stroke : shape.strokes)
    for (const OdGePoint2d& p : stroke) &p == &stroke.front() ? picture_.moveTo(onPage(p)) : picture_.lineTo(onPage(p));
  PagePen thin;
  thin.argb = state_.color;
  picture_.stroke(thin);
}

void CommandStream::image(int format, int columns, int rows, OdGePoint2d low, OdGePoint2d high, std::string_view bytes,
                          const std::vector<uint32_t>& map) {
  if (!draws()) return;
  const std::optional<Pixels> pixels = plotImage(format, columns, rows, bytes, map);
  if (!pixels) return;
  const OdGePoint2d corner(high.x, low.y), opposite(low.x, high.y);
  trace({low, corner, high, opposite});
  picture_.close();
  begin();
  picture_.fill(imagePattern(*pixels, placed(low), placed(corner), placed(opposite)));
}

// ---- Binary forms ----

bool CommandStream::shortCommand(uint8_t code) {
  const auto points = [&](bool isLong) { return steps(in_.count(), isLong); };
  switch (code) {
    case 0x03:
      state_.color = color();
      return true;
    case 'c':
      state_.color = mapped(in_.binary<uint8_t>());
      return true;
    case 'C':
      state_.color = mapped(in_.integer());
      return true;
    case 'F':
    case 'f':
      state_.isFilled = code == 'F';
      state_.isOutlined = false;
      return true;
    case 'V':
    case 'v':
      state_.isVisible = code == 'V';
      return true;
    case 0x17:
      state_.pen.width = std::max(0, in_.binary<int32_t>());
      return true;
    case 0xCC:
      state_.pattern = int(in_.count());
      return true;
    case 0xAC: {
      const int number = int(in_.count());
      const auto known = layerNumbers_.find(number);
      state_.layer = known == layerNumbers_.end() ? -1 : known->second;
      return true;
    }
    case 'O':
      current_ = {};
      step(true);
      return true;
    case 0x06:
      readFont();
      return true;
    case 'N':
      in_.take(4);
      return true;
    case 'n':
      in_.take(2);
      return true;
    case 0x0E:
      return true;
    case 'G':
      state_.marker = in_.integer();
      return true;
    case 0x87:
      state_.marker = in_.binary<uint16_t>();
      return true;
    case 'S':
      state_.markerSize = in_.number();
      return true;
    case 's':
      state_.markerSize = in_.binary<int32_t>();
      return true;
    case 'L':
      line(typedPoints(2));
      return true;
    case 'l':
    case 0x0C:
      line(steps(2, code == 'l'));
      return true;
    case 0x8C:
      for (size_t count = in_.binary<uint8_t>(); count--;) line(steps(2, false));
      return true;
    case 'P':
      polygon(typedPoints());
      return true;
    case 'p':
    case 0x10:
      polygon(points(code == 'p'));
      return true;
    case 'T':
      triangles(typedPoints());
      return true;
    case 't':
    case 0x14:
      triangles(points(code == 't'));
      return true;
    case 'k':
    case 0x0B: {
      const std::vector<size_t> rings = sizes(in_.count());
      size_t all = 0;
      for (size_t size : rings) all += size;
      contours(rings, steps(all, code == 'k'));
      return true;
    }
    case 'R': {
      const OdGePoint2d center = in_.point();
      const double radius = in_.number();
      ellipse(center, radius, radius, 0, 0, 0);
      return true;
    }
    case 'r':
    case 0x12: {
      const OdGePoint2d center = step(code == 'r');
      const double radius = code == 'r' ? in_.binary<int32_t>() : in_.binary<uint16_t>();
      ellipse(center, radius, radius, 0, 0, 0);
      return true;
    }
    case 0x92: {
      const OdGePoint2d center = step(true);
      const double radius = in_.binary<int32_t>(), from = in_.binary<uint16_t>();
      ellipse(center, radius, radius, from, in_.binary<uint16_t>(), 0);
      return true;
    }
    case 'E': {
      const OdGePoint2d center = in_.point(), radii = in_.point();
      ellipse(center, radii.x, radii.y, 0, 0, 0);
      return true;
    }
    case 'e': {
      const OdGePoint2d center = step(true);
      const double x = in_.binary<int32_t>(), y = in_.binary<int32_t>(), from = in_.binary<uint16_t>(),
                   to = in_.binary<uint16_t>();
      ellipse(center, x, y, from, to, in_.binary<uint16_t>());
      return true;
    }
    case 'B':
      curve(typedPoints(pointsOfCurves(size_t(std::max(0, in_.integer())))));
      return true;
    case 'b':
    case 0x02:
      curve(steps(pointsOfCurves(in_.count()), code == 'b'));
      return true;
    case 'g':
    case 0x07:
    case 'q':
    case 0x11: {
      Points corners;
      std::vector<uint32_t> colors;
      for (size_t count = in_.count(); count--;) {
        corners.push_back(step(code == 'g' || code == 'q'));
        const uint32_t red = in_.binary<uint8_t>(), green = in_.binary<uint8_t>(), blue = in_.binary<uint8_t>();
        colors.push_back(argbOf(red, green, blue, in_.binary<uint8_t>()));
      }
      shaded(corners, colors, code == 'q' || code == 0x11);
      return true;
    }
    case 'M':
      markers(typedPoints());
      return true;
    case 'm':
    case 0x8D:
      markers(points(code == 'm'));
      return true;
    case 'x':
    case 0x18:
      readText(code == 0x18);
      return true;
    default:
      return false;
  }
}

void CommandStream::readFont() {
  PlotFont& font = state_.font;
  constexpr int firstWithFlags = 31;
  if (version_ < firstWithFlags) {
    font.name = decoded(in_.take(in_.count()));
    font.style = in_.binary<uint8_t>();
    font.charset = in_.binary<int32_t>();
    in_.take(4);
    return;
  }
  const int has = in_.binary<uint16_t>();
  constexpr double normal = 1024;
  if (has & 0x1) font.name = text();
  if (has & 0x2) font.charset = in_.binary<uint8_t>();
  if (has & 0x4) in_.take(1);
  if (has & 0x8) in_.take(1);
  if (has & 0x10) font.style = in_.binary<uint8_t>();
  if (has & 0x20) font.height = in_.binary<int32_t>();
  if (has & 0x40) font.rotation = angleOf(in_.binary<uint16_t>());
  if (has & 0x80) font.width = in_.binary<uint16_t>() / normal;
  if (has & 0x100) font.spacing = in_.binary<uint16_t>() / normal;
  if (has & 0x200) font.slant = angleOf(in_.binary<uint16_t>());
  if (has & 0x400) font.flags = in_.binary<int32_t>();
}

void CommandStream::readText(bool isLong) {
  constexpr int firstWithBox = 32, firstWithThirdList = 600;
  const auto skipList = [&] {
    for (size_t entries = in_.count(); entries-- > 1;) in_.count();
  };
  if (version_ < firstWithBox) {
    if (!isLong) {
      in_.take(2 + 2 + 4 + 2);
      skipList();
      skipList();
    }
    state_.font.rotation = angleOf(in_.binary<uint16_t>());
    state_.font.height = in_.binary<int32_t>();
    const OdGePoint2d at = step(true);
    if (!isLong) in_.take(8 * 4);
    const size_t count = in_.count();
    if (count > in_.left() / 2) throw EndOfData();
    OdString text;
    for (size_t i = 0; i < count; ++i) text += wchar_t(in_.binary<uint16_t>());
    return letters(at, text, {});
  }
  const OdGePoint2d at = step(true);
  const OdString text = this->text();
  Points box;
  if (isLong) {
    skipList();
    skipList();
    box = steps(4, true);
    if (version_ >= firstWithThirdList) skipList();
  }
  letters(at, text, box);
}

void CommandStream::block() {
  const size_t size = in_.binary<uint32_t>(), end = in_.place() + size;
  const uint16_t code = in_.binary<uint16_t>();
  enum : uint16_t {
    kColorMap = 0x01,
    kFirstImage = 0x02,
    kLastImage = 0x0D,
    kPacked = 0x10,
    kInflated = 0x11,
    kPackedToo = 0x123,
    kTextAcross = 0x173,
    kTextUp = 0x175,
    kOutlined = 0x17C
  };
  if (code == kPacked || code == kInflated || code == kPackedToo) return unpack(code);
  if (!size || size > in_.left() + sizeof code) throw EndOfData();
  if (code == kColorMap) readColorMap();
  if (code >= kFirstImage && code <= kLastImage) readImage(code);
  if (code == kTextAcross) state_.textAcross = in_.binary<uint8_t>();
  if (code == kTextUp) state_.textUp = in_.binary<uint8_t>();
  if (code == kOutlined) state_.isOutlined = true;
  in_.goTo(end);
}

void CommandStream::unpack(uint16_t code) {
  std::string_view packed = in_.rest();
  std::string plain;
  const bool isWhole = code == 0x11 ? inflatePlot(packed, plain) : unpackPlot(packed, version_, plain);
  in_.goTo(in_.place() + in_.left() - packed.size());
  constexpr size_t most = size_t(512) << 20;
  if ((unpacked_ += plain.size()) > most) throw std::bad_alloc();
  run(plain);
  if (!isWhole) throw EndOfData();
  if (in_.peek() == '}') in_.take(1);
}

void CommandStream::readImage(uint16_t code) {
  const int columns = in_.binary<uint16_t>(), rows = in_.binary<uint16_t>();
  const OdGePoint2d low = step(true), high = step(true);
  in_.take(4);
  std::vector<uint32_t> map = colorMap_;
  constexpr uint16_t withMap[] = {0x02, 0x03, 0x05, 0x0D};
  if (std::ranges::find(withMap, code) != std::end(withMap)) {
    readColorMap();
    map = std::exchange(colorMap_, map);
  }
  image(code, columns, rows, low, high, in_.take(in_.binary<uint32_t>()), map);
}

// ---- Text forms ----

void CommandStream::readFontOptions() {
  PlotFont& font = state_.font;
  for (std::string_view option; !(option = in_.option()).empty(); in_.close()) {
    constexpr double normal = 1024;
    if (option == "Name") font.name = text();
    if (option == "Charset") font.charset = charsetNamed(in_.word());
    if (option == "Style") {
      font.style = 0;
      for (std::string_view word; !(word = in_.word()).empty();)
        font.style |= word == "bold" ? 1 : word == "italic" ? 2 : word == "underlined" ? 4 : 0;
    }
    if (option == "Height") font.height = in_.number();
    if (option == "Rotation") font.rotation = angleOf(in_.number());
    if (option == "Widthscale") font.width = in_.number() / normal;
    if (option == "Spacing") font.spacing = in_.number() / normal;
    if (option == "Oblique") font.slant = angleOf(in_.number());
    if (option == "Flags") font.flags = in_.integer();
  }
}

void CommandStream::readTypedText() {
  const OdGePoint2d at = in_.point();
  const OdString text = this->text();
  Points box;
  for (std::string_view option; !(option = in_.option()).empty(); in_.close())
    if (option == "Bounds") box = typedPoints(4);
  letters(at, text, box);
}

void CommandStream::readLineStyle() {
  PagePen& pen = state_.pen;
  for (std::string_view option; !(option = in_.option()).empty(); in_.close()) {
    if (option == "LineStartCap" || option == "LineEndCap") {
      const std::string_view cap = in_.word();
      pen.cap = cap == "round" ? CAIRO_LINE_CAP_ROUND : cap == "square" ? CAIRO_LINE_CAP_SQUARE : CAIRO_LINE_CAP_BUTT;
    }
    if (option == "LineJoin") {
      const std::string_view join = in_.word();
      pen.join = join == "round"   ? CAIRO_LINE_JOIN_ROUND
                 : join == "miter" ? CAIRO_LINE_JOIN_MITER
                                   : CAIRO_LINE_JOIN_BEVEL;
    }
    if (option == "MiterLength") pen.miterLimit = std::clamp(in_.number(), 1.0, 100.0);
    if (option == "LinePatternScale") state_.patternScale = in_.number();
  }
}

void CommandStream::readViewport() {
  state_.clip = -1;
  in_.skipBlanks();
  if (in_.peek() == ')') return;
  constexpr int firstWithContour = 42;
  const OdString name = version_ < firstWithContour ? OdString() : text();
  bool isNew = version_ < firstWithContour;
  Points points = isNew ? typedPoints() : Points();
  std::vector<size_t> sizes{points.size()};
  for (std::string_view option; !(option = in_.option()).empty(); in_.close()) {
    if (option != "Contour") continue;
    sizes.assign(size_t(std::clamp(in_.integer(), 0, 1000)), 0);
    size_t all = 0;
    for (size_t& size : sizes) all += size = size_t(std::max(0, in_.integer()));
    points = typedPoints(all);
    isNew = true;
  }
  if (isNew) {
    traceContours(sizes, points);
    viewports_[name] = picture_.addClip(-1);
  }
  const auto known = viewports_.find(name);
  state_.clip = known == viewports_.end() ? -1 : known->second;
}

// Paper size, printable area and the matrix that leads there.
void CommandStream::readPaper(std::string_view how) {
  std::string numbers(how);
  for (char& c : numbers)
    if (c == '(' || c == ')') c = ' ';
  StreamInput in(numbers);
  in.word();  // whether a viewer shows the sheet
  std::string_view unit = in.word();
  if (unit != "in" && unit != "mm") unit = in.word();  // the rotation comes before it
  PlotSheet::Paper paper;
  constexpr int inches = 1, millimetres = 4;
  paper.units = unit == "mm" ? millimetres : inches;
  paper.width = in.number();
  paper.height = in.number();
  paper.least = in.point();
  paper.most = in.point();
  double m[9];
  for (double& value : m) value = in.number();
  paper.matrix = {m[0], m[1], m[3], m[4], paper.least.x + m[6], paper.least.y + m[7]};
  if (paper.width > 0 && paper.height > 0 && m[0] * m[4] != m[1] * m[3]) sheet_.paper = paper;
}

void CommandStream::readTypedImage(bool isGroup4) {
  constexpr std::pair<const wchar_t*, int> formats[] = {
      {L"bitonal", 2}, {L"group 3X", 3}, {L"indexed", 4}, {L"mapped", 5}, {L"RGB", 6},
      {L"RGBA", 7},    {L"JPEG", 8},     {L"Group4", 9},  {L"PNG", 12},   {L"group 4X", 13}};
  const OdString name = text();
  in_.number();
  const int columns = in_.integer(), rows = in_.integer();
  const OdGePoint2d low = in_.point(), high = in_.point();
  int code = isGroup4 ? 13 : 0;
  for (const auto& [known, number] : formats)
    if (equalNoCase(known, name)) code = number;
  std::vector<uint32_t> map = colorMap_;
  for (std::string_view option; !(option = in_.option()).empty(); in_.close()) {
    if (option == "ColorMap") {
      map.clear();
      for (int count = in_.integer(); count-- > 0 && in_.hasNumber();) map.push_back(typedColor());
      continue;
    }
    // The size stands where other options have their name.
    std::string bytes;
    while (in_.skipBlanks() && in_.peek() != ')') {
      uint8_t byte = 0;
      const std::string_view digits = in_.take(2);
      std::from_chars(digits.data(), digits.data() + 2, byte, 16);
      bytes += char(byte);
    }
    image(code, columns, rows, low, high, bytes, map);
  }
}

void CommandStream::textCommand() {
  const std::string_view name = in_.word();
  const auto is = [&](std::string_view one) { return name == one; };
  if (is("EndOfDWF")) {
    in_.goTo(in_.place() + in_.left());
    return;
  }
  if (is("Color")) {
    state_.color = typedColor();
  } else if (is("ColorMap")) {
    colorMap_.clear();
    for (int count = in_.integer(); count-- > 0 && in_.hasNumber();) colorMap_.push_back(typedColor());
  } else if (is("LineWeight")) {
    state_.pen.width = std::max(0., in_.number());
  } else if (is("LinePattern")) {
    if (const int pattern = numberOfLinePattern(utf8(text()))) state_.pattern = pattern;
  } else if (is("DashPattern")) {
    const int number = in_.integer();
    std::vector<double> lengths;
    while (in_.hasNumber()) lengths.push_back(std::max(0., in_.number()));
    if (!lengths.empty()) dashPatterns_[number] = lengths;
    const auto known = dashPatterns_.find(number);
    state_.ownDashes = number < 0 || known == dashPatterns_.end() ? std::vector<double>() : known->second;
  } else if (is("LineStyle")) {
    readLineStyle();
  } else if (is("FillPattern")) {
    state_.hatch = hatchNamed(utf8(text()));
    state_.hatchScale = 1;
    for (std::string_view option; !(option = in_.option()).empty(); in_.close())
      if (option == "FillPatternScale") state_.hatchScale = std::clamp(in_.number(), 0.01, 100.0);
  } else if (is("Layer")) {
    const int number = in_.integer();
    in_.skipBlanks();
    if (in_.peek() != ')') layerNumbers_[number] = layers_.numberOf(text());
    const auto known = layerNumbers_.find(number);
    state_.layer = !number || known == layerNumbers_.end() ? -1 : known->second;
  } else if (is("Font")) {
    readFontOptions();
  } else if (is("FontExtension")) {
    const OdString name = text();
    embeddedNames_[name] = text();
  } else if (is("Text")) {
    readTypedText();
  } else if (is("TextHAlign")) {
    const std::string_view word = in_.word();
    state_.textAcross = word == "Center" ? 1 : word == "Right" ? 2 : 0;
  } else if (is("TextVAlign")) {
    constexpr std::string_view words[] = {"Descentline", "Baseline", "Halfline", "Capline", "Ascentline"};
    const auto known = std::ranges::find(words, in_.word());
    state_.textUp = known == std::end(words) ? 1 : int(known - words);
  } else if (is("Viewport")) {
    readViewport();
  } else if (is("Delineate")) {
    state_.isOutlined = true;
  } else if (is("Circle")) {
    const OdGePoint2d center = in_.point();
    const double radius = in_.number(), from = in_.number();
    ellipse(center, radius, radius, from, in_.number(), 0);
  } else if (is("Ellipse")) {
    const OdGePoint2d center = in_.point(), radii = in_.point(), angles = in_.point();
    ellipse(center, radii.x, radii.y, angles.x, angles.y, in_.number());
  } else if (is("Contour")) {
    std::vector<size_t> rings(size_t(std::clamp(in_.integer(), 0, 1 << 20)));
    size_t all = 0;
    for (size_t& size : rings) all += size = size_t(std::max(0, in_.integer()));
    contours(rings, typedPoints(all));
  } else if (is("Bezier")) {
    curve(typedPoints(pointsOfCurves(size_t(std::max(0, in_.integer())))));
  } else if (is("Gouraud") || is("GourLine")) {
    Points points;
    std::vector<uint32_t> colors;
    for (int count = in_.integer(); count-- > 0 && in_.hasNumber();) {
      points.push_back(in_.point());
      colors.push_back(typedColor());
    }
    shaded(points, colors, is("GourLine"));
  } else if (is("Image") || is("Group4PNGImage")) {
    readTypedImage(is("Group4PNGImage"));
  } else if (is("Macro")) {
    const int number = in_.integer();
    const double units = in_.number();
    if (in_.skipBlanks() && in_.peek() == '(') in_.take(1);
    const std::string_view commands = in_.close();
    macros_[number] = std::make_shared<Macro>(Macro{units ? units : 1, std::string(commands)});
  } else if (is("Overpost")) {
    for (int i = 0; i < 3; ++i) in_.word();
    if (in_.skipBlanks() && in_.peek() == '(') in_.take(1);
    run(in_.close());
  } else if (is("Title")) {
    sheet_.title = text();
  } else if (is("PlotInfo")) {
    return readPaper(in_.close());
  } else if (is("View") && !sheet_.view && in_.hasNumber()) {
    sheet_.view.emplace();
    for (int i = 0; i < 2; ++i) sheet_.view->addPoint(in_.point());
  } else if (is("Units")) {
    text();
    std::string_view matrix = in_.close();
    matrix.remove_prefix(std::min(matrix.find_first_not_of(" ("), matrix.size()));
    if (const double units = std::abs(StreamInput(matrix).number()); units > 0) sheet_.unitsPerDrawingUnit = units;
    return;
  }
  in_.close();
}

}  // namespace

bool readCommandStream(std::string_view bytes, PagePicture& picture, PlotLayers& layers, PlotSheet& sheet,
                       EmbeddedFonts* fonts) {
  return CommandStream(picture, layers, sheet, fonts).read(bytes);
}
