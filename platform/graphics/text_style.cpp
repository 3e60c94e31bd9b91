/*
 * Finds the font for a text style. getFont() looks for exactly what the style names, typeface
 * before file, and gives null if that is missing. getDrawnFont() starts with it and then falls
 * back to a similar outline font, using a table that turns common file names into a typeface with
 * its weight and slant. loadStyleRec() and isShxFont() keep no result of their own but run these
 * searches again at each call.
 */
#include "graphics/text_style.h"

#include "core/path.h"
#include "graphics/font.h"

// The test gives 0 or 1, which is the number of characters to skip. The result points into `name`,
// so it must not outlive that text.
std::wstring_view uprightFont(std::wstring_view name) { return name.substr(name.starts_with(L'@')); }

std::shared_ptr<const OdFont> OdGiTextStyle::getFont() const {
  if (typeface.empty()) return OdFontTable::load(uprightFont(fileName));
  if (auto face = OdFontTable::loadFace(uprightFont(typeface), bold, italic)) return face;
  // fileName keeps its default "txt.shx" after setFont(). Without this test a missing typeface
  // would give that shape font, and getDrawnFont() would not search for a similar typeface.
  return equalNoCase(OdString(fileName).right(4), L".shx") ? nullptr : OdFontTable::load(uprightFont(fileName));
}

namespace {
struct Face {
  const wchar_t *file, *family;
  bool bold = false, italic = false;
};
// Typefaces of common font files, for machines that don't have these files.
constexpr Face usualFaces[] = {{L"arial", L"Arial"},
                               {L"arialbd", L"Arial", true},
                               {L"ariali", L"Arial", false, true},
                               {L"arialbi", L"Arial", true, true},
                               {L"arialn", L"Arial Narrow"},
                               {L"arialnb", L"Arial Narrow", true},
                               {L"arialni", L"Arial Narrow", false, true},
                               {L"arialnbi", L"Arial Narrow", true, true},
                               {L"calibri", L"Calibri"},
                               {L"calibrib", L"Calibri", true},
                               {L"calibrii", L"Calibri", false, true},
                               {L"cour", L"Courier New"},
                               {L"courbd", L"Courier New", true},
                               {L"couri", L"Courier New", false, true},
                               {L"tahoma", L"Tahoma"},
                               {L"tahomabd", L"Tahoma", true},
                               {L"times", L"Times New Roman"},
                               {L"timesbd", L"Times New Roman", true},
                               {L"timesi", L"Times New Roman", false, true},
                               {L"timesbi", L"Times New Roman", true, true},
                               {L"verdana", L"Verdana"},
                               {L"verdanab", L"Verdana", true},
                               {L"verdanai", L"Verdana", false, true}};

// Caches the last result, because consecutive texts mostly use the same file.
const Face* usualFace(const OdString& file) {
  // One cache per thread, so no lock is needed. A file that isn't in the table is remembered too,
  // as null.
  thread_local OdString last;
  thread_local const Face* found = nullptr;
  if (last == file) return found;
  last = file;
  found = nullptr;
  // Reduces "@C:\Fonts\ARIALBD.TTF" to "ARIALBD", which matches "arialbd" because case is ignored.
  const OdString name = withoutExtension(fileName(uprightFont(file)));
  for (const Face& face : usualFaces)
    if (equalNoCase(face.file, name)) found = &face;
  return found;
}
}  // namespace

std::shared_ptr<const OdFont> OdGiTextStyle::getDrawnFont() const {
  if (auto font = getFont()) return font;
  if (!typeface.empty()) return OdFontTable::loadSimilar(uprightFont(typeface), bold, italic);
  const OdString extension = fileExtension(fileName).lower();
  const bool isOutline = extension == L".ttf" || extension == L".ttc" || extension == L".otf";
  if (!isOutline) return nullptr;
  const Face* usual = usualFace(fileName);
  if (!usual) return OdFontTable::loadSimilar(withoutExtension(uprightFont(fileName)), bold, italic);
  // Either source can add a property: arialbd.ttf in a style with `italic` set asks for bold
  // italic Arial.
  return OdFontTable::loadSimilar(usual->family, usual->bold || bold, usual->italic || italic);
}

std::shared_ptr<const OdFont> OdGiTextStyle::getBigFont() const { return OdFontTable::load(bigFontFileName); }

bool OdGiTextStyle::loadStyleRec(OdDbDatabase*) const {
  // A style without a big font needs none, so an empty name doesn't count as missing.
  bool hasBigFont = bigFontFileName.empty() || getBigFont();
  return getFont() && hasBigFont;
}

bool OdGiTextStyle::isShxFont() const {
  auto font = getDrawnFont();
  return !font || !font->isTrueType();
}
