/*
 * Turns one line of styled text into placed glyph lines, or just into its extents and end point.
 * The text is split into letters with control codes resolved, shaped and reordered where the
 * script needs it, and each letter then gets a glyph from the style's fonts or a substitute. Glyph
 * coordinates stay in text heights until one function applies slant, width factor, size, pen and
 * mirroring. Measuring and drawing share this path, so both give the same box and end point.
 */
#include "graphics/text_shape.h"

#include "graphics/font.h"
#include "graphics/text_shaping.h"
#include "graphics/text_style.h"
#include "graphics/truetype.h"

namespace {

struct Letter {
  char32_t code;
  bool underlined, overlined, struck;
  const ShapedGlyph* joined = nullptr;  // its glyph after shaping

  char32_t shown() const { return code < ' ' ? U' ' : code; }  // control characters are invisible
};

// Reads exactly `count` digits. A text that ends too early gives -1, as does a foreign character:
// it gets the value `base`, which the range check rejects. With base 16, "00B0" gives 176.
int digits(std::wstring_view text, size_t from, size_t count, int base) {
  int value = 0;
  if (from + count > text.size()) return -1;
  for (wchar_t c : text.substr(from, count)) {
    int digit = c >= '0' && c <= '9' ? c - '0' : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10 : base;
    if (digit >= base) return -1;
    value = value * base + digit;
  }
  return value;
}

// `state` holds the flags of the next letter; %%u, %%o and %%k flip one of them without adding a
// letter. Since it starts with the style's flags, %%u in an underlined style switches the line
// off.
std::vector<Letter> lettersOf(std::wstring_view text, bool raw, Letter state) {
  std::vector<Letter> letters;
  letters.reserve(text.size());
  auto add = [&](char32_t code) { letters.push_back({code, state.underlined, state.overlined, state.struck}); };
  for (size_t i = 0; i < text.size(); ++i) {
    const std::wstring_view rest = text.substr(i);
    const ControlCode code = raw ? ControlCode() : controlCodeAt(rest);
    if (!code.length) {
      add(rest[0]);
      continue;
    }
    i += code.length - 1;
    if (code.letter) {
      add(code.letter);
      continue;
    }
    switch (rest[2] | 32) {
      case 'u':
        state.underlined = !state.underlined;
        break;
      case 'o':
        state.overlined = !state.overlined;
        break;
      case 'k':
        state.struck = !state.struck;
        break;
    }
  }
  return letters;
}

// Shapes the letters and puts them into visual order. They point into the result.
std::vector<ShapedGlyph> join(std::vector<Letter>& letters, const OdFont& font) {
  std::u32string text;
  for (const Letter& letter : letters) text += letter.code;
  if (!needsShaping(text)) return {};
  std::vector<ShapedGlyph> glyphs = shapeLetters(font, text);
  std::vector<Letter> joined;
  for (const ShapedGlyph& glyph : glyphs) {
    // `text` has one code for each letter, so the index from shaping is also the index into
    // `letters`, and underlines follow their letters through the reordering.
    joined.push_back(letters[glyph.letter]);
    if (glyph.glyph) joined.back().joined = &glyph;
  }
  letters = std::move(joined);
  // The caller must keep this vector for as long as it uses the letters. Returning it hands over
  // its buffer, so the pointers set above stay valid.
  return glyphs;
}

// An underline, overline or strikethrough in progress.
struct Rule {
  double height;
  bool Letter::*on;
  std::optional<OdGePoint2d> from;
};

// Turns the points by a quarter about `middle` and gathers the box from the turned points. The
// advance stays that of the upright glyph, and no lent font is carried over, so the result is
// written as lines.
Glyph onItsSide(const Glyph& upright, const OdGePoint2d& middle, bool clockwise) {
  Glyph glyph;
  glyph.advance = upright.advance;
  const auto turn = [&](const std::vector<OdGePoint2dArray>& lines, std::vector<OdGePoint2dArray>& to) {
    for (OdGePoint2dArray line : lines) {
      for (OdGePoint2d& p : line) {
        p = middle + (p - middle).perpVector() * (clockwise ? -1 : 1);
        glyph.box.addPoint(p);
      }
      to.push_back(std::move(line));
    }
  };
  turn(upright.strokes, glyph.strokes);
  turn(upright.contours, glyph.contours);
  return glyph;
}

// Brackets and dashes rotate with vertical text.
bool turnsWithText(char32_t code) {
  constexpr std::u32string_view some = U"（）［］｛｝〈〉《》「」『』【】〔〕〖〗～－—…ー：；";
  return some.find(code) != some.npos;
}

struct FoundGlyph {
  const Glyph* glyph;
  // Null if it isn't a single, unchanged letter of a font that pages can embed.
  const std::shared_ptr<const OdFont>* font;
  OdGeVector2d shift{}, advance{};  // from the pen, in text heights
};

// Finds the glyphs of letters in the fonts of a text style, or in substitutes.
class GlyphFinder {
 public:
  explicit GlyphFinder(const OdGiTextStyle& style)
      : font_(style.getDrawnFont()),
        bigFont_(style.getBigFont()),
        isVertical_(style.isVertical && (!font_ || font_->isVertical())),
        liesOnSide_(style.typeface.empty() ? style.fileName.starts_with(L'@') : style.typeface.starts_with(L'@')) {}

