#include <gtest/gtest.h>

#include "core/path.h"
#include "graphics/font.h"

// Packages take along what texts are drawn with.
TEST(FontFiles, AreFoundWhereTheSystemKeepsThem) {
  EXPECT_TRUE(fileExists(OdFontTable::fileOf(L"dejavusans.TTF")));
  EXPECT_EQ(fileName(OdFontTable::fileOf(L"gdt")), L"gdt.shp");
  EXPECT_EQ(OdFontTable::fileOf(L"missing.ttf"), L"");
  EXPECT_EQ(OdFontTable::fileOf(L""), L"");
}
