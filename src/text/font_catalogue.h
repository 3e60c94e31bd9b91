// The fonts available for text styles: installed font families, shape fonts (.shx) and big fonts, which provide the
// letters that other fonts lack.
#pragma once
#include <vector>

#include "core/text.h"

class CComboBox;

struct FontFace {
  // Such as "txt.shx" or "DejaVuSans-Bold.ttf"; with a path if the name alone would find another file.
  OdString file;
  OdString fullName;  // such as "DejaVu Sans Bold"; for shape fonts the file name
  OdString typeface, style;
  bool bold = false, italic = false;
};

struct FontEntry {
  enum Kind { kTrueType, kShapeFont, kBigFont };
  Kind kind = kTrueType;
  OdString name;  // as shown in lists
  std::vector<FontFace> faces;
};

// Available to the current drawing, sorted by name. Includes common shape fonts without a file, so that their names can
// be typed.
const std::vector<FontEntry>& fontCatalogue();
bool isMissing(const FontEntry& entry);  // has no file, and isn't the built-in font
// Adds a font file from another folder; the extension ".shx" may be omitted. Returns the name to store in text styles.
OdString addFontFile(const OdString& name);

// Searches by face, family or file name, with or without path. Null if there is none.
const FontFace* findFontFace(FontEntry::Kind kind, const OdString& name);
// Also tries the name with ".shx" appended.
const FontFace* findFontFaceOrShx(FontEntry::Kind kind, const OdString& name);
const FontEntry* findFontEntry(const OdString& shownName);
// Selects a font in a list. Adds missing fonts with a mark, so that the font only changes if the user selects another
// one.
void selectFont(CComboBox& list, const OdString& name, bool isTypeface = false);

// "Proxy 1" to "Proxy 9" are placeholders for shape fonts in other folders.
bool isReservedProxyFontName(const OdString& name);
bool fontSupportsVertical(const OdString& name);