  // Valid until the next call.
  FoundGlyph find(const Letter& letter) {
    const char32_t code = letter.shown();
    FoundGlyph found = inFonts(letter);
    const bool writesDown = isVertical_ && found.glyph;
    if (!found.glyph) found = {builtIn_.glyph(code), nullptr};
    // Fonts with "@" are for text that is rotated to run downwards: their CJK letters stay upright.
    if (isVertical_ && turnsWithText(code)) {
      // Vertical glyphs are taken to hang from the pen, so their middle is half a height below it;
      // horizontal ones stand on the baseline, with the middle half an advance to the right.
      const OdGePoint2d middle = writesDown ? OdGePoint2d(0, -0.5) : OdGePoint2d(found.glyph->advance.x / 2, 0.5);
      turned_ = onItsSide(*found.glyph, middle, true);
      found = {&turned_, nullptr};
    } else if (liesOnSide_ && isWideLetter(code) && !turnsWithText(code)) {
      const double width = found.glyph->advance.x;
      turned_ = onItsSide(*found.glyph, {width / 2, width * 0.38}, false);
      found = {&turned_, nullptr};
    }
    found.shift = letter.joined ? letter.joined->shift : OdGeVector2d();
    found.advance = letter.joined ? letter.joined->advance : found.glyph->advance;
    // In vertical text, letters of horizontal fonts are centred below each other.
    if (isVertical_ && !writesDown) {
      // A letter with an advance of 0.6 moves 0.3 to the left and one height down, and the next
      // one starts 1.5 heights below the pen.
      found.shift = {-found.glyph->advance.x / 2, -1};
      found.advance = {0, -1.5};
    }
    return found;
  }
  double descent() const { return (font_ ? *font_ : builtIn_).descent(); }
  bool joinsLetters() const { return isTrueType() && !isVertical_; }
  // Call this only if joinsLetters() is true, which implies that there is a font.
  const OdFont& font() const { return *font_; }

  bool isVertical() const { return isVertical_; }

 private:
  bool isTrueType() const { return font_ && font_->isTrueType(); }
  FoundGlyph inFonts(const Letter& letter) {
    const char32_t code = letter.shown();
    if (letter.joined) return {letter.joined->glyph, nullptr};
    // If the font is missing, the built-in font has priority over the big font, which has these characters in full
    // width.
    const bool isInStrokes = code < 0x80 || code == 0xB0 || code == 0xB1 || code == 0x2205;
    const Glyph* own = font_                         ? font_->glyph(code, isVertical_)
                       : isInStrokes && !isVertical_ ? builtIn_.glyph(code)
                                                     : nullptr;
    if (own) return {own, &font_};
    if (const Glyph* glyph = bigFont_ ? bigFont_->glyph(code, isVertical_) : nullptr) return {glyph, &bigFont_};
    // In the fallback font's own proportions.
    return {isTrueType() ? OdFontTable::fallbackGlyph(code, lender_) : nullptr, &lender_};
  }

