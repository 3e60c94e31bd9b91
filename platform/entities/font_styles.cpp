/*
 * Matches the fonts inside a multiline text with the text styles of its drawing. Both public
 * functions rely on findStyle(), which tries the text's own style before it searches the style
 * table. Call addStylesForFonts() first, because styleOfFragment() adds nothing and falls back to
 * the text's own style.
 */
#include "entities/font_styles.h"

#include "core/path.h"
#include "database/database.h"
#include "database/styles/text_style.h"
#include "database/symbol_names.h"

static bool hasFont(const OdDbTextStyleTableRecord& style, const OdDbMTextFragment& fragment) {
  OdString typeface;
  bool bold = false, italic = false;
  int charset = 0, pitch = 0;
  style.font(typeface, bold, italic, charset, pitch);
  if (!fragment.typeface.empty())
    return equalNoCase(typeface, fragment.typeface) && bold == fragment.bold && italic == fragment.italic;
  // A fragment without a typeface uses a font file. Extensions are ignored, so txt.shx matches
  // txt.
  return typeface.empty() && equalNoCase(withoutExtension(style.fileName()), withoutExtension(fragment.fontFile));
}

static OdDbObjectId findStyle(const OdDbMText& text, const OdDbMTextFragment& fragment) {
  const auto own = open<OdDbTextStyleTableRecord>(text.textStyle());
  if (!own || hasFont(*own, fragment)) return text.textStyle();
  if (!text.database()) return {};
  for (OdDbObjectId id : text.database()->getSymbolTable(text.database()->getTextStyleTableId())->newIterator()) {
    const auto style = open<OdDbTextStyleTableRecord>(id);
    const bool isPlain = !style->isShapeFile() && !style->isDependent() && !style->isVertical() && !style->flagBits();
    if (isPlain && hasFont(*style, fragment)) return id;
  }
  // The null id tells addStylesForFonts() that a style must be created.
  return {};
}

OdDbObjectId styleOfFragment(const OdDbMText& text, const OdDbMTextFragment& fragment) {
  const OdDbObjectId found = findStyle(text, fragment);
  return found ? found : text.textStyle();
}

void addStylesForFonts(const OdDbMText& text) {
  text.explodeFragments([&](const OdDbMTextFragment& fragment) {
    const bool isSign = fragment.typeface.empty() && equalNoCase(withoutExtension(fragment.fontFile), L"gdt");
    // A style added for an earlier fragment is found here, so a font that recurs doesn't get a
    // second one.
    if (isSign || findStyle(text, fragment)) return true;
    auto style = std::make_unique<OdDbTextStyleTableRecord>();
    OdString name =
        validSymbolName(fragment.typeface.empty() ? withoutExtension(fragment.fontFile) : fragment.typeface);
    if (fragment.bold) name += L" Bold";
    if (fragment.italic) name += L" Italic";
    // A taken name grows by underscores until it is free: Arial Bold, then Arial Bold_, then Arial
    // Bold__.
    auto styles = text.database()->getSymbolTable(text.database()->getTextStyleTableId(), OdDb::kForWrite);
    while (styles->has(name)) name += L"_";
    style->setName(name);
    style->setFileName(fragment.fontFile);
    if (!fragment.typeface.empty()) style->setFont(fragment.typeface, fragment.bold, fragment.italic, 0, 0);
    styles->add(std::move(style));
    return true;
  });
}
