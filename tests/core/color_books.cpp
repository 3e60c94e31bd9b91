#include "core/color_books.h"

#include <gtest/gtest.h>

#include "core/path.h"
#include "core/profile.h"
#include "core/write_file.h"

TEST(ColorBooks, UsersAddTheirOwn) {
  const OdString folder = joinPath(profileFolder(), L"colorbooks");
  createFolder(folder);
  writeFile(joinPath(folder, L"House.txt"), "Signal red 165,32,25\r\nnot a color\r\n\r\nGrey 1,2,3\r\n");
  EXPECT_EQ(EnumBookNames(), (std::vector<OdString>{L"House", L"WebColors"}));
  EXPECT_EQ(colorsOfBook(L"house").size(), 2u);
  OdCmColor color;
  ASSERT_TRUE(colorFromText(L"HOUSE$signal RED", false, color));
  EXPECT_EQ(color.colorNameForDisplay(), L"House$Signal red");
  EXPECT_EQ(color.rgb(), 0xA52019u);
  EXPECT_FALSE(kvcmGetColorFromColorBookName(color, L"WebColors", L"Signal red"));
  removeFile(joinPath(folder, L"House.txt"));
}
