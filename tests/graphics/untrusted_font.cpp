#include <gtest/gtest.h>
#include <unistd.h>

#include <thread>

#include "core/missing_files.h"
#include "core/path.h"
#include "core/temporary_folder.h"
#include "core/user_break.h"
#include "core/write_file.h"
#include "graphics/installed_fonts.h"
#include "graphics/truetype.h"

// Fonts of strangers are read by another program, which shows in nothing but what they can't do.
TEST(UntrustedFont, LooksAsIfItWereInstalled) {
  const TemporaryFolder folder(L"fonts");
  const OdString file = joinPath(folder.path(), L"DejaVuSans.ttf");
  std::string bytes;
  ASSERT_TRUE(readFile(OdFontTable::fileOf(L"DejaVuSans.ttf"), bytes));
  writeFile(file, bytes);
  const auto installed = readTrueTypeFile(file);
  writeFile(file, bytes + "x");
  const auto brought = readTrueTypeFile(file);
  ASSERT_TRUE(installed && brought);
  EXPECT_TRUE(outlineFaceOf(*installed).face);  // a mere copy
  EXPECT_FALSE(outlineFaceOf(*brought).face);

  const auto isSame = [](const Glyph& a, const Glyph& b) {
    return a.contours == b.contours && a.advance == b.advance && a.box.maxPoint == b.box.maxPoint;
  };
  EXPECT_EQ(brought->descent(), installed->descent());
  EXPECT_TRUE(isSame(*brought->glyph(U'ä'), *installed->glyph(U'ä')));
  EXPECT_EQ(brought->glyph(U'房'), nullptr);
  const std::u32string_view text = U"\u0627\u0644\u0631\u0633\u0645";
  const auto joined = joinedGlyphs(*brought, text, true), expected = joinedGlyphs(*installed, text, true);
  ASSERT_EQ(joined.size(), expected.size());
  for (size_t i = 0; i < joined.size(); ++i) {
    EXPECT_TRUE(isSame(*joined[i].glyph, *expected[i].glyph));
    EXPECT_EQ(joined[i].read, expected[i].read);
  }
}

// The letters of this one, but for H, are made of thirty others, and so on six times over.
TEST(UntrustedFont, HoldsNobodyUp) {
  const auto font = readTrueTypeFile(visiblePath("tests/graphics/nested.ttf"));
  ASSERT_TRUE(font && font->glyph(U'H'));
  {
    const std::jthread esc([] {
      usleep(200000);
      userBreak = 1;
    });
    EXPECT_EQ(font->glyph(U'A'), nullptr);
  }
  userBreak = 0;
  EXPECT_EQ(font->glyph(U'B'), nullptr);  // at once
  EXPECT_EQ(takeMissingFiles().size(), 1u);
}
