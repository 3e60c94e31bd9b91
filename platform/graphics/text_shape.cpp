#include "graphics/text_shape.h"

#include "graphics/font.h"
#include "graphics/text_style.h"

namespace {

struct Letter {
  char32_t code;
  bool underlined, overlined, struck;
};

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

std::vector<Letter> lettersOf(std::wstring_view text, bool raw, Letter state) {
  std::vector<Letter> letters;
  letters.reserve(text.size());
  auto add = [&](char32_t code) { letters.push_back({code, state.underlined, state.overlined, state.struck}); };
  for (size_t i = 0; i < text.size(); ++i) {
    std::wstring_view rest = text.substr(i);
    if (raw) {
      add(rest[0]);
      continue;
    }
    if (rest.starts_with(L"\\U+")) {
      if (int code = digits(rest, 3, 4, 16); code > 0) {
        add(code), i += 6;
        continue;
      }
    }
    if (!rest.starts_with(L"%%") || rest.size() < 3) {
      add(rest[0]);
      continue;
    }
    i += 2;
    switch (rest[2]) {
      case 'c':
      case 'C':
        add(0x2205);
        break;
      case 'd':
      case 'D':
        add(0xB0);
        break;
      case 'p':
      case 'P':
        add(0xB1);
        break;
      case 'u':
      case 'U':
        state.underlined = !state.underlined;
        break;
      case 'o':
      case 'O':
        state.overlined = !state.overlined;
        break;
      case 'k':
      case 'K':
        state.struck = !state.struck;
        break;
      case '%':
        add('%');
        break;
      default:
        if (int code = digits(rest, 2, 3, 10); code > 0) {
          add(code), i += 2;
        } else {
          add('%'), i -= 2;
        }
    }
  }
  return letters;
}

// The lines under, over and through a text run as far as their letters.
struct Rule {
  double height;
  bool Letter::*on;
  std::optional<OdGePoint2d> from;
};

TextShape shape(const OdGiTextStyle& style, std::wstring_view text, bool raw, bool withLines) {
  auto font = style.getDrawnFont(), bigFont = style.getBigFont();
  const OdFont& builtIn = OdFontTable::builtIn();
  double size = style.textSize, slant = std::tan(style.obliquingAngle);
  bool vertical = style.isVertical && (!font || font->isVertical());
  double mirrorX = style.isBackward ? -1 : 1, mirrorY = style.isUpsideDown ? -1 : 1;

  TextShape out;
  out.descent = (font ? *font : builtIn).descent() * size;
  OdGePoint2d pen;
  auto place = [&](OdGePoint2d p, OdGeVector2d shift) {
    double x = (p.x + shift.x + p.y * slant) * style.xScale * size + pen.x, y = (p.y + shift.y) * size + pen.y;
    return OdGePoint2d(x * mirrorX, y * mirrorY);
  };
  Rule rules[] = {{-0.2, &Letter::underlined, {}}, {1.2, &Letter::overlined, {}}, {0.45, &Letter::struck, {}}};
  auto drawRules = [&](const Letter& letter) {
    for (Rule& rule : rules) {
      OdGePoint2d here = place({0, rule.height}, {});
      if (letter.*rule.on == rule.from.has_value()) continue;
      if (rule.from) {
        out.box.addPoint(*rule.from), out.box.addPoint(here);
        if (withLines) out.strokes.push_back({*rule.from, here});
        rule.from.reset();
      } else {
        rule.from = here;
      }
    }
  };

  for (const Letter& letter : lettersOf(text, raw, {0, style.isUnderlined, style.isOverlined, style.isStrikethrough})) {
    const Glyph* glyph = font ? font->glyph(letter.code, vertical) : nullptr;
    if (!glyph && bigFont) glyph = bigFont->glyph(letter.code, vertical);
    bool writesDown = vertical && glyph;
    if (!glyph) glyph = builtIn.glyph(letter.code);
    if (!vertical) drawRules(letter);
    // Letters made to stand side by side hang centred below one another.
    OdGeVector2d shift, advance = glyph->advance;
    if (vertical && !writesDown) shift = {-glyph->advance.x / 2, -1}, advance = {0, -1.5};
    if (glyph->box.isValid()) {
      OdGePoint2d low = glyph->box.minPoint, high = glyph->box.maxPoint;
      for (OdGePoint2d corner : {low, high, OdGePoint2d(low.x, high.y), OdGePoint2d(high.x, low.y)}) {
        out.box.addPoint(place(corner, shift));
      }
    }
    if (withLines) {
      for (auto [from, to] : {std::pair{&glyph->strokes, &out.strokes}, {&glyph->contours, &out.outlines}}) {
        for (const OdGePoint2dArray& line : *from) {
          OdGePoint2dArray& placed = to->emplace_back();
          placed.reserve(line.size());
          for (OdGePoint2d p : line) placed.push_back(place(p, shift));
        }
      }
    }
    pen += OdGeVector2d(advance.x * style.xScale * style.trackingPercent, advance.y) * size;
  }
  drawRules({});
  out.end = {pen.x * mirrorX, pen.y * mirrorY};
  return out;
}

}  // namespace

TextShape shapeText(const OdGiTextStyle& style, std::wstring_view text, bool raw) {
  return shape(style, text, raw, true);
}
TextShape measureText(const OdGiTextStyle& style, std::wstring_view text, bool raw) {
  return shape(style, text, raw, false);
}

std::wstring withoutControlCodes(std::wstring_view text) {
  std::wstring plain;
  for (const Letter& letter : lettersOf(text, false, {})) plain += wchar_t(letter.code);
  return plain;
}
