// Glyphs of TrueType and other outline fonts.
#pragma once
#include "graphics/text_shaping.h"

// Only for trusted files: see readTrueTypeFile() in graphics/installed_fonts.h.
std::shared_ptr<const OdFont> openTrueTypeFile(const std::string& path, int index = 0);
std::shared_ptr<const OdFont> fontInMemory(const std::string& bytes);  // `bytes` must outlive the font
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
