// Fonts of windows, and how much room their texts take. Drawing measures in the same way.
#pragma once
#include "core/text.h"
#include "core/wintypes.h"

enum FontWeight : int { FW_NORMAL = 400, FW_BOLD = 700 };

// A negative height is that of the letters (the size of the font), a positive one that of the line.
struct CFont {
  int height = -12;
  int weight = FW_NORMAL;
  bool italic = false, underline = false;
  OdString face{};  // empty = the font of the system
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
inline CSize GetDialogBaseUnits() { return {7, 14}; }  // four horizontal or eight vertical dialog units
// One line, "&" is a letter like any other. An empty text is 0 wide.
CSize textExtent(const CFont& font, std::wstring_view text);
// The lines of a text in a given width. Chinese breaks at any character, other text at blanks, then anywhere.
std::vector<OdString> wrapText(const CFont& font, std::wstring_view text, int width);
// "&Name" → "Name" and the place of the letter to underline, -1 = none; "&&" is one "&".
OdString withoutMnemonic(std::wstring_view caption, int* underlined = nullptr);
wchar_t mnemonicOf(std::wstring_view caption);  // folded to its capital, 0 = none