  // isVertical_ is initialised from font_, so font_ has to be declared before it.
  const std::shared_ptr<const OdFont> font_, bigFont_;
  const OdFont& builtIn_ = OdFontTable::builtIn();
  const bool isVertical_, liesOnSide_;
  // Keeps the fallback font of a letter alive. find() hands out pointers to this member and to
  // turned_, which the next call may overwrite.
  std::shared_ptr<const OdFont> lender_;
  Glyph turned_;
};

// Adds the lines of a letter, and the letter itself, which makes text on pages searchable. `place` converts points of
// the glyph. Returns the number of points.
template <class Place>
size_t addLines(TextShape& out, const Letter& letter, const FoundGlyph& found, const Place& place) {
  const Glyph& glyph = *found.glyph;
  const bool isOwn = found.font && *found.font && outlineFaceOf(**found.font).face,
             hasLetter = isOwn || glyph.lent.font;
  const bool isSeen = !glyph.strokes.empty() || !glyph.contours.empty();
  if (letter.joined) {
    const std::u32string& read = letter.joined->read;
    // One glyph may stand for several characters, which share its width evenly: two characters on
    // a glyph 1.2 wide get 0.6 each, at 0 and 0.6 from the pen.
    const double width = letter.joined->width / double(read.size());
    for (size_t i = 0; i < read.size(); ++i)
      out.letters.push_back({nullptr, read[i], place({width * double(i), 0}, {}), width});
  } else if (isSeen && isOwn) {
    out.letters.push_back({*found.font, letter.shown(), place({}, found.shift), found.advance.x});
  } else if (isSeen) {
    const Glyph::Lent& lent = glyph.lent;
    out.letters.push_back(
        {lent.font, letter.shown(), place(OdGePoint2d() + lent.shift, found.shift), found.advance.x, lent.em});
  }
  size_t points = 0;
  for (auto [lines, to] : {std::pair{&glyph.strokes, &out.strokes}, {&glyph.contours, &out.outlines}}) {
    for (const OdGePoint2dArray& line : *lines) {
      OdGePoint2dArray& placed = to->emplace_back();
      placed.reserve(line.size());
      points += line.size();
      for (OdGePoint2d p : line) placed.push_back(place(p, found.shift));
      // Outlines with no font to write them are listed twice, so that a canvas that writes letters
      // can still fill the rest.
      if (to == &out.outlines && !hasLetter) out.unwritten.push_back(placed);
    }
  }
  return points;
}

TextShape shape(const OdGiTextStyle& style, std::wstring_view text, bool raw, bool withLines) {
  // The cut text has exactly mostLettersShown characters, so this calls itself once at most.
  if (text.size() > mostLettersShown) return shape(style, shownPart(text), raw, withLines);
  GlyphFinder glyphs(style);
  const double size = style.textSize, slant = std::tan(style.obliquingAngle);
  const double mirrorX = style.isBackward ? -1 : 1, mirrorY = style.isUpsideDown ? -1 : 1;

  TextShape out;
  out.descent = glyphs.descent() * size;
  OdGePoint2d pen;
  const auto place = [&](OdGePoint2d p, OdGeVector2d shift) {
    // Slant and width factor act on the glyph; the pen is added afterwards because its steps are
    // already scaled. With size 2 and width factor 0.5, an unslanted point at x = 1 lands 1 right
    // of the pen. Mirroring comes last and so turns the whole line about the origin.
    double x = (p.x + shift.x + p.y * slant) * style.xScale * size + pen.x, y = (p.y + shift.y) * size + pen.y;
    return OdGePoint2d(x * mirrorX, y * mirrorY);
  };
  Rule rules[] = {{-0.2, &Letter::underlined, {}}, {1.2, &Letter::overlined, {}}, {0.45, &Letter::struck, {}}};
  const auto drawRules = [&](const Letter& letter) {
    for (Rule& rule : rules) {
      OdGePoint2d here = place({0, rule.height}, {});
      // Nothing to do while the flag and the open line agree. Otherwise a line starts or ends at
      // the pen, which is still in front of this letter.
      if (letter.*rule.on == rule.from.has_value()) continue;
      if (rule.from) {
        out.box.addPoint(*rule.from);
        out.box.addPoint(here);
        if (withLines) out.strokes.push_back({*rule.from, here});
        rule.from.reset();
      } else {
        rule.from = here;
      }
    }
  };

  std::vector<Letter> letters = lettersOf(text, raw, {0, style.isUnderlined, style.isOverlined, style.isStrikethrough});
  const std::vector<ShapedGlyph> joined =
      glyphs.joinsLetters() ? join(letters, glyphs.font()) : std::vector<ShapedGlyph>();
  size_t points = 0;
  for (const Letter& letter : letters) {
    const FoundGlyph found = glyphs.find(letter);
    if (!glyphs.isVertical()) drawRules(letter);
    if (found.glyph->box.isValid()) {
      OdGePoint2d low = found.glyph->box.minPoint, high = found.glyph->box.maxPoint;
      // Slanting moves upper and lower corners by different amounts, so two corners would not give
      // the full extent.
      for (OdGePoint2d corner : {low, high, OdGePoint2d(low.x, high.y), OdGePoint2d(high.x, low.y)})
        out.box.addPoint(place(corner, found.shift));
    }
    constexpr size_t mostPoints = 1 << 22;  // only reached with fonts whose letters have thousands of points
    if (withLines && points < mostPoints) points += addLines(out, letter, found, place);
    pen += OdGeVector2d(found.advance.x * style.xScale * style.trackingPercent, found.advance.y) * size;
  }
  // A letter without flags ends the lines that are still open after the last letter.
  drawRules({});
  out.end = {pen.x * mirrorX, pen.y * mirrorY};
  return out;
}

}  // namespace

