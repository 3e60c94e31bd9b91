// Text shaping for scripts with ligatures, stacked marks or right-to-left direction: Arabic, Hebrew, Devanagari, Thai…
#pragma once
#include <string_view>
#include <vector>

#include "graphics/font.h"

bool needsShaping(std::u32string_view text);

// One glyph of shaped text, from left to right. It may represent several letters.
struct ShapedGlyph {
  size_t letter;                    // index of the first of them
  const Glyph* glyph = nullptr;     // null: draw the letter unchanged
  OdGeVector2d shift{}, advance{};  // in cap heights
  // For text extraction: the letters of the whole cluster that this glyph belongs to, from left to right, and the width
  // of the cluster.
  std::u32string read{};
  double width = 0;
};
// Letters that no outline font contains are returned unchanged.
std::vector<ShapedGlyph> shapeLetters(const OdFont& font, std::u32string_view text);
