// What PDF and EPS files hold of a page.
#include <gtest/gtest.h>

#include "core/path.h"
#include "core/user_break.h"
#include "core/write_file.h"
#include "graphics/canvas.h"
#include "graphics/cut.h"
#include "graphics/image_file.h"

static OdGePoint2dArray box(double left, double top, double right, double bottom) {
  return {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}

TEST(PageFiles, LinesAndAreasEndBesideTheirClips) {
  const OdGePoint2dArray page = box(0, 0, 100, 100), window = box(10, 10, 90, 90), hole = box(40, 40, 60, 60);
  std::vector<Cut> cuts{cutWithin({}, {&page, 1}, false)};
  // Each cut is made from the whole chain before it; the inverted one keeps what lies outside its
  // box.
  for (const auto& [clip, isInverted] : {std::pair(window, false), {hole, true}})
    cuts.push_back(cutWithin(cuts, {&clip, 1}, isInverted));
  const OdGeExtents2d room = cuts.back().room;
  const OdGePoint2dArray line{{-1e9, 50}, {20, 50}, {20, 20}, {80, 80}, {1e9, 80}};
  EXPECT_FALSE(holds(room, line, 5));
  // The room is the window, 10 to 90, which the hole does not shrink. Widened by 5 it ends the
  // line at 5 and 95, and the line stays in one piece although it crosses the hole.
  const auto lines = linesWithin(room, line, 5);
  ASSERT_EQ(lines.size(), 1u);
  EXPECT_NEAR(lines[0].first().x, 5, 1e-6);
  EXPECT_NEAR(lines[0].last().x, 95, 1e-6);
  EXPECT_TRUE(linesWithin(room, box(200, 0, 300, 9), 5).empty());
  const OdGePoint2dArray areas[] = {box(-500, 20, 20, 30), box(92, 20, 99, 30)};
  // With a margin of 1 the first area now starts at 9, while the second, from 92 on, lies beyond
  // 91 and is dropped.
  const auto parts = areasWithin(room, areas, 1);
  ASSERT_EQ(parts.size(), 1u);
  EXPECT_NEAR(parts[0].first().x, 9, 1e-9);
  EXPECT_EQ(cuts.back().piecesOf(std::array{OdGePoint2d(0, 50), OdGePoint2d(100, 50)}).size(), 2u) << "a hole";
}

TEST(PageFiles, EscEndsTheirWriting) {
  const OdString path = makeTemporaryFile(L"page");
  removeFile(path);
  const auto page = Canvas::pdf(nativePath(path), 100, 100);
  page->fill({{box(0, 0, 9, 9)}});
  userBreak = 1;
  EXPECT_FALSE(page->finish());
  EXPECT_EQ(errno, ECANCELED);
  // The flag is global; left set, it would reach the tests that run later in this process.
  userBreak = 0;
  EXPECT_FALSE(fileExists(path));
}

// Without the place where it was taken, a small picture of all of it, or what was appended to it.
TEST(PageFiles, EmbedPhotographsAsTheyAreWithoutTheirMetadata) {
  const OdString photograph = makeTemporaryFile(L"photo") + L".jpg", path = makeTemporaryFile(L"page.pdf");
  Pixels picture(64, 48);
  for (int y = 0; y < 48; ++y)
    for (int x = 0; x < 64; ++x) picture.at(x, y) = 0xFF000000 | uint32_t((x * 37 + y * 91) % 64 * 0x30201);
  std::string bytes, page;
  ASSERT_TRUE(saveImage(photograph, picture) && readFile(photograph, bytes));
  // Goes in behind the two bytes of the start marker. Segment lengths count their own two bytes:
  // 14 is 2 + 12 for the place, 8 is 2 + 6 for the comment.
  bytes.insert(2, std::string("\xFF\xE1\0\x0ESecretPlace\0\xFF\xFE\0\x08Secret", 26));
  bytes += "SecretEnd";
  ASSERT_TRUE(writeFile(photograph, bytes));
  Pixels whole;
  ImageInfo info;
  ASSERT_TRUE(loadImage(photograph, whole, info));
  const auto canvas = Canvas::pdf(nativePath(path), 64, 48);
  canvas->image(withJpegFile(std::move(whole), bytes), {0, 48}, {64, 0}, {0, -48});
  ASSERT_TRUE(canvas->finish() && readFile(path, page));
  // The bytes from the first quantisation table on must appear unchanged, which shows that the
  // file's own data are embedded and not pixels compressed anew.
  EXPECT_NE(page.find(bytes.substr(bytes.find("\xFF\xDB"), 500)), page.npos);
  EXPECT_EQ(page.find("Secret"), page.npos);
  removeFile(path);
  removeFile(photograph);
}
