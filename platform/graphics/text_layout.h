// Text of several lines: reads format codes, breaks lines at a width, stacks fractions. It knows no entity.
//
//   {…} limits the reach of what stands in it; \\ \{ \} are letters
//   \P new line   \N new column            \f face|b1|i0|c0|p0; \F file;  font          \H 3; \H 0.7x;  height
//   \C 1; colour index     \L \O \K (ended by \l \o \k)  line under, over, through
//   \A 0; 1; 2; bottom, middle, top of the line      \S a/b; a#b; a^b;  stacked, with a bar, a slash, nothing
//   \S a  ^b; two blanks: the decimal points stand below one another
//   \p i-2,l2,r1,qc,t4,r8;  first line, left, right, alignment (l c r, justified j d) and tab stops of the paragraph
//   \W 0.8; width          \Q 15; slant           \T 2; distance of letters          \~ blank that doesn't break
#pragma once
#include <optional>

#include "core/color.h"
#include "geometry/point.h"
#include "graphics/text_style.h"

struct TextFormat {
  OdGiTextStyle style;  // its size is the text height
  double width = 0;     // lines are broken here; 0: never
  int alignment = 0;    // of the lines: 0 left, 1 centre, 2 right
  double spacingFactor = 1;
  bool isSpacingExact = false;  // else a line takes more room when its letters are larger
  struct Columns {              // none without a width, which is that of the text then
    double width = 0, gutter = 0;
    double height = 0;            // of each; 0: the first takes all
    std::vector<double> heights;  // of single ones, where they differ
    int count = 0;                // 0: as many as are needed
    bool reversed = false;        // from right to left
  } columns{};
  bool tellsPlaces = false;  // of lines and pieces, for whoever edits the text
};

// From the top left corner of the text, y upwards.
struct TextLayout {
  struct Run {
    OdString text;
    std::shared_ptr<const OdGiTextStyle> style;
    std::optional<OdCmEntityColor> color;  // none: that of the entity
    OdGePoint2d position;                  // left end of the baseline
    double width = 0;
    OdGeExtents2d room{};  // from that position: its letters and blanks
    bool endsLine = false, endsParagraph = false;
  };
  struct Bar {  // of a fraction
    OdGePoint2d from, to;
    std::optional<OdCmEntityColor> color;
  };
  std::vector<Run> runs;  // in reading order
  std::vector<Bar> bars;
  double width = 0, height = 0;
  std::vector<size_t> columnBegins;  // where in the contents each further column begins

  // With tellsPlaces, in reading order.
  struct Line {
    size_t begin;       // in the contents; npos: the empty one behind the last line end
    OdGePoint2d start;  // of its letters, on the baseline
    double height;
  };
  struct Piece {  // a word, a blank, a tab or a fraction
    size_t begin;
    OdString text;  // none: a tab
    std::shared_ptr<const OdGiTextStyle> style;
    OdGePoint2d position;
    double width;
    size_t line;
  };
  std::vector<Line> lines;
  std::vector<Piece> pieces;
};

TextLayout layOutText(const TextFormat& format, std::wstring_view contents);
// The text as it is read; paragraphs are separated by "\r\n".
OdString plainText(std::wstring_view contents);
// The letters as they are read, each with the part of the contents that gives it; paragraphs are separated by "\n".
struct VisibleLetter {
  wchar_t letter;
  size_t begin, end;
};
std::vector<VisibleLetter> visibleLetters(std::wstring_view contents);
// The same for whoever edits the text: each letter, sign or fraction with the codes that are in force there.
struct EditedLetter {
  OdString text;                                            // of the contents: "a", "\\P", "\\Sa/b;"
  wchar_t letter = 0;                                       // 0: a fraction
  using Codes = std::vector<std::pair<wchar_t, OdString>>;  // 'H' and "\\H5;"
  Codes codes{};
  int drawn = 1;     // how many letters the layout has for it
  OdString shown{};  // of a field, whose code the text is
};
std::vector<EditedLetter> editedLetters(double textHeight, std::wstring_view contents);
// Parts that begin at these places, each with the formats that are in force there, and their whole again.
std::vector<OdString> partsOfText(double textHeight, std::wstring_view contents, const std::vector<size_t>& begins);
OdString wholeText(double textHeight, const std::vector<OdString>& parts);
constexpr wchar_t noControl[] = L"{}";  // within "^J", which would be a line end
// A text whose letters are all meant literally.
OdString escapeFormatCodes(std::wstring_view text);
