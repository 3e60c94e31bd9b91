// Scripts whose letters join, stack or run from right to left: Arabic, Hebrew, Devanagari, Thai …
#pragma once
#include <string_view>
#include <vector>

#include "graphics/font.h"

bool hasJoinedLetters(std::u32string_view text);

// What stands where one or several letters were typed, from left to right.
struct JoinedGlyph {
  size_t letter;                    // the first of them
  const Glyph* glyph = nullptr;     // null: the letter as it is
  OdGeVector2d shift{}, advance{};  // in heights of a capital letter
  // All letters that it and those beside it stand for, from left to right, and how wide they are together.
  std::u32string read{};
  double width = 0;
};
// Letters that no outline font has stay as they are.
std::vector<JoinedGlyph> joinLetters(const OdFont& font, std::u32string_view text);
