/*
 * Decides whether a text needs shaping, and shapes it into glyphs in visual order. FriBidi finds
 * the direction level of each letter and reorders the line; the line is then cut into runs of one
 * level and one font. A run is joined as a whole or passed on letter by letter, and the caller
 * finds its letters again through their index in the text.
 */
#include "graphics/text_shaping.h"

#include <fribidi.h>

#include "graphics/truetype.h"

bool needsShaping(std::u32string_view text) {
  constexpr std::pair<char32_t, char32_t> ranges[] = {{0x300, 0x36F},   {0x590, 0x10FF},  {0x1700, 0x1CFF},
                                                      {0x200C, 0x200F}, {0x202A, 0x202E}, {0xA800, 0xABFF},
                                                      {0xFB1D, 0xFDFF}, {0xFE70, 0xFEFF}};
  return std::ranges::any_of(text, [&](char32_t c) {
    return c >= 0x300 &&
           std::ranges::any_of(ranges, [c](const auto& range) { return c >= range.first && c <= range.second; });
  });
}

std::vector<ShapedGlyph> shapeLetters(const OdFont& font, std::u32string_view text) {
  const auto length = FriBidiStrIndex(text.size());
  const std::vector<FriBidiChar> letters(text.begin(), text.end());
  std::vector<FriBidiCharType> types(text.size());
  std::vector<FriBidiBracketType> brackets(text.size());
  std::vector<FriBidiLevel> levels(text.size());
  fribidi_get_bidi_types(letters.data(), length, types.data());
  fribidi_get_bracket_types(letters.data(), length, types.data(), brackets.data());
  FriBidiParType direction = FRIBIDI_PAR_ON;  // base direction: that of the first letter with a direction
  if (!fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), length, &direction, levels.data())) return {};
  // Starts as 0, 1, 2, …; reordering permutes it so that order[i] is the index in the text of the
  // i-th letter from the left.
  std::vector<FriBidiStrIndex> order(text.size());
  for (FriBidiStrIndex i = 0; i < length; ++i) order[size_t(i)] = i;
  if (!fribidi_reorder_line(FRIBIDI_FLAGS_DEFAULT, types.data(), length, 0, direction, levels.data(), nullptr,
                            order.data())) {
    return {};
  }

  // The font that draws each letter: the font itself or a fallback.
  std::vector<std::shared_ptr<const OdFont>> lenders(text.size());
  std::vector<const OdFont*> drawers(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    drawers[i] = font.glyph(text[i]) ? &font : nullptr;
    if (!drawers[i] && OdFontTable::fallbackGlyph(text[i], lenders[i])) drawers[i] = lenders[i].get();
  }
  std::vector<ShapedGlyph> joined;
  for (size_t at = 0; at < order.size();) {
    const auto first = size_t(order[at]);
    const bool isFromRight = FRIBIDI_LEVEL_IS_RTL(levels[first]);
    size_t end = at + 1;
    // A run must be contiguous in the text, as it is cut out in one piece below. From right to
    // left the indices fall: 5, 4, 3 gives begin 3 and count 3.
    while (end < order.size() && levels[size_t(order[end])] == levels[first] &&
           drawers[size_t(order[end])] == drawers[first] && order[end] == order[end - 1] + (isFromRight ? -1 : 1)) {
      ++end;
    }
    const size_t begin = std::min(first, size_t(order[end - 1])), count = end - at;
    const std::u32string_view run = text.substr(begin, count);
    const bool isJoined = drawers[first] && (isFromRight || needsShaping(run));
    const auto glyphs = isJoined ? joinedGlyphs(*drawers[first], run, isFromRight) : std::vector<ShapedGlyph>();
    for (ShapedGlyph glyph : glyphs) {
      // joinedGlyphs() counts from the start of the run.
      glyph.letter += begin;
      joined.push_back(std::move(glyph));
    }
    // Letters that weren't joined carry just their index, so the caller looks up their glyphs one
    // by one.
    for (size_t i = at; i < end && glyphs.empty(); ++i) joined.push_back({size_t(order[i])});
    at = end;
  }
  return joined;
}
