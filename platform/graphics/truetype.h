// Outline fonts of files and of the machine.
#pragma once
#include "graphics/joined_letters.h"

// Only installed ones are read here, and copies of them: all others came with a drawing (graphics/brought_font.h).
std::shared_ptr<const OdFont> readTrueTypeFile(const OdString& path);
std::shared_ptr<const OdFont> fontInMemory(const std::string& bytes);  // which have to outlive it
// The installed font of exactly this face, or null.
std::shared_ptr<const OdFont> installedFont(std::wstring_view typeface, bool bold, bool italic);
// The one that comes nearest to it.
std::shared_ptr<const OdFont> similarFont(std::wstring_view typeface, bool bold, bool italic);
// Its file in full, or nothing.
OdString installedFaceFile(std::wstring_view typeface, bool bold, bool italic);
// The full path of the installed file of this name, or nothing.
OdString installedFile(std::wstring_view fileName);
// What a library that writes letters needs of an outline font; no face: the font is of another kind.
struct OutlineFace {
  void* face = nullptr;  // of the library that reads fonts
  double em = 1;         // its square, in heights of a capital letter
  bool bold = false, italic = false;
};
OutlineFace outlineFaceOf(const OdFont& font);
class OutlineFont : public OdFont {
 public:
  bool isTrueType() const override { return true; }
  virtual std::vector<JoinedGlyph> join(std::u32string_view letters, bool fromRight) const = 0;  // for joinedGlyphs
};
// Letters of one direction as the font joins them, from left to right. Pairs of letters stand no closer than others.
std::vector<JoinedGlyph> joinedGlyphs(const OdFont& font, std::u32string_view letters, bool fromRight);
// The installed families, in order of name, each with its faces; those with several names stand under each.
struct InstalledFace {
  OdString family, style, file;  // "DejaVu Sans", "Bold Oblique", "DejaVuSans-BoldOblique.ttf"
  bool bold = false, italic = false, isChinese = false;
};
std::vector<InstalledFace> installedFaces();
