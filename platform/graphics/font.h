// Fonts: letters as strokes or outlines, with their advance. The height of a capital letter is 1.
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
  OdGeVector2d advance{1, 0};              // to the next letter; downwards in vertical text
  OdGeExtents2d box;                       // of what is drawn; not valid for a blank
  struct Lent {                            // contours that are those of a letter in an outline font:
    std::shared_ptr<const OdFont> font;    // null: they are not
    double em = 1;                         // how large its square is here
    OdGeVector2d shift{};                  // where its origin lies
  } lent{};
};

bool isBuiltInFont(std::wstring_view fileName);  // "txt", or none: every program draws it without a file
bool isWideLetter(char32_t letter);              // Chinese, Japanese, Korean: each fills a square

class OdFont : public OdRxObject {
  ODRX_DECLARE(OdFont)
 public:
  // Null when the font has no such letter.
  virtual const Glyph* glyph(char32_t letter, bool vertical = false) const = 0;
  virtual double descent() const { return 0.33; }    // how far letters reach below the baseline
  virtual bool isVertical() const { return false; }  // can it be written downwards?
  virtual bool isTrueType() const { return false; }
  virtual std::vector<OdString> getFontNames() const { return {}; }
};

// A compiled shape file: a text font, a font of many letters, or a set of named shapes.
class OdShxFont : public OdFont {
  ODRX_DECLARE(OdShxFont)
 public:
  virtual std::vector<int> shapeNumbers() const = 0;        // in the order of the file
  virtual OdString getName(int number) const = 0;           // empty when it has none
  virtual int findShape(std::wstring_view name) const = 0;  // -1: none; case ignored
  virtual const Glyph* shape(int number) const = 0;         // in the file's own units
};

// The loaded fonts. Each is read once; all texts share it.
class OdFontTable {
 public:
  // The font of a shape file or a TrueType file. Null when it can't be found or read.
  static std::shared_ptr<const OdFont> load(std::wstring_view fileName);
  // The file that `load` reads, in full; nothing when there is none. Another drawing may mean another file.
  static OdString fileOf(std::wstring_view fileName, const OdDbDatabase* drawing = nullptr);
  static std::shared_ptr<const OdFont> inFile(const OdString& path);  // in this one, wherever its name leads
  // An installed TrueType face; null when this very face is missing.
  static std::shared_ptr<const OdFont> loadFace(std::wstring_view typeface, bool bold, bool italic);
  // The installed face that comes nearest to a missing one; null when there is none at all.
  static std::shared_ptr<const OdFont> loadSimilar(std::wstring_view typeface, bool bold, bool italic);
  // The strokes that stand in for a missing font: the same on every machine.
  static const OdFont& builtIn();
  // For outline fonts that lack a letter: from another installed one, which is told. Null when none has it.
  static const Glyph* lentGlyph(char32_t letter, std::shared_ptr<const OdFont>& lender);
  static std::shared_ptr<const OdFont> toleranceSigns();  // for "gdt", where that is missing
  // Forgets a file (its name may end in "00000000"), so that the next use reads it anew.
  static void DeletelookUp(std::wstring_view fileName);
};

// Where the font files of a drawing are found, or without one those of the drawing at work: the services set the
// search. Empty = nowhere.
extern OdString (*findFontFile)(std::wstring_view name, const OdDbDatabase* drawing);