std::wstring shownPart(std::wstring_view longText) {
  return std::wstring(longText.substr(0, mostLettersShown - 1)) + L'…';
}

ControlCode controlCodeAt(std::wstring_view text) {
  if (!text.starts_with(L'\\') && !text.starts_with(L'%')) return {};  // fast exit: called for each letter
  if (text.starts_with(L"\\U+")) {
    if (const int code = digits(text, 3, 4, 16); code > 0) return {7, char32_t(code)};
  }
  if (!text.starts_with(L"%%") || text.size() < 3) return {};
  switch (text[2] | 32) {
    case 'c':
      return {3, 0x2205};
    case 'd':
      return {3, 0xB0};
    case 'p':
      return {3, 0xB1};
    case 'u':
    case 'o':
    case 'k':
      return {3, 0};
  }
  if (text[2] == '%') return {3, '%'};
  // Three digits are required: "%%065" gives "A", while "%%65" and "%%000" are shown literally.
  const int code = digits(text, 2, 3, 10);
  constexpr char32_t ofShapeFonts[] = {0xB0, 0xB1, 0x2205};  // codes 127 to 129
  if (code >= 127 && code < 130) return {5, ofShapeFonts[code - 127]};
  return code > 0 ? ControlCode{5, char32_t(code)} : ControlCode();
}

TextShape shapeText(const OdGiTextStyle& style, std::wstring_view text, bool raw) {
  return shape(style, text, raw, true);
}
OdGeExtents2d TextShape::room() const {
  OdGeExtents2d room = box;
  // Glyphs without a box, such as spaces, are missing from `box`; with the origin and the end
  // point, a text of spaces alone still has its width.
  room.addPoint({});
  room.addPoint(end);
  return room;
}
TextShape measureText(const OdGiTextStyle& style, std::wstring_view text, bool raw) {
  return shape(style, text, raw, false);
}

std::wstring withoutControlCodes(std::wstring_view text) {
  std::wstring plain;
  // The letters stay in the order of the text, as join() isn't called, and the switches vanish:
  // "%%u10%%d" gives "10°".
  for (const Letter& letter : lettersOf(text, false, {})) plain += wchar_t(letter.code);
  return plain;
}
