// The font and format of a text, for drawing and measuring.
#pragma once
#include <memory>

#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;
class OdDbTextStyleTableRecord;
class OdFont;

constexpr size_t longestFontName = 255;  // limits memory: each word has its own copy of the style

class OdGiTextStyle {
 public:
  OdString styleName;
  OdString fileName = L"txt.shx";  // shape font or TrueType file
  OdString bigFontFileName;        // for letters that the first font lacks, such as Chinese ones
  OdString typeface;               // if not empty, has priority over fileName
  bool bold = false, italic = false;
  int charset = 0, pitchAndFamily = 0;
  double textSize = 1, xScale = 1, obliquingAngle = 0;
  double trackingPercent = 1;  // a factor, not a percentage: letter spacing
  bool isBackward = false, isUpsideDown = false, isVertical = false;
  bool isUnderlined = false, isOverlined = false, isStrikethrough = false;
  bool operator==(const OdGiTextStyle&) const = default;

  void setFileName(const OdString& name) {
    fileName = name;
    typeface.clear();
  }
  void setFont(const OdString& face, bool isBold, bool isItalic, int set = 0, int pitch = 0) {
    typeface = face;
    bold = isBold;
    italic = isItalic;
    charset = set;
    pitchAndFamily = pitch;
  }
  bool loadStyleRec(OdDbDatabase* database = nullptr) const;  // false if the font is missing
  std::shared_ptr<const OdFont> getFont() const;              // null if missing; the built-in font is then used
  std::shared_ptr<const OdFont> getDrawnFont() const;         // a similar one if an outline font is missing
  std::shared_ptr<const OdFont> getBigFont() const;
  bool isShxFont() const;  // also true for the built-in font
};

// Removes a leading "@", which selects a font's letters rotated by 90°.
std::wstring_view uprightFont(std::wstring_view name);

// Copies the settings of a text style record. Implemented in the entities module, which knows these records.
void giFromDbTextStyle(OdGiTextStyle& style, const OdDbTextStyleTableRecord* record);
OdGiTextStyle textStyleOf(OdDbObjectId record);  // default style for null and erased records
