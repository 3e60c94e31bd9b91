/*
 * Walks the element tree of a markup page and hands its outlines, brushes and letters to a
 * PagePicture, already transformed to page coordinates. Each canvas passes a Setting down to its
 * children, and an element that changes it works on a copy, so siblings don't affect each other.
 * Geometry of both markup forms ends up as path text for PathData, which adds it to the pending
 * path of the picture. A fill, a stroke or a clip then takes that path, so tracing has to come
 * directly before its use.
 */
#include "dwf/fixed_page.h"

#include <ft2build.h>

#include "dwf/embedded_fonts.h"
#include "dwf/embedded_image.h"
#include "dwf/markup.h"
#include "graphics/truetype.h"
#include FT_FREETYPE_H

// The result has no leading slash. For "docs/1/pages/1.fpage" and "../fonts/a.odttf", the folder
// "docs/1/pages/" shrinks to "docs/1/" and the result is "docs/1/fonts/a.odttf".
OdString referredPart(const OdString& file, OdString reference) {
  reference = reference.left(int(std::min(reference.find_first_of(L"?#"), reference.size())));
  std::ranges::replace(reference, L'\\', L'/');
  if (reference.starts_with(L"/")) return reference.substr(1);
  // Without a slash, the search result plus one wraps to 0 and the folder is empty.
  OdString folder = file.substr(0, file.find_last_of(L"/\\") + 1);
  for (;;) {
    if (reference.starts_with(L"./")) {
      reference.erase(0, 2);
    } else if (reference.starts_with(L"../")) {
      reference.erase(0, 3);
      // Dropping the final slash first lets the search below find the one before it. At the root
      // the folder stays empty, so surplus "../" have no effect.
      if (!folder.empty()) folder.pop_back();
      folder.erase(folder.find_last_of(L"/\\") + 1);
    } else {
      return folder + reference;
    }
  }
}

namespace {

constexpr double largest = 1e9;  // limit for coordinates

OdGePoint2d operator*(const cairo_matrix_t& matrix, OdGePoint2d p) {
  cairo_matrix_transform_point(&matrix, &p.x, &p.y);
  return p;
}

// Either a plain colour or a pattern. With a pattern, the colour stays 0, and users of the brush
// have to look at the pattern first.
struct Brush {
  uint32_t argb = 0;  // 0: nothing is drawn
  PagePattern pattern;
  bool isThere() const { return argb >> 24 || pattern; }
};

// How the surrounding canvases place and show an element.
struct Setting {
  // From the units of the element to those of the page.
  cairo_matrix_t matrix{1, 0, 0, 1, 0, 0};
  double opacity = 1;
  // Index that PagePicture::addClip returned, or -1 without a clip.
  int clip = -1;
  // The nodes are only handles into their documents, which have to live as long as the page is
  // being read.
  std::map<std::string, pugi::xml_node, std::less<>> resources{};
};

// Reads the compact path syntax, one command at a time. The text, the matrix and the picture are
// referred to, not copied, and must outlive the object. Positions are remembered in the units of
// the text, because relative commands and mirrored control points refer to those; the matrix is
// applied only on the way to the picture.
class PathData {
 public:
  PathData(std::string_view text, const cairo_matrix_t& matrix, PagePicture& picture)
      : at_(text.data()), end_(at_ + text.size()), matrix_(matrix), picture_(picture) {}
  void trace();
  bool isNonZero() const { return isNonZero_; }

 private:
  // Also moves past separators, so that after a false result the next character is a command or
  // the end.
  bool hasNumber() {
    while (at_ != end_ && (*at_ == ' ' || *at_ == ',' || *at_ == '\t' || *at_ == '\r' || *at_ == '\n')) ++at_;
    return at_ != end_ && (std::strchr("+-.", *at_) || (*at_ >= '0' && *at_ <= '9'));
  }
  double number() {
    if (!hasNumber()) return 0;
    // std::from_chars doesn't accept a leading plus sign.
    if (*at_ == '+') ++at_;
    double value = 0;
    const auto [next, error] = std::from_chars(at_, end_, value);
    at_ = next == at_ ? at_ + 1 : next;
    // The comparison also turns infinity and NaN into 0, so that they can't spread through
    // relative coordinates.
    return error == std::errc() && std::abs(value) < largest ? value : 0;
  }
  OdGePoint2d point(bool isRelative) {
    // Separate declarators guarantee that x is read before y. Relative points of one curve all
    // start from the same place, since now_ changes only when the curve is added.
    const double x = number(), y = number();
    return isRelative ? OdGePoint2d(now_.x + x, now_.y + y) : OdGePoint2d(x, y);
  }
  void arcTo(OdGeVector2d radii, double tilt, bool isLarge, bool isClockwise, OdGePoint2d to);
  void lineTo(OdGePoint2d p) { picture_.lineTo(matrix_ * (now_ = p)); }
  void curveTo(OdGePoint2d a, OdGePoint2d b, OdGePoint2d to) {
    picture_.curveTo(matrix_ * a, matrix_ * (control_ = b), matrix_ * (now_ = to));
  }

