/*
 * Checks that a folded category is stored in opm.cfg byte for byte and is reported as folded for
 * its own class only.
 */
#include "properties/folded_categories.h"

#include <gtest/gtest.h>

#include "core/path.h"
#include "services/folders.h"

// Other programs read the file too.
TEST(FoldedCategories, AreKeptInTheirFile) {
  setCategoryFolded(L"AcDbLine", -12, true);
  storeFoldedCategories();
  std::string bytes;
  ASSERT_TRUE(readFile(joinPath(kvutGetAppDataDir(), L"opm.cfg"), bytes));
  const char text[] =
      "\x01\0\0\0\xFF\xFE\xFF\x08"
      "A\0c\0D\0b\0L\0i\0n\0e\0"
      "\xF4\xFF\xFF\xFF\x01\0\0";
  // The size is given because the text contains zeros; it includes the literal's closing zero, the
  // last byte expected.
  EXPECT_EQ(bytes, std::string(text, sizeof text));
  EXPECT_TRUE(isCategoryFolded(L"AcDbLine", -12));
  EXPECT_FALSE(isCategoryFolded(L"AcDbCircle", -12));
}
