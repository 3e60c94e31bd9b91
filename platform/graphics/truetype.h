// TrueType and other outline fonts, from files and installed ones.
#pragma once
#include "graphics/text_shaping.h"

// Only reads installed fonts and copies of these. All others came with a drawing and aren't trusted: see
// graphics/untrusted_font.h.
std::shared_ptr<const OdFont> readTrueTypeFile(const OdString& path);
std::shared_ptr<const OdFont> fontInMemory(const std::string& bytes);  // `bytes` must outlive the font
// Null unless exactly this face is installed.
std::shared_ptr<const OdFont> installedFont(std::wstring_view typeface, bool bold, bool italic);
// The most similar installed face.
std::shared_ptr<const OdFont> similarFont(std::wstring_view typeface, bool bold, bool italic);
// Full path of the face's file; empty if not installed.
OdString installedFaceFile(std::wstring_view typeface, bool bold, bool italic);
// Full path of the installed font file with this name; empty if there is none.
OdString installedFile(std::wstring_view fileName);
// Data of an outline font for libraries that write text, such as PDF. `face` is null for other fonts.
struct OutlineFace {
  void* face = nullptr;  // FT_Face
  double em = 1;         // size of the em square in cap heights
  bool bold = false, italic = false;
};
OutlineFace outlineFaceOf(const OdFont& font);
class OutlineFont : public OdFont {
 public:
  bool isTrueType() const override { return true; }
  // Implements joinedGlyphs().
  virtual std::vector<ShapedGlyph> join(std::u32string_view letters, bool fromRight) const = 0;
};
// Shapes letters of a single direction; returns glyphs from left to right. No kerning.
std::vector<ShapedGlyph> joinedGlyphs(const OdFont& font, std::u32string_view letters, bool fromRight);
// Installed faces sorted by family. A family with several names is listed under each of them.
struct InstalledFace {
  OdString family, style, file;  // "DejaVu Sans", "Bold Oblique", "DejaVuSans-BoldOblique.ttf"
  bool bold = false, italic = false, isChinese = false;
};
std::vector<InstalledFace> installedFaces();
