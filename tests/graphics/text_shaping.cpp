#include "graphics/text_shaping.h"

#include <gtest/gtest.h>

// Needs the face that the program requires.
TEST(JoinedLetters, StandFromRightToLeftAndBecomeOne) {
  const auto font = OdFontTable::loadFace(L"DejaVu Sans", false, false);
  ASSERT_TRUE(font);
  const auto places = [&](std::u32string_view text) {
    std::vector<size_t> letters;
    for (const ShapedGlyph& glyph : shapeLetters(*font, text)) letters.push_back(glyph.letter);
    return letters;
  };
  EXPECT_FALSE(needsShaping(U"Ø12 m² 机房"));
  EXPECT_EQ(places(U"a\u05D0\u05D112"), (std::vector<size_t>{0, 3, 4, 2, 1}));  // numbers read from the left
  EXPECT_EQ(places(U"\u0644\u0627"), (std::vector<size_t>{0}));                 // lam and alef are one sign
}
