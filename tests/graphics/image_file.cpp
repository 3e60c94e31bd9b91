#include "graphics/image_file.h"

#include <gtest/gtest.h>

#include "core/path.h"

TEST(ImageFile, KeepsPixelsAndResolution) {
  Pixels picture(3, 2, 0xFF102030);
  picture.at(2, 1) = 0xFFFF0000, picture.at(0, 0) = 0;
  for (const wchar_t* extension : {L".png", L".tif"}) {
    OdString path = makeTemporaryFile(L"pix") + extension;
    ASSERT_TRUE(saveImage(path, picture, 300));
    Pixels read;
    ImageInfo info;
    ASSERT_TRUE(loadImage(path, read, info));
    removeFile(path);
    EXPECT_EQ(read.argb, picture.argb);
    EXPECT_EQ(info.depth, 32);
    EXPECT_NEAR(info.xResolution, 300, 1);
  }
}

TEST(ImageFile, BrokenFileChangesNothing) {
  OdString path = makeTemporaryFile(L"pix") + L".png";
  writeFile(path, "\x89PNG\r\n\x1a\n no picture");
  Pixels kept(1, 1, 7);
  ImageInfo info;
  EXPECT_FALSE(loadImage(path, kept, info));
  EXPECT_EQ(kept.at(0, 0), 7u);
  EXPECT_FALSE(saveImage(L"x.xyz", kept));
  removeFile(path);
}

// It would take gigabytes for what a few bytes claim.
TEST(ImageFile, SizeThatTheFileCantHoldIsRefused) {
  const OdString path = makeTemporaryFile(L"pix") + L".bmp";
  ASSERT_TRUE(saveImage(path, Pixels(4, 4, 0xFF102030)));
  std::string file;
  ASSERT_TRUE(readFile(path, file));
  for (size_t at : {18, 22}) file[at] = '\x60', file[at + 1] = '\xEA';  // width and height 60000
  writeFile(path, file);
  int width, height;
  ImageInfo info;
  EXPECT_FALSE(readImageInfo(path, width, height, info));
  removeFile(path);
}
