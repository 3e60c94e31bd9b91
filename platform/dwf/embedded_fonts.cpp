#include "dwf/embedded_fonts.h"

#include <ft2build.h>

extern "C" {
#include <libeot/libeot.h>
}

#include "graphics/truetype.h"
#include FT_FREETYPE_H

// Unpacks the container in which web pages embed fonts.
static std::shared_ptr<const OdFont> fontInContainer(const std::string& bytes) {
  EOTMetadata facts{};
  uint8_t* unpacked = nullptr;
  unsigned size = 0;
  const int result =
      EOT2ttf_buffer(reinterpret_cast<const uint8_t*>(bytes.data()), unsigned(bytes.size()), &facts, &unpacked, &size);
  const bool isRead = (result == EOT_SUCCESS || result >= EOT_WARN) && unpacked;
  EOTfreeMetadata(&facts);
  struct Kept {
    std::string bytes;
    std::shared_ptr<const OdFont> font;
  };
  const auto kept = std::make_shared<Kept>();
  if (isRead) kept->bytes.assign(reinterpret_cast<const char*>(unpacked), size);
  if (unpacked) EOTfreeBuffer(unpacked);
  kept->font = isRead ? fontInMemory(kept->bytes) : nullptr;
  // Symbol fonts have no other table of letters.
  if (const auto face = static_cast<FT_Face>(kept->font ? outlineFaceOf(*kept->font).face : nullptr);
      face && !face->charmap)
    FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL);
  return {kept, kept->font.get()};
}

// Null if the font lacks the letter. Symbol fonts have theirs in a range of their own.
static const Glyph* glyphOf(const OdFont& font, wchar_t letter) {
  constexpr char32_t symbols = 0xF000;
  const Glyph* const glyph = font.glyph(char32_t(letter));
  return glyph || letter > 255 ? glyph : font.glyph(symbols + char32_t(letter));
}

std::shared_ptr<const OdFont> EmbeddedFonts::find(const OdString& name, bool isBold, bool isItalic,
                                                  std::wstring_view text) {
  std::shared_ptr<const OdFont> found;
  for (auto [at, end] = files_.equal_range(name); at != end; ++at) {
    File& file = at->second;
    std::string bytes;
    if (!std::exchange(file.isRead, true) && read_(file.path, bytes)) file.font = fontInContainer(bytes);
    const auto isThere = [&](wchar_t letter) { return letter == L' ' || glyphOf(*file.font, letter); };
    if (!file.font || !std::ranges::all_of(text, isThere)) continue;
    const OutlineFace face = outlineFaceOf(*file.font);
    if (face.bold == isBold && face.italic == isItalic) return file.font;
    if (!found) found = file.font;
  }
  return found;
}

TextShape embeddedText(const OdFont& font, const OdGiTextStyle& style, std::wstring_view text) {
  TextShape shape;
  const double height = style.textSize, width = height * style.xScale, slant = std::tan(style.obliquingAngle);
  for (wchar_t letter : text) {
    constexpr double blank = 0.4;  // of a font without one, in cap heights
    const Glyph* const glyph = glyphOf(font, letter);
    for (const OdGePoint2dArray& contour : glyph ? glyph->contours : std::vector<OdGePoint2dArray>()) {
      OdGePoint2dArray& outline = shape.outlines.emplace_back();
      for (const OdGePoint2d& p : contour) outline.append({shape.end.x + (p.x + p.y * slant) * width, p.y * height});
    }
    shape.end.x += (glyph ? glyph->advance.x : blank) * width * style.trackingPercent;
  }
  return shape;
}
