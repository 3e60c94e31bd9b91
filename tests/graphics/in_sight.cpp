// What files hold of pictures and lines that are clipped.
#include "graphics/in_sight.h"

#include <gtest/gtest.h>

#include "core/path.h"
#include "core/user_break.h"
#include "graphics/canvas.h"
#include "graphics/image_file.h"

namespace {
OdGePoint2dArray box(double left, double top, double right, double bottom) {
  return {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}

std::vector<Cut> onPage(std::initializer_list<std::pair<OdGePoint2dArray, bool>> clips) {
  const OdGePoint2dArray page = box(0, 0, 100, 100);
  std::vector<Cut> cuts{cutWithin({}, {&page, 1}, false)};
  for (const auto& [outline, isInverted] : clips) cuts.push_back(cutWithin(cuts, {&outline, 1}, isInverted));
  return cuts;
}
}  // namespace

TEST(InSight, PicturesKeepThePixelsThatShowAndThoseBesideThem) {
  const Pixels picture(8, 6);  // each is ten units wide and high
  const auto shown = [&](const std::vector<Cut>& cuts, OdGePoint2d origin = {0, 60}, OdGeVector2d u = {80, 0},
                         OdGeVector2d v = {0, -60}) {
    std::string rows(8 * 6, '.');
    for (const PixelRun& run : pixelsInSight(cuts, picture, origin, u, v))
      std::fill(rows.begin() + run.row * 8 + run.from, rows.begin() + run.row * 8 + run.to, '#');
    for (size_t at = 40; at; at -= 8) rows.insert(at, "/");
    return rows;
  };
  const std::string all = "########/########/########/########/########/########";
  EXPECT_EQ(shown(onPage({})), all);
  EXPECT_EQ(shown(onPage({{box(0, 0, 80, 60), false}})), all) << "the clip runs along its edges";
  EXPECT_EQ(shown(onPage({}), {0, 170}), "......../......../......../......../......../........");
  EXPECT_EQ(shown(onPage({}), {70, 60}), "####..../####..../####..../####..../####..../####....") << "beyond the page";
  EXPECT_EQ(shown(onPage({{box(33, 23, 34, 24), false}})), "......../..###.../..###.../..###.../......../........")
      << "a window within a pixel";
  EXPECT_EQ(shown(onPage({{box(11, 11, 69, 59), true}})), "########/########/########/###..###/########/########");
  EXPECT_EQ(shown(onPage({{box(1, 1, 79, 29), false}, {box(51, 1, 79, 59), false}})),
            "....####/....####/....####/....####/......../........");
  EXPECT_EQ(shown(onPage({{box(1, 1, 9, 9), false}}), {60, 0}, {-60, 0}, {0, 60}).find('#'), 4u * 9 + 5) << "turned";
}

TEST(InSight, HiddenPixelsTakeTheColourOfTheNearest) {
  Pixels picture(4, 3);
  for (size_t i = 0; i < picture.argb.size(); ++i) picture.argb[i] = uint32_t(i);
  EXPECT_EQ(pixelsOf(picture, {{1, 0, 1}, {1, 2, 3}}).argb,
            std::vector<uint32_t>({4, 4, 6, 6, 4, 4, 6, 6, 4, 4, 6, 6}));
}

TEST(InSight, LinesAndAreasEndWhereNobodySeesIt) {
  const OdGePoint2dArray triangle{{10, 10}, {90, 10}, {10, 90}},
      line{{-500, 50}, {20, 50}, {20, 20}, {80, 80}, {99, 99}};
  const auto boxed = onPage({{box(10, 10, 90, 90), false}}), cornered = onPage({{triangle, false}});
  const auto inBox = lineInSight(boxed, line, 4), inTriangle = lineInSight(cornered, line, 0);
  ASSERT_EQ(inBox.size(), 1u);
  EXPECT_NEAR(inBox[0].first().x, 5, 1e-9);
  EXPECT_NEAR(inBox[0].last().x, 95, 1e-9);
  ASSERT_EQ(inTriangle.size(), 1u);
  EXPECT_EQ(inTriangle[0].last().x, 80) << "the last piece lies beyond the slanted side";
  EXPECT_TRUE(lineInSight(boxed, box(200, 0, 300, 9), 4).empty());
  const OdGePoint2dArray areas[] = {box(-500, 20, 20, 30), box(70, 70, 80, 80)};
  const auto areasInTriangle = areasInSight(cornered, areas);
  ASSERT_EQ(areasInTriangle.size(), 1u);
  EXPECT_NEAR(areasInTriangle[0].first().x, 9, 1e-9);
}

TEST(InSight, PagesLeaveOutWhatLiesWhollyBelowOpaqueAreas) {
  const OdString path = makeTemporaryFile(L"page");
  const auto picture = std::make_shared<Pixels>(4, 4, 0xFF00FF00);
  const OdGePoint2dArray same = box(20, 20, 60, 60), large = box(0, 0, 100, 100), small = box(20, 20, 59, 60),
                         left = box(0, 0, 40, 100), right = box(40, 0, 100, 100), triangle{{0, 0}, {200, 0}, {0, 200}};
  const auto isWritten = [&](const std::function<void(Canvas&)>& draw) {
    const auto page = Canvas::pdf(nativePath(path), 100, 100);
    draw(*page);
    std::string bytes;
    EXPECT_TRUE(page->finish() && readFile(path, bytes));
    return bytes.find("/Subtype /Image") != bytes.npos;
  };
  const auto isSeenBelow = [&](std::vector<OdGePoint2dArray> covers, uint32_t color = 0xFFFFFFFF) {
    return isWritten([&](Canvas& page) {
      page.image(picture, {20, 60}, {40, 0}, {0, -40});
      page.setColor(color);
      for (const OdGePoint2dArray& cover : covers) page.fill({&cover, 1});
    });
  };
  EXPECT_FALSE(isSeenBelow({same}));
  EXPECT_FALSE(isSeenBelow({small, triangle}));
  EXPECT_TRUE(isSeenBelow({small}));
  EXPECT_TRUE(isSeenBelow({box(-1e25, 0, 1e25, 100)})) << "too wide to be drawn";
  EXPECT_FALSE(isSeenBelow({left, right})) << "together";
  EXPECT_TRUE(isSeenBelow({left, box(40.28, 0, 100, 100)})) << "a gap of a tenth of a millimetre";
  std::vector<OdGePoint2dArray> fan;
  const auto onRim = [](double angle) { return OdGePoint2d(41 + 50 * std::cos(angle), 37 + 50 * std::sin(angle)); };
  for (double angle = 0; angle < 6; angle += 0.5) fan.push_back({{41, 37}, onRim(angle), onRim(angle + 0.6)});
  EXPECT_TRUE(isSeenBelow(fan)) << "not closed yet";
  fan.push_back({{41, 37}, onRim(-0.3), onRim(0.1)});
  EXPECT_FALSE(isSeenBelow(fan));
  EXPECT_TRUE(isSeenBelow({large}, 0xFEFFFFFF));
  const OdGePoint2dArray twice{{0, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}, {100, 0}, {100, 100}, {0, 100}};
  for (const bool nonZero : {false, true}) {
    EXPECT_EQ(isWritten([&](Canvas& page) {
                page.image(picture, {20, 60}, {40, 0}, {0, -40});
                page.fill({&twice, 1}, nonZero);
              }),
              !nonZero);
  }
  EXPECT_TRUE(isWritten([&](Canvas& page) {
    page.fill({&large, 1});
    page.image(picture, {20, 60}, {40, 0}, {0, -40});
  })) << "above the area";
  EXPECT_TRUE(isWritten([&](Canvas& page) {
    page.image(picture, {20, 60}, {40, 0}, {0, -40});
    page.pushClip({&left, 1});
    page.fill({&large, 1});
    page.popClip();
  })) << "a clip leaves a part of the area";
  EXPECT_FALSE(isWritten([&](Canvas& page) {
    page.pushClip({&left, 1});
    page.image(picture, {20, 60}, {40, 0}, {0, -40});
    page.popClip();
    page.fill({&left, 1});
  })) << "a clip leaves a part of the picture";
  EXPECT_FALSE(isWritten([&](Canvas& page) {
    page.image(picture, {20, 60}, {40, 0}, {0, -40});
    for (const OdGePoint2dArray* clip : {&left, &right}) {
      page.pushClip({clip, 1});
      page.fill({&large, 1});
      page.popClip();
    }
  })) << "clips leave parts of the areas that lie side by side";
  removeFile(path);
}

// The pieces of a wide line all cross in the middle of a narrow bend: to tell what lies below them took minutes.
TEST(InSight, PagesLeaveOutDotsBelowLargerOnes) {
  const OdString path = makeTemporaryFile(L"page");
  const auto dot = [](double x, double radius) {
    constexpr int count = 256;
    const auto at = [&](int i) {
      const double angle = i * OdaPI / count;
      return OdGePoint2d(x + radius * std::cos(angle), 200 + radius * std::sin(angle));
    };
    std::vector<OdGePoint2dArray> pieces;
    for (int i = 0; i < count; ++i) pieces.push_back({at(i), at(i + 1), at(i + count), at(i + 1 + count)});
    return pieces;
  };
  const auto sizeWith = [&](std::initializer_list<double> below) {
    const auto page = Canvas::pdf(nativePath(path), 400, 400);
    for (const double x : below) page->fill(dot(x, 149), true);
    page->fill(dot(200, 150), true);
    std::string bytes;
    EXPECT_TRUE(page->finish() && readFile(path, bytes));
    return bytes.size();
  };
  EXPECT_EQ(sizeWith({200.01, 200.02, 199.98}), sizeWith({}));
  removeFile(path);
}

// Letters that only strokes show are written to be searched for.
TEST(InSight, PagesLeaveOutLettersWhoseStrokesAreCovered) {
  const OdString path = makeTemporaryFile(L"page");
  const OdGePoint2dArray cover = box(0, 60, 100, 100);
  std::string bytes;
  size_t sizes[2];
  for (const double top : {0.5, 4.0}) {  // a font may draw them far above their line
    const auto page = Canvas::pdf(nativePath(path), 100, 100);
    const Canvas::Letter letter{U'4', {20, 20}, 1, {{0, top}, {0, top}}};
    page->letters(nullptr, {&letter, 1}, {15, 0}, {0, 15});
    page->fill({&cover, 1});
    EXPECT_TRUE(page->finish() && readFile(path, bytes));
    sizes[top > 1] = bytes.size();
  }
  EXPECT_LT(sizes[1], sizes[0]);
  removeFile(path);
}

TEST(InSight, EscEndsTheWritingOfAPage) {
  const OdString path = makeTemporaryFile(L"page");
  removeFile(path);
  const auto page = Canvas::pdf(nativePath(path), 100, 100);
  page->fill({{box(0, 0, 9, 9)}});
  userBreak = 1;
  EXPECT_FALSE(page->finish());
  EXPECT_EQ(errno, ECANCELED);
  userBreak = 0;
  EXPECT_FALSE(fileExists(path));
}

// Where it was taken, a small picture of all of it, what somebody has hung on behind.
TEST(InSight, PagesTakeThePictureAloneFromPhotographs) {
  const OdString photograph = makeTemporaryFile(L"photo") + L".jpg", path = makeTemporaryFile(L"page.pdf");
  Pixels picture(64, 48);
  for (int y = 0; y < 48; ++y)
    for (int x = 0; x < 64; ++x) picture.at(x, y) = 0xFF000000 | uint32_t((x * 37 + y * 91) % 64 * 0x30201);
  std::string bytes, part, page;
  ASSERT_TRUE(saveImage(photograph, picture) && readFile(photograph, bytes));
  bytes.insert(2, std::string("\xFF\xE1\0\x0ESecretPlace\0\xFF\xFE\0\x08Secret", 26));
  bytes += "SecretEnd";
  ASSERT_TRUE(writeFile(photograph, bytes));
  Pixels whole, half;
  ImageInfo info;
  ASSERT_TRUE(loadImage(photograph, whole, info));
  const auto read = withJpegFile(Pixels(whole), bytes);
  const auto canvas = Canvas::pdf(nativePath(path), 64, 48);
  canvas->image(read, {0, 48}, {64, 0}, {0, -48});
  ASSERT_TRUE(canvas->finish() && readFile(path, page));
  EXPECT_NE(page.find(bytes.substr(bytes.find("\xFF\xDB"), 500)), page.npos) << "as it was otherwise";
  EXPECT_EQ(page.find("Secret"), page.npos);

  PixelRuns left;
  for (int y = 0; y < 48; ++y) left.push_back({y, 0, 30});
  ASSERT_TRUE(writeFile(photograph, partOfJpeg(jpegOf(read)->bytes, left)) && loadImage(photograph, half, info));
  for (int y = 0; y < 48; ++y) {
    EXPECT_TRUE(std::equal(&whole.at(0, y), &whole.at(30, y), &half.at(0, y))) << y;
    EXPECT_EQ(half.at(50, y / 16 * 16 + 8), half.at(63, y / 16 * 16 + 8)) << "plain";
  }
  removeFile(path), removeFile(photograph);
}