  const char *at_, *end_;
  const cairo_matrix_t& matrix_;
  PagePicture& picture_;
  OdGePoint2d now_, start_;
  OdGePoint2d control_;  // the last one of the curve before; the current point after anything else
  bool isNonZero_ = false;
};

// A letter sets the command, and numbers without a letter repeat it: "M0,0 10,0 10,5" is one move
// and two lines. Reading stops at the first thing that doesn't fit, and what was added until then
// remains.
void PathData::trace() {
  char command = 0;
  bool isOpen = false;
  for (;;) {
    if (!hasNumber()) {
      if (at_ == end_) return;
      command = *at_++;
    } else if (command == 0 || command == 'z' || command == 'Z') {
      return;  // damaged
    }
    // In ASCII, small letters come after the capitals.
    const bool isRelative = command >= 'a';
    const char kind = isRelative ? char(command - 'a' + 'A') : command;
    const bool isSmooth = kind == 'S';
    if (kind == 'F') {
      isNonZero_ = number() != 0;
      // The fill rule is a single number. Clearing the command makes further numbers end the
      // reading instead of being taken as another rule.
      command = 0;
      continue;
    }
    if (kind == 'Z') {
      if (isOpen) picture_.close();
      // Closing leads back to the start of the figure, from which a following relative command
      // counts.
      now_ = control_ = start_;
      isOpen = false;
      continue;
    }
    if (kind == 'M') {
      now_ = start_ = control_ = point(isRelative);
      picture_.moveTo(matrix_ * now_);
      command = isRelative ? 'l' : 'L';  // further points are lines
      isOpen = true;
      continue;
    }
    // After a close, or without any move, a drawing command begins a new figure at the current
    // point.
    if (!std::exchange(isOpen, true)) picture_.moveTo(matrix_ * (start_ = now_));
    if (kind == 'L') {
      lineTo(point(isRelative));
    } else if (kind == 'H') {
      lineTo({number() + (isRelative ? now_.x : 0), now_.y});
    } else if (kind == 'V') {
      lineTo({now_.x, number() + (isRelative ? now_.y : 0)});
    } else if (kind == 'C' || isSmooth) {
      // The first control point of a smooth curve mirrors the last one of the curve before: at
      // (10,0) with the control point (8,3), it is (12,-3). After anything but a cubic curve, both
      // points are equal and the mirrored one is the current point.
      const OdGePoint2d a = isSmooth ? now_ + (now_ - control_) : point(isRelative), b = point(isRelative);
      curveTo(a, b, point(isRelative));
    } else if (kind == 'Q') {
      // The picture has only cubic curves. Control points at two thirds of the way to the middle
      // one give exactly the same curve: 0, 3, 6 becomes 0, 2, 4, 6.
      const OdGePoint2d middle = point(isRelative), to = point(isRelative);
      curveTo(lerp(now_, middle, 2.0 / 3), lerp(to, middle, 2.0 / 3), to);
    } else if (kind == 'A') {
      const OdGeVector2d radii{number(), number()};  // braces: from left to right
      const double tilt = number() * OdaPI / 180;
      const bool isLarge = number() != 0, isClockwise = number() != 0;
      arcTo(radii, tilt, isLarge, isClockwise, point(isRelative));
    } else {
      // It isn't known how many numbers belong to other letters, so reading can't go on after
      // them.
      return;
    }
    if (!isSmooth && kind != 'C') control_ = now_;
  }
}

// From the two ends and the radii to centre and angles.
void PathData::arcTo(OdGeVector2d radii, double tilt, bool isLarge, bool isClockwise, OdGePoint2d to) {
  const OdGePoint2d from = now_;
  double x = std::abs(radii.x), y = std::abs(radii.y);
  // Without an extent in one direction, or with equal ends, there is no ellipse to compute, and
  // the divisions below would fail.
  if (x < 1e-9 || y < 1e-9 || (to - from).length() < 1e-12) return lineTo(to);
  const OdGeVector2d right(std::cos(tilt), std::sin(tilt)), down = right.perpVector(), half = (from - to) / 2;
  OdGeVector2d unit(half.dotProduct(right) / x, half.dotProduct(down) / y);  // half the chord in the unit circle
  // Radii too small to reach both ends grow until the chord is a diameter. Radii of 5 with ends 20
  // apart give the length 2, and become 10.
  if (const double length = unit.length(); length > 1) {
    x *= length;
    y *= length;
    unit = unit / length;
  }
  // Two circles pass through both ends, and the flags select one by the sign. Rounding can make
  // the root's argument slightly negative, hence the maximum. Example: from (1,0) to (0,1) with
  // radius 1, small and clockwise, `unit` is (0.5,-0.5) and the height 1. The centre is then
  // (-0.5,-0.5) from the middle of the chord, which is the origin.
  const double height = std::sqrt(std::max(0., 1 / unit.dotProduct(unit) - 1)) * (isLarge == isClockwise ? -1 : 1);
  const OdGeVector2d center(unit.y * height, -unit.x * height);  // from the middle of the chord
  const OdGeVector2d first = unit - center, last = (unit + center) * -1;
  double start = std::atan2(first.y, first.x), end = std::atan2(last.y, last.x);
  // The angles of atan2 lie within one turn around 0, so the end may be on the wrong side of the
  // start. From 170 to -170 degrees clockwise, the end becomes 190 and the arc covers 20 degrees.
  if (isClockwise && end <= start) end += Oda2PI;
  if (!isClockwise && end >= start) end -= Oda2PI;
  const OdGePoint2d middle = lerp(from, to, 0.5) + right * (center.x * x) + down * (center.y * y);
  // The difference removes the translation of the matrix, which must not be applied to the half
  // axes.
  const auto placed = [&](OdGeVector2d v) { return matrix_ * (middle + v) - matrix_ * middle; };
  picture_.arc(matrix_ * middle, placed(right * x), placed(down * y), start, end, true);
  // The given end is kept rather than the computed one, so that rounding errors don't add up over
  // relative commands.
  now_ = to;
}

// The first bytes of most fonts are masked with the number that is their file name.
void unmask(std::string& bytes, const OdString& name) {
  const size_t start = name.find_last_of(L"/\\") + 1;
  std::string digits;
  // Braces, dashes and other characters that aren't hexadecimal digits are left out.
  for (wchar_t c : name.substr(start, name.rfind(L'.') - start))
    if (c < 128 && std::isxdigit(int(c))) digits += char(c);
  constexpr size_t keySize = 16, masked = 32;
  // Without exactly 32 digits in the name there is no key, and the bytes stay as they are.
  if (digits.size() != 2 * keySize || bytes.size() < masked) return;
  for (size_t i = 0; i < masked; ++i) {
    // The key bytes are the digit pairs from last to first, used twice: bytes 0 and 16 take digits
    // 30 and 31, byte 15 takes digits 0 and 1.
    const char* const digit = &digits[2 * (keySize - 1 - i % keySize)];
    uint8_t key = 0;
    std::from_chars(digit, digit + 2, key, 16);
    bytes[i] = char(bytes[i] ^ key);
  }
}

// Exists for the reading of one page. It only refers to the file name, the parts and the picture,
// and gathers fonts and dictionaries that several elements may use.
class FixedPage {
 public:
  FixedPage(const OdString& file, const FixedPageParts& parts, PagePicture& picture)
      : file_(file), parts_(parts), picture_(picture) {}
  void read(const pugi::xml_node& canvas, Setting setting, int depth);

