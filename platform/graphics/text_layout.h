// Layout of multiline text: parses format codes, wraps lines and stacks fractions. Independent of entities.
//
//   {…} limits the scope of the codes in it; \\ \{ \} are literal characters
//   \P new line   \N new column            \f face|b1|i0|c0|p0; \F file;  font          \H 3; \H 0.7x;  height
//   \C 1; colour index     \L \O \K (until \l \o \k)  underline, overline, strikethrough
//   \A 0; 1; 2; bottom, centre, top of the line      \S a/b; a#b; a^b;  stacked: with a bar, a slash, nothing
//   \S a  ^b; two spaces: aligns the decimal points
//   \p i-2,l2,r1,qc,t4,r8;  first line, left, right, alignment (l c r, justified j d) and tab stops of the paragraph
//   \W 0.8; width factor   \Q 15; oblique angle   \T 2; letter spacing          \~ non-breaking space
#pragma once
#include <optional>

#include "core/color.h"
#include "geometry/point.h"
#include "graphics/text_style.h"

struct TextFormat {
  OdGiTextStyle style;  // textSize is the text height
  double width = 0;     // maximum line width; 0: no wrapping
  int alignment = 0;    // of the lines: 0 left, 1 centre, 2 right
  double spacingFactor = 1;
  bool isSpacingExact = false;  // false: lines with larger letters are higher
  struct Columns {              // no columns if the width is 0
    double width = 0, gutter = 0;
    double height = 0;            // of all columns; 0: the first one takes everything
    std::vector<double> heights;  // individual heights
    int count = 0;                // 0: as many as needed
    bool reversed = false;        // from right to left
  } columns{};
  bool tellsPlaces = false;  // also returns positions of lines and pieces, for text editors
};

// Coordinates are relative to the top left corner of the text, y upwards.
struct TextLayout {
  struct Run {
    OdString text;
    std::shared_ptr<const OdGiTextStyle> style;
    std::optional<OdCmEntityColor> color;  // nullopt: the entity's colour
    OdGePoint2d position;                  // left end of the baseline
    double width = 0;
    OdGeExtents2d room{};  // letters and spaces, relative to `position`
    bool endsLine = false, endsParagraph = false;
  };
  struct Bar {  // the line of a fraction
    OdGePoint2d from, to;
    std::optional<OdCmEntityColor> color;
  };
  std::vector<Run> runs;  // in reading order
  std::vector<Bar> bars;
  double width = 0, height = 0;
  std::vector<size_t> columnBegins;  // start of each column but the first, as a position in the contents

  // Only with tellsPlaces; in reading order.
  struct Line {
    size_t begin;       // in the contents; npos for the empty line after a final line break
    OdGePoint2d start;  // left end on the baseline
    double height;
  };
  struct Piece {  // a word, space, tab or fraction
    size_t begin;
    OdString text;  // empty for a tab
    std::shared_ptr<const OdGiTextStyle> style;
    OdGePoint2d position;
    double width;
    size_t line;
  };
  std::vector<Line> lines;
  std::vector<Piece> pieces;
};

TextLayout layOutText(const TextFormat& format, std::wstring_view contents);
// The text as it is read; paragraphs are separated by "\r\n". A tolerance of 50 reads "50+0.1^-0.05", with separate
// stacks "50 +0.1/-0.05".
OdString plainText(std::wstring_view contents, bool separatesStacks = false);
// The letters as they are read, each with the part of the contents that gives it; paragraphs are separated by "\n".
struct VisibleLetter {
  wchar_t letter;
  size_t begin, end;
};
std::vector<VisibleLetter> visibleLetters(std::wstring_view contents);
// For text editors: each letter, symbol or fraction with the format codes in force there.
struct EditedLetter {
  OdString text;                                            // as in the contents: "a", "\\P", "\\Sa/b;"
  wchar_t letter = 0;                                       // 0 for a fraction
  using Codes = std::vector<std::pair<wchar_t, OdString>>;  // such as 'H' and "\\H5;"
  Codes codes{};
  int drawn = 1;     // number of letters in the layout
  OdString shown{};  // for a field: its value; `text` is its code
};
std::vector<EditedLetter> editedLetters(double textHeight, std::wstring_view contents);
// partsOfText() splits the contents at these positions; each part starts with the format codes in force there.
// wholeText() joins the parts again.
std::vector<OdString> partsOfText(double textHeight, std::wstring_view contents, const std::vector<size_t>& begins);
OdString wholeText(double textHeight, const std::vector<OdString>& parts);
constexpr wchar_t noControl[] = L"{}";  // empty group, inserted into "^J", which would be read as a line break
// Escapes all format codes, so that they are shown literally.
OdString escapeFormatCodes(std::wstring_view text);
