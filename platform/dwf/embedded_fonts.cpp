/*
 * Loads the fonts of a package on demand and sets text in them. EmbeddedFonts::find picks a file
 * by name, unpacks it through fontInContainer and fontOfBytes, and checks that it covers the text.
 * embeddedText then places the letters, finding their codes through the same letterIn, so both
 * agree on what a font contains.
 */
#include "dwf/embedded_fonts.h"

#include <ft2build.h>

extern "C" {
#include <libeot/libeot.h>
}

#include "graphics/truetype.h"
#include FT_FREETYPE_H

std::shared_ptr<const OdFont> fontOfBytes(std::string bytes) {
  struct Kept {
    std::string bytes;
    std::shared_ptr<const OdFont> font;
  };
  // The bytes get their final place before the font is made from them. The returned pointer shares
  // ownership of the whole structure, so they live as long as the font; it compares equal to null
  // if there is none.
  const auto kept = std::make_shared<Kept>(Kept{std::move(bytes), nullptr});
  kept->font = fontInMemory(kept->bytes);
  // FreeType selects no character map for symbol fonts.
  if (const auto face = static_cast<FT_Face>(kept->font ? outlineFaceOf(*kept->font).face : nullptr);
      face && !face->charmap)
    FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL);
  return {kept, kept->font.get()};
}

// Unpacks the container in which web pages embed fonts.
static std::shared_ptr<const OdFont> fontInContainer(const std::string& bytes) {
  EOTMetadata facts{};
  uint8_t* unpacked = nullptr;
  unsigned size = 0;
  const int result =
      EOT2ttf_buffer(reinterpret_cast<const uint8_t*>(bytes.data()), unsigned(bytes.size()), &facts, &unpacked, &size);
  // Warnings still count as success. After a failure the size is 0, and fontOfBytes gets an empty
  // string.
  const bool isRead = (result == EOT_SUCCESS || result >= EOT_WARN) && unpacked;
  EOTfreeMetadata(&facts);
  const std::string font(reinterpret_cast<const char*>(unpacked), isRead ? size : 0);
  if (unpacked) EOTfreeBuffer(unpacked);
  return fontOfBytes(font);
}

// The character code of the letter in this font; 0 if it is missing. Symbol fonts use the private range from F000.
static char32_t letterIn(const OdFont& font, wchar_t letter) {
  constexpr char32_t symbols = 0xF000;
  if (font.glyph(char32_t(letter))) return char32_t(letter);
  // For example, 'A' (41 hex) is also looked up as F041.
  return letter <= 255 && font.glyph(symbols + char32_t(letter)) ? symbols + char32_t(letter) : 0;
}

std::shared_ptr<const OdFont> EmbeddedFonts::find(const OdString& name, bool isBold, bool isItalic,
                                                  std::wstring_view text) {
  std::shared_ptr<const OdFont> found;
  for (auto [at, end] = files_.equal_range(name); at != end; ++at) {
    File& file = at->second;
    std::string bytes;
    // The flag is set before reading, so a file that fails is not tried again.
    if (!std::exchange(file.isRead, true) && read_(file.path, bytes)) file.font = fontInContainer(bytes);
    // A space never rules a font out, since embeddedText leaves a gap for it.
    const auto isThere = [&](wchar_t letter) { return letter == L' ' || letterIn(*file.font, letter); };
    if (!file.font || !std::ranges::all_of(text, isThere)) continue;
    const OutlineFace face = outlineFaceOf(*file.font);
    if (face.bold == isBold && face.italic == isItalic) return file.font;
    // Without an exact match of bold and italic, the first font with all letters is used.
    if (!found) found = file.font;
  }
  return found;
}

TextShape embeddedText(const std::shared_ptr<const OdFont>& font, const OdGiTextStyle& style, std::wstring_view text) {
  TextShape shape;
  const double width = style.textSize * style.xScale * style.trackingPercent;
  for (wchar_t letter : text) {
    constexpr double blank = 0.4;  // of a font without one, in cap heights
    const char32_t code = letterIn(*font, letter);
    const double advance = code ? font->glyph(code)->advance.x : blank;
    if (code) shape.letters.push_back({font, code, shape.end, advance});
    // The letter keeps its unscaled advance; only the pen moves by the scaled one.
    shape.end.x += advance * width;
  }
  return shape;
}