 private:
  void setLayerOf(const pugi::xml_node& element);
  void applyPlacement(const pugi::xml_node& element, Setting& setting);
  void addResources(const pugi::xml_node& element, Setting& setting);
  // An attribute, or the child element that replaces it: `Fill`, <Path.Fill>.
  pugi::xml_node property(const pugi::xml_node& element, std::string_view name, const Setting& setting) const;
  cairo_matrix_t matrixOf(const pugi::xml_node& element, std::string_view name, const Setting& setting) const;
  void traceGeometry(const pugi::xml_node& element, std::string_view name, const Setting& setting, bool& isNonZero);
  Brush brushOf(const pugi::xml_node& element, std::string_view name, const Setting& setting);
  Brush gradient(const pugi::xml_node& brush, const Setting& setting) const;
  Brush image(const pugi::xml_node& brush, const Setting& setting);
  void drawPath(const pugi::xml_node& path, const Setting& setting);
  void drawGlyphs(const pugi::xml_node& glyphs, const Setting& setting);
  void fill(const Brush& brush, bool nonZero) {
    if (brush.pattern)
      picture_.fill(brush.pattern, nonZero);
    else
      picture_.fill(brush.argb, nonZero);
  }

  const OdString& file_;
  const FixedPageParts& parts_;
  PagePicture& picture_;
  // By the name of the part. An empty pointer marks a font that couldn't be read, so that it isn't
  // tried again for each text.
  std::map<OdString, std::shared_ptr<const OdFont>> fonts_;
  // Kept to the end of the page because Setting::resources refers to their nodes. The pointers
  // keep the documents in place when the vector grows.
  std::vector<std::unique_ptr<pugi::xml_document>> dictionaries_;  // from other parts of the package
};

// The root of the area factor, as pens have one width for all directions: scales of 2 and 8 give
// 4.
double scaleOf(const cairo_matrix_t& m) { return std::sqrt(std::abs(m.xx * m.yy - m.xy * m.yx)); }

// Only the first number counts. `usual` is for an attribute that is missing or has no number, and
// isn't clamped.
double numberOf(const pugi::xml_node& element, std::string_view name, double usual) {
  const std::vector<double> numbers = numbersIn(valueOf(element, name));
  return numbers.empty() ? usual : std::clamp(numbers[0], -largest, largest);
}

// "#FF8000", "#80FF8000" or "sc#0.5,1,0.2,0"
uint32_t colorIn(std::string_view text, double opacity) {
  double parts[] = {1, 0, 0, 0};  // alpha, red, green, blue
  const std::vector<double> numbers = text.starts_with("sc#") ? numbersIn(text.substr(3)) : std::vector<double>();
  if (!numbers.empty()) {
    // Three numbers are red, green and blue, which leaves alpha at 1.
    const size_t first = numbers.size() == 3;
    for (size_t i = 0; i < numbers.size() && first + i < 4; ++i) {
      const double linear = std::clamp(numbers[i], 0.0, 1.0);
      // These values are linear light and are converted to sRGB, but alpha is not: 0.2 becomes
      // about 0.485, or 124 of 255.
      parts[first + i] = first + i == 0        ? linear
                         : linear <= 0.0031308 ? linear * 12.92
                                               : 1.055 * std::pow(linear, 1 / 2.4) - 0.055;
    }
  } else if (text.starts_with("#")) {
    uint32_t argb = 0;
    std::from_chars(text.data() + 1, text.data() + text.size(), argb, 16);
    // Up to eight characters, as in "#FF8000", there is no room for a full alpha value, and the
    // colour is opaque.
    if (text.size() < 9) argb |= 0xFF000000;
    for (int i = 0; i < 4; ++i) parts[i] = (argb >> (24 - 8 * i) & 255) / 255.0;
  } else {
    // Any other text gives a colour that Brush::isThere takes for nothing.
    return 0;
  }
  // Opacity is part of the colour from here on: 0.5 turns an opaque colour into alpha 128.
  parts[0] *= opacity;
  uint32_t argb = 0;
  for (double part : parts) argb = argb << 8 | uint32_t(std::lround(std::clamp(part, 0.0, 1.0) * 255));
  return argb;
}

// ---- Elements ----

void FixedPage::setLayerOf(const pugi::xml_node& element) {
  // An element without a suitable name leaves the current layer as it is, so a layer continues
  // over the following elements, including nested ones.
  if (parts_.layers.empty()) return;
  std::string_view name = valueOf(element, "Name");
  if (name.empty() || !name.starts_with(parts_.layerPrefix)) return;
  name.remove_prefix(parts_.layerPrefix.size());
  int number = 0;
  if (std::from_chars(name.data(), name.data() + name.size(), number).ec != std::errc()) return;
  // The last entry that isn't above the number applies. With layers at 10 and 20, number 15
  // belongs to the one at 10, 20 to the one at 20, and 5 to none.
  const auto after = parts_.layers.upper_bound(number);
  picture_.setLayer(after == parts_.layers.begin() ? -1 : std::prev(after)->second);
}

// Has to run before the children of a canvas are read, as they look up their keys in the setting.
// A key of an inner canvas replaces the same key from outside, for that canvas only.
void FixedPage::addResources(const pugi::xml_node& element, Setting& setting) {
  for (const pugi::xml_node& child : element.children()) {
    if (!withoutPrefix(child.name()).ends_with(".Resources")) continue;
    pugi::xml_node dictionary = childOf(child, "ResourceDictionary");
    std::string bytes;
    // A dictionary in another part replaces the one written here. If that part can't be read, the
    // children of the local element are used.
    if (const std::string_view source = valueOf(dictionary, "Source");
        !source.empty() && parts_.read(referredPart(file_, fromUtf8(source)), bytes)) {
      dictionaries_.push_back(std::make_unique<pugi::xml_document>());
      dictionaries_.back()->load_buffer(bytes.data(), bytes.size());
      dictionary = dictionaries_.back()->document_element();
    }
    for (const pugi::xml_node& resource : dictionary.children())
      if (const std::string_view key = valueOf(resource, "Key"); !key.empty())
        setting.resources[std::string(key)] = resource;
  }
}

// A reference in the attribute has priority over a child element. An unknown key gives an empty
// node, on which the pugixml calls of the callers simply find nothing.
pugi::xml_node FixedPage::property(const pugi::xml_node& element, std::string_view name, const Setting& setting) const {
  constexpr std::string_view reference = "{StaticResource ";
  if (std::string_view value = valueOf(element, name); value.starts_with(reference)) {
    value = value.substr(reference.size());
    const auto known = setting.resources.find(value.substr(0, value.find('}')));
    return known == setting.resources.end() ? pugi::xml_node() : known->second;
  }
  for (const pugi::xml_node& child : element.children()) {
    const std::string_view own = withoutPrefix(child.name());
    // The dot has to precede the name directly, or else <Path.RenderTransform> would be found for
    // "Transform".
    if (own.size() > name.size() && own.ends_with(name) && own[own.size() - name.size() - 1] == '.')
      return child.first_child();
  }
  return {};
}

cairo_matrix_t FixedPage::matrixOf(const pugi::xml_node& element, std::string_view name, const Setting& setting) const {
  std::vector<double> m = numbersIn(valueOf(element, name));
  // Six numbers in the attribute are the matrix itself. Otherwise it is sought in the element or
  // resource that stands for the attribute.
  if (m.size() != 6) m = numbersIn(valueOf(property(element, name, setting), "Matrix"));
  if (m.size() != 6 || std::ranges::any_of(m, [](double value) { return std::abs(value) > largest; }))
    return {1, 0, 0, 1, 0, 0};
  // The markup lists the numbers in the order of Cairo's fields: xx, yx, xy, yy, x0, y0.
  return {m[0], m[1], m[2], m[3], m[4], m[5]};
}

void FixedPage::applyPlacement(const pugi::xml_node& element, Setting& setting) {
  const cairo_matrix_t own = matrixOf(element, "RenderTransform", setting);
  // Cairo applies the first factor first: the element's own transform, then that of its
  // surroundings.
  cairo_matrix_multiply(&setting.matrix, &own, &setting.matrix);
  setting.opacity *= std::clamp(numberOf(element, "Opacity", 1), 0.0, 1.0);
  bool isNonZero = false;
  // The clip is in the element's own coordinates and so needs the matrix from above. Adding it
  // also empties the pending path, which would otherwise become part of the element's outline.
  traceGeometry(element, "Clip", setting, isNonZero);
  if (picture_.hasPath()) setting.clip = picture_.addClip(setting.clip, isNonZero);
}

// Takes the setting by value because the canvas adds its resources to it.
void FixedPage::read(const pugi::xml_node& canvas, Setting setting, int depth) {
  constexpr int deepest = 100;
  // Limits the recursion, so that deeply nested canvases can't exhaust the stack.
  if (depth > deepest) return;
  addResources(canvas, setting);
  for (const pugi::xml_node& element : canvas.children()) {
    // Comes before the kind is checked, since elements that aren't drawn can begin a layer, too.
    setLayerOf(element);
    const bool isCanvas = isNamed(element, "Canvas"), isPath = isNamed(element, "Path");
    if (!isCanvas && !isPath && !isNamed(element, "Glyphs")) continue;
    // A child could be the long form of one of these attributes, so its presence also requires the
    // full way.
    const bool isPlain = isPath && !element.attribute("RenderTransform") && !element.attribute("Clip") &&
                         !element.attribute("Opacity") && !element.first_child();
    if (isPlain) {  // nearly all: no need to copy the setting
      drawPath(element, setting);
      continue;
    }
    Setting own = setting;
    applyPlacement(element, own);
    if (isCanvas) {
      read(element, std::move(own), depth + 1);
    } else {
      if (isPath)
        drawPath(element, own);
      else
        drawGlyphs(element, own);
    }
  }
}

void FixedPage::traceGeometry(const pugi::xml_node& element, std::string_view name, const Setting& setting,
                              bool& isNonZero) {
  // May be called several times for one outline. The rule is only ever switched on, so a single
  // figure that asks for nonzero winding decides for the whole path.
  const auto trace = [&](std::string_view text, const cairo_matrix_t& matrix) {
    PathData data(text, matrix, picture_);
    data.trace();
    isNonZero |= data.isNonZero();
  };
  const std::string_view value = valueOf(element, name);
  // An opening brace marks a reference to a resource rather than path data.
  if (!value.empty() && !value.starts_with("{")) return trace(value, setting.matrix);
  const pugi::xml_node geometry = property(element, name, setting);
  if (!geometry) return;
  const cairo_matrix_t own = matrixOf(geometry, "Transform", setting);
  cairo_matrix_t matrix;
  cairo_matrix_multiply(&matrix, &own, &setting.matrix);
  isNonZero |= valueOf(geometry, "FillRule") == "NonZero";
  if (const std::string_view figures = valueOf(geometry, "Figures"); !figures.empty()) return trace(figures, matrix);
  for (const pugi::xml_node& figure : geometry.children()) {
    if (!isNamed(figure, "PathFigure")) continue;
    // The same as path data.
    std::string text = "M" + std::string(valueOf(figure, "StartPoint"));
    // A start at "0,0" with the line points "10,0 10,5" in a closed figure gives "M0,0 L10,0 10,5
    // Z".
    for (const pugi::xml_node& segment : figure.children()) {
      const std::string points(valueOf(segment, "Points"));
      if (isNamed(segment, "PolyLineSegment")) text += " L" + points;
      if (isNamed(segment, "PolyBezierSegment")) text += " C" + points;
      if (isNamed(segment, "PolyQuadraticBezierSegment")) text += " Q" + points;
      // The order has to match that in which PathData::trace reads an arc: size, angle, large,
      // clockwise, end.
      if (isNamed(segment, "ArcSegment"))
        text.append(" A")
            .append(valueOf(segment, "Size"))
            .append(" ")
            .append(valueOf(segment, "RotationAngle"))
            .append(valueOf(segment, "IsLargeArc") == "true" ? " 1" : " 0")
            .append(valueOf(segment, "SweepDirection") == "Clockwise" ? " 1 " : " 0 ")
            .append(valueOf(segment, "Point"));
    }
    // All figures go to the same pending path, so that inner ones can cut holes when it is filled.
    trace(text + (valueOf(figure, "IsClosed") == "true" ? " Z" : ""), matrix);
  }
}

// ---- Brushes ----

Brush FixedPage::brushOf(const pugi::xml_node& element, std::string_view name, const Setting& setting) {
  // Text is a colour unless it starts with a brace. Opacities of surroundings and brush are
  // multiplied into the colour. An unknown kind of brush, or none, gives an empty Brush.
  const std::string_view value = valueOf(element, name);
  if (!value.empty() && !value.starts_with("{")) return {colorIn(value, setting.opacity), nullptr};
  const pugi::xml_node brush = property(element, name, setting);
  if (isNamed(brush, "SolidColorBrush"))
    return {colorIn(valueOf(brush, "Color"), setting.opacity * numberOf(brush, "Opacity", 1)), nullptr};
  if (isNamed(brush, "LinearGradientBrush") || isNamed(brush, "RadialGradientBrush")) return gradient(brush, setting);
  return isNamed(brush, "ImageBrush") ? image(brush, setting) : Brush();
}

Brush FixedPage::gradient(const pugi::xml_node& brush, const Setting& setting) const {
  const auto point = [&](std::string_view name) {
    const std::vector<double> numbers = numbersIn(valueOf(brush, name));
    return numbers.size() < 2 ? OdGePoint2d() : OdGePoint2d(numbers[0], numbers[1]);
  };
  cairo_matrix_t matrix = matrixOf(brush, "Transform", setting);
  // Cairo allows the result to be one of the factors.
  cairo_matrix_multiply(&matrix, &matrix, &setting.matrix);
  cairo_pattern_t* pattern = nullptr;
  if (isNamed(brush, "LinearGradientBrush")) {
    const OdGePoint2d from = point("StartPoint"), to = point("EndPoint");
    pattern = cairo_pattern_create_linear(from.x, from.y, to.x, to.y);
  } else {
    const OdGePoint2d center = point("Center"), origin = point("GradientOrigin");
    const double x = numberOf(brush, "RadiusX", 1), y = numberOf(brush, "RadiusY", 1);
    if (!(x > 0) || !(y > 0)) return {};
    // Cairo's gradients have round circles, so heights are stretched until the ellipse is one, and
    // the matrix undoes this. With radii 10 and 5, a centre at height 20 goes to 40, and the scale
    // 0.5 brings it back.
    pattern = cairo_pattern_create_radial(origin.x, origin.y * x / y, 0, center.x, center.y * x / y, x);
    cairo_matrix_scale(&matrix, 1, y / x);
  }
  const double opacity = setting.opacity * numberOf(brush, "Opacity", 1);
  // The property is the first stop, and its parent holds all of them. If there is none, the parent
  // is empty as well and the loop does nothing.
  for (const pugi::xml_node& stop : property(brush, "GradientStops", setting).parent().children()) {
    const uint32_t argb = colorIn(valueOf(stop, "Color"), opacity);
    const auto part = [&](int shift) { return (argb >> shift & 255) / 255.0; };
    cairo_pattern_add_color_stop_rgba(pattern, numberOf(stop, "Offset", 0), part(16), part(8), part(0), part(24));
  }
  const std::string_view spread = valueOf(brush, "SpreadMethod");
  cairo_pattern_set_extend(pattern, spread == "Repeat"    ? CAIRO_EXTEND_REPEAT
                                    : spread == "Reflect" ? CAIRO_EXTEND_REFLECT
                                                          : CAIRO_EXTEND_PAD);
  // A pattern's matrix leads from the page to the pattern, the reverse of the one composed above.
  if (cairo_matrix_invert(&matrix) == CAIRO_STATUS_SUCCESS) cairo_pattern_set_matrix(pattern, &matrix);
  return {0, ownedPattern(pattern)};
}

Brush FixedPage::image(const pugi::xml_node& brush, const Setting& setting) {
  std::string bytes;
  const std::vector<double> area = numbersIn(valueOf(brush, "Viewport"));
  // The area is left, top, width and height. Without it the image has no place, and the brush is
  // empty.
  if (area.size() != 4 || !parts_.read(referredPart(file_, fromUtf8(valueOf(brush, "ImageSource"))), bytes)) return {};
  const std::optional<Pixels> pixels = decodeImageFile(bytes);
  if (!pixels) return {};
  cairo_matrix_t matrix = matrixOf(brush, "Transform", setting);
  cairo_matrix_multiply(&matrix, &matrix, &setting.matrix);
  const double left = area[0], top = area[1], right = left + area[2], bottom = top + area[3];
  // As y points down, the lower corners have the larger y. Passing transformed corners keeps
  // rotation and skew.
  const PagePattern pattern = imagePattern(*pixels, matrix * OdGePoint2d(left, bottom),
                                           matrix * OdGePoint2d(right, bottom), matrix * OdGePoint2d(left, top));
  // Replaces the extension that imagePattern has set.
  if (valueOf(brush, "TileMode") == "Tile") cairo_pattern_set_extend(pattern.get(), CAIRO_EXTEND_REPEAT);
  return {0, pattern};
}

// ---- Paths and texts ----

void FixedPage::drawPath(const pugi::xml_node& path, const Setting& setting) {
  // The brushes come first, which saves tracing an outline that wouldn't be shown.
  const Brush inside = brushOf(path, "Fill", setting), line = brushOf(path, "Stroke", setting);
  if (!inside.isThere() && !line.isThere()) return;
  bool isNonZero = false;
  traceGeometry(path, "Data", setting, isNonZero);
  if (!picture_.hasPath()) return;
  picture_.setClip(setting.clip);
  if (inside.isThere()) {
    // A fill normally takes the path away, but the stroke still needs it.
    if (line.isThere()) picture_.keepPath();
    fill(inside, isNonZero);
  }
  if (!line.isThere()) return;
  const auto cap = [&](std::string_view name) {
    const std::string_view value = valueOf(path, name);
    // Cairo has no triangular caps, and round ones are the closest.
    return value == "Round" || value == "Triangle" ? CAIRO_LINE_CAP_ROUND
           : value == "Square"                     ? CAIRO_LINE_CAP_SQUARE
                                                   : CAIRO_LINE_CAP_BUTT;
  };
  // Points in the picture are already transformed, so the width has to be scaled to the page as
  // well.
  const double width = numberOf(path, "StrokeThickness", 1), scale = scaleOf(setting.matrix);
  // Pens have no patterns, so a line with one is drawn black.
  PagePen pen{line.argb ? line.argb : 0xFF000000, width * scale};
  pen.dashes = numbersIn(valueOf(path, "StrokeDashArray"));
  // Dashes are given as multiples of the width: "2 1" with a width of 3 becomes 6 and 3.
  for (double& dash : pen.dashes) dash = std::max(0., dash) * pen.width;
  pen.dashStart = numberOf(path, "StrokeDashOffset", 0) * pen.width;
  // A pen has one cap for all its ends, so on dashed lines that of the dashes is used.
  pen.cap = cap(pen.dashes.empty() ? "StrokeStartLineCap" : "StrokeDashCap");
  const std::string_view join = valueOf(path, "StrokeLineJoin");
  pen.join = join == "Round" ? CAIRO_LINE_JOIN_ROUND : join == "Bevel" ? CAIRO_LINE_JOIN_BEVEL : CAIRO_LINE_JOIN_MITER;
  pen.miterLimit = std::clamp(numberOf(path, "StrokeMiterLimit", 10), 1.0, 100.0);
  picture_.stroke(pen);
}

// `Indices` corrects some letters: "glyph,advance,shift,lift;…", where "(2:1)" before it joins letters.
void FixedPage::drawGlyphs(const pugi::xml_node& glyphs, const Setting& setting) {
  const Brush brush = brushOf(glyphs, "Fill", setting);
  const OdString part = referredPart(file_, fromUtf8(valueOf(glyphs, "FontUri")));
  // The entry is made before reading, so even a font that fails is tried only once per page.
  const auto [known, isNew] = fonts_.try_emplace(part);
  if (std::string bytes; isNew && parts_.read(part, bytes)) {
    if (OdString(part).lower().ends_with(L".odttf")) unmask(bytes, part);
    known->second = fontOfBytes(std::move(bytes));
  }
  const auto face = static_cast<FT_Face>(known->second ? outlineFaceOf(*known->second).face : nullptr);
  const double size = numberOf(glyphs, "FontRenderingEmSize", 0);
  if (!brush.isThere() || !face || !face->units_per_EM || !(size > 0)) return;
  OdString text = fromUtf8(valueOf(glyphs, "UnicodeString"));
  // An empty pair of braces only protects a following brace from being taken as a reference, and
  // isn't shown.
  if (text.starts_with(L"{}")) text.erase(0, 2);
  const double unit = size / face->units_per_EM;
  OdGePoint2d at(numberOf(glyphs, "OriginX", 0), numberOf(glyphs, "OriginY", 0));
  std::string_view indices = valueOf(glyphs, "Indices");
  std::vector<cairo_glyph_t> shown;
  // Letters without an entry take glyph and advance from the font, and entries after the last
  // letter still count.
  for (size_t letter = 0; letter < text.size() || !indices.empty();) {
    std::string_view entry = indices.substr(0, indices.find(';'));
    // Removes the semicolon, too, which the last entry may lack.
    indices.remove_prefix(std::min(entry.size() + 1, indices.size()));
    size_t letters = 1;
    if (entry.starts_with("(")) {
      const std::vector<double> cluster = numbersIn(entry.substr(0, entry.find(')')));
      letters = cluster.empty() ? 1 : size_t(std::clamp(cluster[0], 0.0, 1000.0));
      entry.remove_prefix(std::min(entry.find(')') + 1, entry.size()));
    }
    std::optional<double> values[4];  // glyph, advance, shift, lift; the last three in 1/100 of the size
    for (size_t i = 0; i < 4 && !entry.empty(); ++i) {
      const std::string_view value = entry.substr(0, entry.find(','));
      // An empty field leaves its value unset. Thus ",50" takes the glyph from the letter but sets
      // the advance to 50.
      if (const std::vector<double> number = numbersIn(value); !number.empty()) values[i] = number[0];
      entry.remove_prefix(std::min(value.size() + 1, entry.size()));
    }
    const FT_UInt glyph = values[0]              ? FT_UInt(std::clamp(*values[0], 0.0, 65535.0))
                          : letter < text.size() ? FT_Get_Char_Index(face, FT_ULong(text[letter]))
                                                 : 0;
    letter += letters;
    // Shift and lift move this glyph alone and leave the position of the next one unchanged. Lift
    // is subtracted because y points down.
    const OdGePoint2d place = setting.matrix * OdGePoint2d(at.x + values[2].value_or(0) * size / 100,
                                                           at.y - values[3].value_or(0) * size / 100);
    shown.push_back({glyph, place.x, place.y});
    // The font is asked only if the entry has no advance. Unscaled metrics are in font units,
    // which `unit` converts. If loading fails, the next glyph gets the same position.
    if (!values[1] && FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE | FT_LOAD_NO_BITMAP)) continue;
    at.x += values[1] ? *values[1] * size / 100 : double(face->glyph->metrics.horiAdvance) * unit;
  }
  // The directions of the letters and their size on the page. Only distances are transformed, as a
  // translation would distort them.
  OdGeVector2d right(size, 0), up(0, -size);
  for (OdGeVector2d* side : {&right, &up}) cairo_matrix_transform_distance(&setting.matrix, &side->x, &side->y);
  picture_.setClip(setting.clip);
  picture_.letters(known->second, shown, right, up, brush.argb ? brush.argb : 0xFF000000);
}

}  // namespace

bool readFixedPage(std::string markup, const OdString& file, const FixedPageParts& parts, PagePicture& picture) {
  pugi::xml_document document;
  // Parsing in place changes the text and leaves the nodes pointing into it, so `markup` is a copy
  // that lasts until the return.
  if (!document.load_buffer_inplace(markup.data(), markup.size())) return false;
  const pugi::xml_node root = document.document_element();
  if (!isNamed(root, "FixedPage")) return false;
  FixedPage(file, parts, picture).read(root, {}, 0);
  // Has to follow the reading, as it examines the first mark of the picture.
  picture.dropSheet({{0, 0}, {numberOf(root, "Width", 0), numberOf(root, "Height", 0)}});
  return true;
}
