// How a text is written, the same for drawing and for measuring.
#pragma once
#include <memory>

#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;
class OdDbTextStyleTableRecord;
class OdFont;

constexpr size_t longestFontName = 255;  // each word that is written has its own copy

class OdGiTextStyle {
 public:
  OdString styleName;
  OdString fileName = L"txt.shx";  // a shape font, or the file of a TrueType face
  OdString bigFontFileName;        // letters that the first font lacks: Chinese …
  OdString typeface;               // when given, it counts and not the file name
  bool bold = false, italic = false;
  int charset = 0, pitchAndFamily = 0;
  double textSize = 1, xScale = 1, obliquingAngle = 0;
  double trackingPercent = 1;  // factor on the distance between letters
  bool isBackward = false, isUpsideDown = false, isVertical = false;
  bool isUnderlined = false, isOverlined = false, isStrikethrough = false;
  bool operator==(const OdGiTextStyle&) const = default;

  void setFileName(const OdString& name) { fileName = name, typeface.clear(); }
  void setFont(const OdString& face, bool isBold, bool isItalic, int set = 0, int pitch = 0) {
    typeface = face, bold = isBold, italic = isItalic, charset = set, pitchAndFamily = pitch;
  }
  bool loadStyleRec(OdDbDatabase* database = nullptr) const;  // false: the font is missing
  std::shared_ptr<const OdFont> getFont() const;              // null: missing, the built-in strokes stand in
  std::shared_ptr<const OdFont> getDrawnFont() const;         // for a missing outline font one that looks like it
  std::shared_ptr<const OdFont> getBigFont() const;
  bool isShxFont() const;  // the built-in strokes count
};

// "@" in front of a font asks for the same letters, lying on their side.
std::wstring_view uprightFont(std::wstring_view name);

// The style of a text style record. Defined with the entities, which know the records.
void giFromDbTextStyle(OdGiTextStyle& style, const OdDbTextStyleTableRecord* record);
OdGiTextStyle textStyleOf(OdDbObjectId record);  // null or erased: the plain style
