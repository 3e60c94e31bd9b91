// The text engine: what a line of text looks like and how much room it takes. It knows no entity and no drawing.
#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "geometry/point.h"

class OdFont;
class OdGiTextStyle;

// The text begins at the origin and runs along x (vertical: downwards); the style gives height, width and slant.
struct TextShape {
  // As they are read. Outlines may come from a font as they are: whoever can write letters takes these instead.
  struct Letter {
    std::shared_ptr<const OdFont> font;  // null: only lines show it
    char32_t code;
    OdGePoint2d origin;
    double width;   // to the next one, in heights of the text
    double em = 0;  // the font's square; 0: as the font has it
  };
  std::vector<Letter> letters;
  std::vector<OdGePoint2dArray> strokes;    // open lines
  std::vector<OdGePoint2dArray> outlines;   // closed lines, filled by the non-zero rule
  std::vector<OdGePoint2dArray> unwritten;  // those of them that no letter stands for
  OdGeExtents2d box;                        // from the lowest to the highest point of what is drawn
  OdGePoint2d end;                          // where the next letter would begin
  double descent = 0;                       // how far the font's letters may reach below the baseline
  OdGeExtents2d room() const;               // the box, with its blanks
};

// Of a longer text only so many letters are shown, the last of them "…": nobody reads 300 pages in a drawing, and a
// file of a few kB may hold hundreds of millions, which would take minutes for each look.
constexpr size_t mostLettersShown = 1 << 20;
std::wstring shownPart(std::wstring_view longText);

// Control codes: %%c diameter, %%d degree, %%p plus-minus, %%u and %%o lines under and over, %%nnn a letter by number,
// \U+XXXX. What is none of them stays as typed. raw: there are none.
TextShape shapeText(const OdGiTextStyle& style, std::wstring_view text, bool raw = false);
// The same without the lines: faster, for layouts.
TextShape measureText(const OdGiTextStyle& style, std::wstring_view text, bool raw = false);
// The control code that a text begins with: how long it is, and the letter that it stands for; 0: none.
struct ControlCode {
  size_t length = 0;
  char32_t letter = 0;
};
ControlCode controlCodeAt(std::wstring_view text);
// The text as it is read, without control codes.
std::wstring withoutControlCodes(std::wstring_view text);
// Blanks, line ends and codes of signs are up to each program.
OdString comparedLetters(const OdString& text);
OdString comparedText(const OdString& text);  // so is how a fraction is stacked
