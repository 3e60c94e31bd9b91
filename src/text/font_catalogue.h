// The fonts that texts can be written in: installed families, shape fonts, and big fonts with the letters they lack.
#pragma once
#include <vector>

#include "core/text.h"

class CComboBox;

struct FontFace {
  OdString file;      // "txt.shx", "DejaVuSans-Bold.ttf"; with a path where the name alone leads elsewhere
  OdString fullName;  // "DejaVu Sans Bold"; of a shape font its file
  OdString typeface, style;
  bool bold = false, italic = false;
};

struct FontEntry {
  enum Kind { kTrueType, kShapeFont, kBigFont };
  Kind kind = kTrueType;
  OdString name;  // as lists show it
  std::vector<FontFace> faces;
};

const std::vector<FontEntry>& fontCatalogue();  // that this drawing finds, in order of name
// Takes in a font file that lies elsewhere; the name may leave ".shx" out. Gives the name by which styles find it.
OdString addFontFile(const OdString& name);

// By the name of the face, its family or its file, also with a path; null: there is none.
const FontFace* findFontFace(FontEntry::Kind kind, const OdString& name);
const FontFace* findFontFaceOrShx(FontEntry::Kind kind, const OdString& name);  // also with ".shx" behind the name
const FontEntry* findFontEntry(const OdString& shownName);
// Chooses it in a list of fonts, where one that is missing gets a mark: only a choice of the user changes a font.
void selectFont(CComboBox& list, const OdString& name, bool isTypeface = false);

// "Proxy 1" to "Proxy 9" stand for shape fonts in other places.
bool isReservedProxyFontName(const OdString& name);
bool fontSupportsVertical(const OdString& name);
