#include "graphics/text_style.h"

#include "core/path.h"
#include "graphics/font.h"

std::shared_ptr<const OdFont> OdGiTextStyle::getFont() const {
  if (typeface.empty()) return OdFontTable::load(fileName);
  if (auto face = OdFontTable::loadFace(typeface, bold, italic)) return face;
  return equalNoCase(OdString(fileName).right(4), L".shx") ? nullptr : OdFontTable::load(fileName);
}

std::shared_ptr<const OdFont> OdGiTextStyle::getDrawnFont() const {
  if (auto font = getFont()) return font;
  if (!typeface.empty()) return OdFontTable::loadSimilar(typeface, bold, italic);
  const OdString extension = fileExtension(fileName).lower();
  const bool isOutline = extension == L".ttf" || extension == L".ttc" || extension == L".otf";
  return isOutline ? OdFontTable::loadSimilar(withExtension(fileName, L""), bold, italic) : nullptr;
}

std::shared_ptr<const OdFont> OdGiTextStyle::getBigFont() const { return OdFontTable::load(bigFontFileName); }

bool OdGiTextStyle::loadStyleRec(OdDbDatabase*) const {
  bool hasBigFont = bigFontFileName.empty() || getBigFont();
  return getFont() && hasBigFont;
}

bool OdGiTextStyle::isShxFont() const {
  auto font = getDrawnFont();
  return !font || !font->isTrueType();
}
