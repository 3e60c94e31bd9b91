// Fonts and their glyphs, as strokes or outlines. Units are cap heights.
#pragma once
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "core/rxobject.h"
#include "geometry/point.h"

class OdDbDatabase;
class OdFont;

struct Glyph {
  std::vector<OdGePoint2dArray> strokes;   // open lines
  std::vector<OdGePoint2dArray> contours;  // closed lines, filled by the non-zero rule
  OdGeVector2d advance{1, 0};              // to the next letter; points down in vertical text
  OdGeExtents2d box;                       // of the visible parts; invalid for a space
  // The outline font that the contours come from, so that pages can embed that font.
  struct Lent {
    std::shared_ptr<const OdFont> font;  // null if not
    double em = 1;                       // size of the em square
    OdGeVector2d shift{};                // position of the glyph's origin
  } lent{};
};

// "txt" or an empty name, which every program draws without a font file.
bool isBuiltInFont(std::wstring_view fileName);
bool isWideLetter(char32_t letter);  // Chinese, Japanese or Korean: fills a square

class OdFont : public OdRxObject {
  ODRX_DECLARE(OdFont)
 public:
  // Null if the font has no such glyph.
  virtual const Glyph* glyph(char32_t letter, bool vertical = false) const = 0;
  virtual double descent() const { return 0.33; }    // depth of letters below the baseline
  virtual bool isVertical() const { return false; }  // supports vertical text
  virtual bool isTrueType() const { return false; }
  virtual std::vector<OdString> getFontNames() const { return {}; }
};

// A compiled shape file (.shx): a text font, a big font, or a set of named shapes.
class OdShxFont : public OdFont {
  ODRX_DECLARE(OdShxFont)
 public:
  virtual std::vector<int> shapeNumbers() const = 0;        // in file order
  virtual OdString getName(int number) const = 0;           // empty if it has no name
  virtual int findShape(std::wstring_view name) const = 0;  // -1 if there is none; ignores case
  virtual const Glyph* shape(int number) const = 0;         // in units of the file
};

// Cache of loaded fonts, shared by all texts.
class OdFontTable {
 public:
  // Loads an SHX or TrueType file. Null if it can't be found or read.
  static std::shared_ptr<const OdFont> load(std::wstring_view fileName);
  // Full path of the file that load() reads; empty if there is none. The search path depends on the drawing.
  static OdString fileOf(std::wstring_view fileName, const OdDbDatabase* drawing = nullptr);
  static std::shared_ptr<const OdFont> inFile(const OdString& path);  // by exact path, without searching
  // An installed TrueType face; null unless exactly this face is installed.
  static std::shared_ptr<const OdFont> loadFace(std::wstring_view typeface, bool bold, bool italic);
  // The installed face that is most similar to a missing one; null if there are none.
  static std::shared_ptr<const OdFont> loadSimilar(std::wstring_view typeface, bool bold, bool italic);
  // The fallback for missing fonts, built into the program and the same on every machine.
  static const OdFont& builtIn();
  // Fallback for outline fonts that lack a letter: searches other installed fonts, and returns the font in `lender`.
  // Null if no font has the letter.
  static const Glyph* fallbackGlyph(char32_t letter, std::shared_ptr<const OdFont>& lender);
  static std::shared_ptr<const OdFont> toleranceSigns();  // substitute for a missing "gdt"
  // Removes a file from the cache, so that the next use loads it again. The file name may end in "00000000".
  static void DeletelookUp(std::wstring_view fileName);
};
