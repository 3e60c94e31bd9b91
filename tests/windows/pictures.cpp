#include <gtest/gtest.h>

#include "graphics/pixels.h"
#include "windows/pictures.h"

namespace {

TEST(Pictures, AreFoundByNumberAndByWord) {
  const auto same = [](const HBITMAP& a, const HBITMAP& b) { return a->argb == b->argb; };
  const HBITMAP plain = buttonPicture(L"Strange");
  EXPECT_TRUE(same(LoadPicture(41240), buttonPicture(L"IDB_ARRAY_PICKENT")));
  EXPECT_FALSE(same(buttonPicture(L"Delete"), plain));
  EXPECT_TRUE(same(buttonPicture(L"Options"), plain));  // "on" is a word of its own
  EXPECT_EQ(LoadPicture(619, 16, 16)->width, 7 * 16);
  EXPECT_EQ(LoadPicture(99999, 20, 10)->height, 10);  // there is always one
}

}  // namespace
