// Fonts of the user interface and text measurement. The drawing functions of CDC use the same metrics.
#pragma once
#include "core/text.h"
#include "core/wintypes.h"

enum FontWeight : int { FW_NORMAL = 400, FW_BOLD = 700 };

// height < 0: size of the font (em); height > 0: height of a line.
struct CFont {
  int height = -12;
  int weight = FW_NORMAL;
  bool italic = false, underline = false;
  OdString face{};  // empty: the system font
  bool operator==(const CFont&) const = default;
  CFont bold() const {
    CFont font = *this;
    font.weight = FW_BOLD;
    return font;
  }
};

struct FontMetrics {
  int height = 0, ascent = 0, averageWidth = 0, maximumWidth = 0;
};
FontMetrics fontMetrics(const CFont& font);
inline CSize GetDialogBaseUnits() { return {7, 14}; }  // 4 horizontal or 8 vertical dialog units, in pixels
// Size of a single line. "&" is not interpreted. An empty text has width 0.
CSize textExtent(const CFont& font, std::wstring_view text);
// Draws a single line on a canvas of the cairo library. For drawing code only; windows use CDC::DrawText.
typedef struct _cairo cairo_t;
void showLetters(cairo_t* canvas, const CFont& font, double x, double baseline, std::wstring_view text);
// Wraps text to a width. Chinese text can break at any character, other text at spaces; words that are too long break
// anywhere.
std::vector<OdString> wrapText(const CFont& font, std::wstring_view text, int width);
// Removes mnemonic markers: "&Name" → "Name", and "&&" → "&". `underlined` gets the index of the mnemonic, or -1.
OdString withoutMnemonic(std::wstring_view caption, int* underlined = nullptr);
wchar_t mnemonicOf(std::wstring_view caption);  // upper case, 0 if there is none
