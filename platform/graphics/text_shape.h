// The text engine: shapes and measures a line of text. Independent of entities and drawings.
#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "geometry/point.h"

class OdFont;
class OdGiTextStyle;

// The shape of a text that starts at the origin and runs along x, or downwards if vertical. The style determines
// height, width factor and oblique angle.
struct TextShape {
  // In reading order. Canvases that can write letters with a font use these; others draw the outlines.
  struct Letter {
    std::shared_ptr<const OdFont> font;  // null if the letter is drawn only as lines
    char32_t code;
    OdGePoint2d origin;
    double width;   // to the next one, in heights of the text
    double em = 0;  // the font's square; 0: as the font has it
  };
  std::vector<Letter> letters;
  std::vector<OdGePoint2dArray> strokes;    // open lines
  std::vector<OdGePoint2dArray> outlines;   // closed lines, filled by the non-zero rule
  std::vector<OdGePoint2dArray> unwritten;  // the outlines that `letters` don't cover
  OdGeExtents2d box;                        // only the vertical extent of the visible parts
  OdGePoint2d end;                          // origin of the next letter
  double descent = 0;                       // maximum depth of the font's letters below the baseline
  OdGeExtents2d room() const;               // `box` including spaces
};

// Longer texts are truncated and end with "…": a file of a few kB may contain hundreds of millions of letters, which
// would take minutes to draw.
constexpr size_t mostLettersShown = 1 << 20;
std::wstring shownPart(std::wstring_view longText);

// Supports control codes: %%c diameter, %%d degree, %%p plus-minus, %%u and %%o underline and overline, %%nnn letter by
// number, \U+XXXX Unicode letter. Unknown ones are shown literally, with `raw` all of them.
TextShape shapeText(const OdGiTextStyle& style, std::wstring_view text, bool raw = false);
// Like shapeText() without strokes and outlines; faster, for layouts.
TextShape measureText(const OdGiTextStyle& style, std::wstring_view text, bool raw = false);
// The control code at the start of the text: its length, and the letter that it represents. Length 0 if there is none.
struct ControlCode {
  size_t length = 0;
  char32_t letter = 0;
};
ControlCode controlCodeAt(std::wstring_view text);
// The text as it is read, without control codes.
std::wstring withoutControlCodes(std::wstring_view text);
