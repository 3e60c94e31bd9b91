// What drawables draw, without a drawing: hidden faces, recordings, extents.
#include <gtest/gtest.h>

#include "core/path.h"
#include "geometry/nurbs3d.h"
#include "graphics/depth_canvas.h"
#include "graphics/drawn_extents.h"
#include "graphics/image_file.h"
#include "graphics/installed_fonts.h"
#include "graphics/page_file.h"
#include "graphics/recording.h"
#include "graphics/reduced_picture.h"
#include "graphics/renderer.h"
#include "graphics/text_style.h"
#include "graphics/view.h"
#include "images/background_loading.h"
#include "runner/memory_limit.h"

namespace {
using Draw = std::function<void(OdGiWorldDraw&)>;
// Lets a test hand over a lambda wherever a drawable is wanted. The lambda itself is kept, but
// what it captures by reference has to outlive the drawing.
struct Drawable final : OdGiDrawable {
  explicit Drawable(Draw draw) : draw(std::move(draw)) {}
  bool subWorldDraw(OdGiWorldDraw* to) const override {
    draw(*to);
    return true;
  }
  Draw draw;
};

OdGsView view() {  // one pixel for each unit, the origin in the lower left corner
  OdGsView made;
  made.setSize(100, 100);
  made.setView({50, 50, 1}, {50, 50, 0}, {0, 1, 0}, 100, 100);
  return made;
}
// Draws on opaque black and returns the pixels. Their rows run from the top while the view's y
// runs upwards, so view height y is found in row 99 - y: a line at 50.5 shows in row 49.
Pixels picture(const OdGiDrawable& drawable, OdGsView::RenderMode mode = OdGsView::k2DOptimized) {
  Pixels pixels(100, 100, 0xFF000000);
  OdGsView from = view();
  from.setMode(mode);
  Canvas canvas(pixels);
  Renderer renderer(canvas, from, {});
  DepthCanvas depths(pixels);
  // Relies on the order of the render modes: those from kHiddenLine on get a depth canvas, and the
  // earlier ones draw without one, so that nothing hides anything there.
  if (mode >= OdGsView::kHiddenLine) renderer.depths = &depths;
  renderer.draw(&drawable);
  canvas.finish();
  return pixels;
}
// Like picture(), but led by a face style instead of a mode, and with a depth canvas whatever the
// style. Both canvases are made over the same pixels, and the depths are finished first.
Pixels shown(const Drawable& drawable, const FaceStyle& style) {
  Pixels pixels(100, 100, 0xFF000000);
  OdGsView from = view();
  from.faces = style;
  Canvas canvas(pixels);
  Renderer renderer(canvas, from, {});
  DepthCanvas depths(pixels);
  // Opaque blue is used by none of the faces, so a test can find the lines of intersection by
  // counting this color.
  if (style.intersections) depths.showIntersections({0xFF0000FF, style.intersections->dashes});
  renderer.depths = &depths;
  renderer.draw(&drawable);
  depths.finish();
  canvas.finish();
  return pixels;
}
// The corners run counterclockwise as seen from above, where the view looks from. A face list
// starts with the number of its corners, followed by their indices. Of the color numbers, 1 shows
// as red and 3 as green.
void square(OdGiWorldDraw& draw, int color, double low, double high, double z) {
  const OdGePoint3d corners[] = {{low, low, z}, {high, low, z}, {high, high, z}, {low, high, z}};
  const int face[] = {4, 0, 1, 2, 3};
  draw.subEntityTraits().setColor(color);
  draw.geometry().shell(corners, face);
}
}  // namespace

TEST(Drawing, NearFacesHideFarOnes) {
  // The squares overlap from 40.5 to 60.5. As the near one is drawn first, painting in the order
  // of the calls would leave green on top at (50, 50); it takes depths to get red there.
  const Drawable two([](OdGiWorldDraw& draw) {
    square(draw, 1, 20.5, 60.5, 5);  // the nearer one first
    square(draw, 3, 40.5, 80.5, 0);
  });
  auto at = [&](OdGsView::RenderMode mode, int x, int y) { return picture(two, mode).at(x, 99 - y) & 0xFFFFFF; };
  EXPECT_EQ(at(OdGsView::kFlatShaded, 50, 50), 0xFF0000u);
  EXPECT_EQ(at(OdGsView::kFlatShaded, 70, 70), 0x00FF00u);
  EXPECT_EQ(at(OdGsView::kHiddenLine, 50, 40), 0u);  // the far edge behind the near face
  // The same lower edge of the green square, but at x = 70 the red one, which ends at 60.5, no
  // longer covers it.
  EXPECT_EQ(at(OdGsView::kHiddenLine, 70, 40), 0x00FF00u);
  EXPECT_EQ(at(OdGsView::kWireframe, 50, 40), 0x00FF00u);
}

TEST(Drawing, LinesOfATransparentObjectDontAddUp) {
  const Drawable cross([](OdGiWorldDraw& draw) {
    draw.subEntityTraits().setColor(1);
    draw.subEntityTraits().setTransparency(OdCmTransparency::fromPercent(50));
    for (int i = 0; i < 3; ++i) {
      const OdGePoint3d ends[] = {{10.5, 50.5, 0}, {90.5, 50.5, 0}};
      draw.geometry().polyline(ends);
    }
  });
  // One line at 50 percent over black gives about 127. If the three added up, only an eighth of
  // the ground would be left and red would reach about 223.
  EXPECT_NEAR(picture(cross).at(50, 49) >> 16 & 255, 127, 2);
}

TEST(Drawing, WhatFilesMakeWhollyTransparentShowsAsFarAsUsersCanFadeIt) {
  const Drawable line([](OdGiWorldDraw& draw) {
    draw.subEntityTraits().setColor(1);
    // The type byte says that the low byte holds the alpha, and that one is 0: wholly transparent.
    draw.subEntityTraits().setTransparency(OdCmTransparency(uint32_t(OdCmTransparency::kByAlpha) << 24));
    const OdGePoint3d ends[] = {{10.5, 50.5, 0}, {90.5, 50.5, 0}};
    draw.geometry().polyline(ends);
    OdGiArea room;  // it has its outline
    room.loops = {{{10, 10, 0}, {90, 10, 0}, {90, 40, 0}, {10, 40, 0}}};
    draw.geometry().area(room);
  });
  const Pixels shown = picture(line);
  // 25 of 255 is about a tenth: the line is drawn as if it were 90 percent transparent, not left
  // out.
  EXPECT_NEAR(shown.at(50, 49) >> 16 & 255, 25, 2);
  // Row 75 is view height 24, inside the room. Its fill, unlike the line, stays invisible.
  EXPECT_EQ(shown.at(50, 75) >> 16 & 255, 0);

  const Drawable body([](OdGiWorldDraw& draw) {
    draw.subEntityTraits().setTransparency(OdCmTransparency(uint32_t(OdCmTransparency::kByAlpha) << 24));
    square(draw, 1, 20.5, 60.5, 5);
  });
  // Row 79 is view height 20, where the lower side of the square at 20.5 would show.
  EXPECT_EQ(picture(body, OdGsView::kHiddenLine).at(40, 79) >> 16 & 255, 0);  // its edge
}

// A file may enlarge anything as far as it likes.
TEST(Drawing, WhatReachesFarBeyondAPictureShowsThere) {
  // 1e300 fits into a double but not into a float or an integer, and its square overflows to
  // infinity, so coordinates have to be cut to the picture before such steps.
  for (const double far : {1e9, 1e300}) {
    Pixels pixels(20, 20, 0xFF000000);
    Canvas canvas(pixels);
    canvas.setColor(0xFFFF0000);
    const OdGePoint2dArray area{{-far, -far}, {10, -far}, {10, far}, {-far, far}};
    const OdGePoint2d line[] = {{far, 5.5}, {-far, 5.5}};
    canvas.fill({&area, 1});
    canvas.line(line, 1);
    canvas.finish();
    // The fill ends at x = 10, so in row 15 column 5 is red and column 15 keeps the ground.
    EXPECT_EQ(pixels.at(5, 15), 0xFFFF0000) << far;
    EXPECT_EQ(pixels.at(15, 15), 0xFF000000) << far;
    // Beyond, numbers can't tell where a line runs.
    if (far < 1e12) {
      // Column 15 lies outside the fill, so only the line along y = 5.5 can have made this pixel
      // red.
      EXPECT_EQ(pixels.at(15, 5), 0xFFFF0000);
    }
  }
}

TEST(Drawing, GradientsTurnWithTheirBlock) {
  const Drawable turned([](OdGiWorldDraw& draw) {
    OdGiArea area;
    area.loops = {{{10, -90, 0}, {90, -90, 0}, {90, -10, 0}, {10, -10, 0}}};
    area.gradient = {L"LINEAR", 0, 0, {{0, OdCmEntityColor(255, 0, 0)}, {1, OdCmEntityColor(0, 0, 255)}}};
    // The quarter turn takes (x, y) to (-y, x). The area's left side, x = 10, where the gradient
    // is red, becomes the lower side at y = 10, and the whole area lands within the view.
    draw.geometry().pushModelTransform(OdGeMatrix3d::rotation(OdaPI2, {0, 0, 1}));
    draw.geometry().area(area);
    draw.geometry().popModelTransform();
  });
  const Pixels pixels = picture(turned);
  const auto red = [&](int x, int y) { return int(pixels.at(x, 99 - y) >> 16 & 255); };
  EXPECT_GT(red(50, 15), 200);  // from below to above
  EXPECT_LT(red(50, 85), 55);
  // Both points are at the same height, so across the turned gradient the color must not change.
  EXPECT_NEAR(red(15, 50), red(85, 50), 3);
}

TEST(Drawing, FacesShowAsTheirStyleSays) {
  const Drawable two([](OdGiWorldDraw& draw) {
    square(draw, 3, 20.5, 80.5, 0);
    square(draw, 1, 40.5, 60.5, 5);
  });
  const auto middle = [&](const FaceStyle& style) { return shown(two, style).at(50, 50) & 0xFFFFFF; };
  FaceStyle style;
  EXPECT_EQ(middle(style), 0xFF0000u);
  style.alpha = 51;  // a fifth of the red one over a fifth of the green one
  // The green face leaves 51 of green on black. The red one adds 51 of red, 0x33, and lets four
  // fifths of the green through: about 40, which is 0x28.
  EXPECT_EQ(middle(style), 0x332800u);
  style.alpha = 255;
  // The one color replaces the colors that the faces bring along, here the red of the upper one.
  style.colors = FaceStyle::kOneColor;
  style.color = OdCmEntityColor(1, 2, 3);
  EXPECT_EQ(middle(style), 0x010203u);
}

// A slope runs through a level face at x = 50. Beyond its end the level one lies far below: that is no place to meet.
TEST(Drawing, TellsWhereFacesOfTwoObjectsMeet) {
  const Drawable level([](OdGiWorldDraw& draw) { square(draw, 3, 10.5, 90.5, 0); });
  const Drawable slope([](OdGiWorldDraw& draw) {
    // The height at x is x - 50.5, so the slope passes through the level face in pixel column 50,
    // over the 60 rows from 20.5 to 80.5. At its right end it is 30 above the level face.
    const OdGePoint3d corners[] = {{20.5, 20.5, -30}, {80.5, 20.5, 30}, {80.5, 80.5, 30}, {20.5, 80.5, -30}};
    const int face[] = {4, 0, 1, 2, 3};
    draw.subEntityTraits().setColor(1);
    draw.geometry().shell(corners, face);
  });
  const Drawable both([&](OdGiWorldDraw& draw) {
    draw.geometry().draw(&level);
    draw.geometry().draw(&slope);
  });
  FaceStyle style;
  // Without edges the only lines left to draw are those where the faces meet.
  style.hasEdges = false;
  style.intersections.emplace();
  // Counts the blue pixels, and on the way fails for one that is more than a column away from x =
  // 50, such as at the ends of the slope, where depths jump but nothing meets.
  const auto blues = [&] {
    const Pixels picture = shown(both, style);
    for (int y = 0; y < 100; ++y)
      for (int x = 0; x < 100; ++x)
        EXPECT_TRUE(picture.at(x, y) != 0xFF0000FF || std::abs(x - 50) <= 1) << x << "," << y;
    return std::ranges::count(picture.argb, 0xFF0000FF);
  };
  EXPECT_NEAR(double(blues()), 60, 2);
  style.intersections->dashes = 3;  // dots
  // Dots leave out every other pixel, so about half of the 60 remain.
  EXPECT_NEAR(double(blues()), 30, 3);
}

// A letter with a hole, and a part that lies apart: also where faces hide what lies behind.
TEST(Drawing, AreasInShadedViewsHaveTheirHolesAndParts) {
  OdGiArea area;
  const auto square = [](double low, double high) {
    return OdGePoint3dArray{{low, 10, 0}, {high, 10, 0}, {high, high - low + 10, 0}, {low, high - low + 10, 0}};
  };
  // The outer square runs counterclockwise and its hole clockwise. Their windings cancel out to 0
  // in the hole, and two loops round it are an even number, so both fill rules have to leave it
  // open.
  area.loops = {
      square(10, 50), {{20, 20, 0}, {20, 40, 0}, {40, 40, 0}, {40, 20, 0}}, {{60, 60, 0}, {90, 60, 0}, {90, 90, 0}}};
  for (bool isNonZero : {false, true}) {
    area.isNonZero = isNonZero;
    const Drawable letter([&](OdGiWorldDraw& draw) {
      draw.subEntityTraits().setColor(3);
      draw.geometry().area(area);
    });
    const Pixels picture = shown(letter, {});
    const auto isFilled = [&](int x, int y) { return (picture.at(x, 99 - y) & 0xFFFFFF) != 0; };
    EXPECT_TRUE(isFilled(15, 30) && isFilled(85, 70));
    // The first point is in the hole. The second is within the bounds of the triangle but above
    // its slanted side, so filling the bounds would be noticed.
    EXPECT_FALSE(isFilled(30, 30) || isFilled(65, 80));
  }
}

// Two facets of a body, one below the other: wires show the edge where it turns away, when asked.
TEST(Drawing, WiresCanOutlineBodies) {
  // Both upper corners are at the same place in the view, so the facets cover each other. The
  // first runs counterclockwise and faces the viewer, the second faces away: their common edge, 80
  // long, is the outline.
  const Drawable fold([](OdGiWorldDraw& draw) {
    const OdGePoint3d corners[] = {{10.5, 50.5, 0}, {90.5, 50.5, 0}, {50.5, 90.5, 5}, {50.5, 90.5, -5}};
    const int faces[] = {3, 0, 1, 2, 3, 1, 0, 3};
    OdGiEdgeData hidden;
    // Three edges for each of the two facets, all invisible, so without outlining the wires have
    // nothing to show.
    hidden.visible.assign(6, 0);
    draw.geometry().shell(corners, faces, &hidden);
  });
  for (bool isOutlined : {false, true}) {
    Pixels pixels(100, 100, 0xFF000000);
    Canvas canvas(pixels);
    Renderer renderer(canvas, view(), {});
    renderer.outlinesBodies = isOutlined;
    renderer.draw(&fold);
    canvas.finish();
    EXPECT_NEAR(double(std::ranges::count(pixels.argb, 0xFFFFFFFF)), isOutlined ? 80 : 0, 2);
  }
}

// Two facets of a curved surface: the shades run on where they meet, unless each is to be seen.
TEST(Drawing, CurvedSurfacesAreSmooth) {
  // Both facets share the ridge at x = 50 and fall away from it by 12 over 40, to opposite sides,
  // so light meets them at different angles.
  const Drawable roof([](OdGiWorldDraw& draw) {
    const OdGePoint3d corners[] = {{10, 10, 0}, {50, 10, 12}, {90, 10, 0}, {90, 90, 0}, {50, 90, 12}, {10, 90, 0}};
    const int faces[] = {4, 0, 1, 4, 5, 4, 1, 2, 3, 4};
    draw.subEntityTraits().setColor(3);
    draw.geometry().shell(corners, faces);
  });
  FaceStyle style;
  style.hasEdges = false;
  // Compares green, the only channel in which this color is bright, two columns to either side of
  // the ridge. Smooth shading hardly differs there, while flat facets show a clear step.
  const auto step = [&] {
    const Pixels picture = shown(roof, style);
    return std::abs(int(picture.at(48, 50) >> 8 & 255) - int(picture.at(52, 50) >> 8 & 255));
  };
  EXPECT_LT(step(), 8);
  style.isSmooth = false;
  EXPECT_GT(step(), 20);
}

TEST(Drawing, InPerspectiveWhatIsNearerIsLargerUpToTheEye) {
  OdGsView from = view();
  from.lookFrom({50, 50, 100});
  EXPECT_TRUE(from.project({60, 50, 0})->isEqualTo({60, 50, 0}));
  // The eye is at height 100 and the plane z = 0 keeps its size. Halfway to the eye everything
  // doubles: 10 to the right of the middle becomes 20, and the depth 50 becomes 100.
  EXPECT_TRUE(from.project({60, 50, 50})->isEqualTo({70, 50, 100}));
  // The point lies behind the eye and has no place in the picture, so project() returns nothing;
  // callers have to check before they use the result.
  EXPECT_FALSE(from.project({60, 50, 150}));
  const ViewPrism sight = ViewPrism::all(from);
  const OdGePoint3d point(20, 30, 40);
  // worldOf() has to undo seen(), depth included.
  EXPECT_TRUE(sight.worldOf(sight.seen(point)).isEqualTo(point));
  // The line runs straight through the eye at z = 100. Only the part before it can be projected,
  // so it must arrive as a single piece cut at z = 99, with its far end untouched.
  const OdGePoint3d line[] = {{50, 50, -100}, {50, 50, 300}};
  int pieces = 0;
  sight.forEachPiece(line, [&](std::span<const OdGePoint3d> piece) {
    ++pieces;
    EXPECT_EQ(piece.front().z, -100);
    EXPECT_NEAR(piece.back().z, 99, 1e-9);
  });
  EXPECT_EQ(pieces, 1);
}

// The upper half of a picture is red, the lower one blue; a green face hangs before a corner of it, another one behind.
TEST(Drawing, FacesHidePicturesAndPicturesFaces) {
  const Drawable all([](OdGiWorldDraw& draw) {
    auto pixels = std::make_shared<Pixels>(1, 2, 0xFF0000FF);
    // Row 0 of the pixels is the upper one, though image() is given the lower left corner and a
    // vector that points up.
    pixels->at(0, 0) = 0xFFFF0000;
    // The near face comes first and the far one last, so the order of the calls alone would show
    // the wrong one on top in both cases.
    square(draw, 3, 20, 50, 10);
    draw.geometry().image({20, 20, 0}, {60, 0, 0}, {0, 60, 0}, pixels);
    square(draw, 3, 20, 90, -10);
  });
  const Pixels seen = picture(all, OdGsView::kFlatShaded);
  const auto at = [&](int x, int y) { return seen.at(x, 99 - y); };
  EXPECT_EQ(at(70, 70), 0xFFFF0000);
  EXPECT_EQ(at(70, 30), 0xFF0000FF);
  EXPECT_EQ(at(30, 30), 0xFF00FF00);
  // The picture ends at x = 80, so here the far face is in plain view.
  EXPECT_EQ(at(85, 50), 0xFF00FF00);
}

// Every fourth column of a picture is red, and each pixel shows four.
TEST(Drawing, ThinLinesOfPicturesShowAmongFaces) {
  const Drawable all([](OdGiWorldDraw& draw) {
    auto pixels = std::make_shared<Pixels>(240, 1, 0xFF000000);
    // The 240 columns are shown on 60 pixels. The mean of one red and three black columns is 255 /
    // 4, about 64 or 0x40; taking a single column for each pixel would give full red or black.
    for (int x = 0; x < pixels->width; x += 4) pixels->at(x, 0) = 0xFFFF0000;
    draw.geometry().image({20, 20, 0}, {60, 0, 0}, {0, 60, 0}, pixels);
  });
  const Pixels seen = picture(all, OdGsView::kFlatShaded);
  for (int x = 25; x < 75; ++x) EXPECT_EQ(seen.at(x, 50), 0xFF400000) << x;
}

TEST(Drawing, OutlinesLeaveOutWhatIsNoFace) {
  Pixels seen(40, 20, 0);
  DepthCanvas depths(seen);
  depths.outlineFaces(3, 0xFFFFFFFF);
  depths.picture({{5, 5, 0}, {15, 5, 0}, {15, 15, 0}, {5, 15, 0}}, true, [](double, double) { return 0xFFFF0000; });
  const OdGePoint3dArray arrowhead{{25, 5, 0}, {35, 5, 0}, {35, 15, 0}, {25, 15, 0}};
  depths.area({&arrowhead, 1}, 0xFFFF0000, false);
  depths.finish();
  // The picture and the area cover 10 by 10 pixels each. An outline painted over them would lower
  // this count as well as raise the one below.
  EXPECT_EQ(std::ranges::count(seen.argb, 0xFFFF0000), 200);
  EXPECT_EQ(std::ranges::count(seen.argb, 0xFFFFFFFF), 0);
}

TEST(Drawing, TwistedFacesDoNotHideTheLinesBetweenThem) {
  const Drawable strip([](OdGiWorldDraw& draw) {
    // Only one corner is raised, to 40, so neither face is flat. Their common edge from (50, 10)
    // to (50, 90) rises with it, and a face taken for a single plane could come to lie before that
    // edge.
    const OdGePoint3d corners[] = {{10, 10, 0}, {10, 90, 0}, {50, 10, 0}, {50, 90, 40}, {90, 10, 0}, {90, 90, 0}};
    const int faces[] = {4, 0, 2, 3, 1, 4, 4, 5, 3, 2};
    draw.geometry().shell(corners, faces);
  });
  const Pixels seen = picture(strip, OdGsView::kHiddenLine);
  for (int y = 15; y < 85; ++y) EXPECT_NE(seen.at(50, y) & 0xFFFFFF, 0u) << y;
}

TEST(Drawing, FoldedFacesShowAllTheirSides) {
  const Drawable fold([](OdGiWorldDraw& draw) {  // two sides cross in the view, one far before the other
    // The sides from the first corner to the second and from the third to the fourth are the
    // diagonals of the view. They cross at (50, 50), one of them 60 above the other.
    const OdGePoint3d corners[] = {{10, 10, 0}, {90, 90, 0}, {90, 10, 60}, {10, 90, 60}};
    const int faces[] = {4, 0, 1, 2, 3};
    draw.geometry().shell(corners, faces);
  });
  const Pixels seen = picture(fold, OdGsView::kHiddenLine);
  for (int x = 15; x < 85; ++x) {
    int lines = 0;
    for (int y = 0; y < 100; ++y) lines += (seen.at(x, y) & 0xFFFFFF) != 0;
    // Both diagonals have to show in each column. Only in the two middle ones may they fall on the
    // same pixel. The upright sides at 10 and 90 are outside the columns looked at.
    EXPECT_GE(lines, x == 49 || x == 50 ? 1 : 2) << x;
  }
}

TEST(Drawing, ThickCirclesHideTheFarHalfOfTheirBase) {
  const Drawable pillar([](OdGiWorldDraw& draw) {
    draw.subEntityTraits().setThickness(60);
    // The turn tilts the top of the pillar up in the view and towards the viewer. In column 50 the
    // base then spans heights 16 to 44, and the top begins at about 58, above the rows that are
    // counted. The rim at 16 is near; the one at 44 is behind the wall.
    draw.geometry().pushModelTransform(OdGeMatrix3d::translation({50, 30, 0}) *
                                       OdGeMatrix3d::rotation(-OdaPI / 4, OdGeVector3d::kXAxis));
    draw.geometry().circle({0, 0, 0}, 20, OdGeVector3d::kZAxis);
    draw.geometry().popModelTransform();
  });
  const Pixels seen = picture(pillar, OdGsView::kHiddenLine);
  int lines = 0;
  for (int y = 0; y < 50; ++y) lines += (seen.at(50, 99 - y) & 0xFFFFFF) != 0;
  EXPECT_EQ(lines, 1);  // the near half
}

TEST(Drawing, RecordingLooksTheSame) {
  // Mixes what a recording has to keep apart: a transform that ends, two kinds of color, text, a
  // picture, and a line without end.
  const Drawable all([](OdGiWorldDraw& draw) {
    OdGiSubEntityTraits& traits = draw.subEntityTraits();
    traits.setColor(4);
    draw.geometry().pushModelTransform(OdGeMatrix3d::scaling(2));
    draw.geometry().circle({20, 20, 0}, 10, OdGeVector3d::kZAxis);
    draw.geometry().popModelTransform();
    traits.setTrueColor(OdCmEntityColor(200, 100, 50));
    const OdGePoint3d triangle[] = {{60, 10, 0}, {90, 10, 0}, {90, 30, 0}};
    draw.geometry().polygon(triangle);
    OdGiTextStyle style;
    style.setFont(L"DejaVu Sans", true, false);
    style.textSize = 20;
    draw.geometry().text({10, 70, 0}, OdGeVector3d::kZAxis, OdGeVector3d::kXAxis, L"Öab", false, style);
    draw.geometry().image({70, 60, 0}, {20, 0, 0}, {0, 20, 0}, std::make_shared<Pixels>(2, 2, 0xFF00FF00));
    draw.geometry().xline({0, 55, 0}, {1, 55, 0});
  });
  // A recording is itself a drawable, so picture() draws it the same way as the original. Nothing
  // is tolerated: one different pixel fails.
  const Recording recording(all, view());
  EXPECT_EQ(picture(all).argb, picture(recording).argb);
}

TEST(Drawing, ExtentsAreExact) {
  const Drawable arc([](OdGiWorldDraw& draw) {
    draw.geometry().pushModelTransform(OdGeMatrix3d::translation({10, 0, 0}));
    draw.subEntityTraits().setThickness(3);
    // Half a circle of radius 5 round (10, 0), which spans x from 5 to 15 and y from 0 to 5; the
    // thickness adds z up to 3. A box round a chain of chords could miss the top of the arc by
    // more than the 1e-12 allowed.
    draw.geometry().circularArc({0, 0, 0}, 5, OdGeVector3d::kZAxis, {1, 0, 0}, OdaPI);
    draw.geometry().popModelTransform();
  });
  const OdGeExtents3d box = drawnExtents(arc);
  EXPECT_TRUE(box.minPoint.isEqualTo({5, 0, 0}, OdGeTol(1e-12)));
  EXPECT_TRUE(box.maxPoint.isEqualTo({15, 5, 3}, OdGeTol(1e-12)));
  // A ray has no end, so there is no box to give, and callers have to ask isValid() first.
  EXPECT_FALSE(drawnExtents(Drawable([](OdGiWorldDraw& draw) { draw.geometry().ray({}, {1, 0, 0}); })).isValid());
}

// Kerbs of some centimetres in a site of a kilometre.
TEST(Drawing, WideLinesThinnerThanAPixelShowAsLines) {
  const auto drawn = [](double width, OdGsView::RenderMode mode) {
    return picture(Drawable([width](OdGiWorldDraw& draw) {
                     OdGiPolyline kerb;
                     // The first part is straight and the second, with a bulge, is an arc, so both
                     // ways of drawing a width are tried.
                     kerb.vertices = {{{10, 10}, 0, width, width}, {{60, 25}, 0.5, width, width}, {{80, 90}}};
                     draw.geometry().pline(kerb);
                   }),
                   mode)
        .argb;
  };
  for (const auto mode : {OdGsView::k2DOptimized, OdGsView::kHiddenLine}) {
    // One unit is one pixel here, so both widths are below a pixel and have to give the very
    // picture of width 0. A width of 2 must not.
    for (const double width : {0.001, 0.9}) EXPECT_EQ(drawn(width, mode), drawn(0, mode)) << width;
    EXPECT_NE(drawn(2, mode), drawn(0, mode));
  }
}

TEST(Drawing, WideLinesFillTheirBends) {
  const auto disc = [](double bulge) {  // a ring wider than its radius
    return Drawable([bulge](OdGiWorldDraw& draw) {
      OdGiPolyline ring;
      ring.closed = true;
      // Two half circles make a ring of radius 5 round (50, 50). The width reaches 15 to each
      // side: out to 20, and inwards past the center, so no hole may remain. The sign of the bulge
      // tells which way round it runs.
      ring.vertices = {{{45, 50}, bulge, 30, 30}, {{55, 50}, bulge, 30, 30}};
      draw.geometry().pline(ring);
    });
  };
  for (double bulge : {1.0, -1.0}) {
    const Pixels shown = picture(disc(bulge));
    for (int x = 0; x < 100; ++x) {
      // Row 49 has its middle at height 50.5, half a unit off the center. The result is positive
      // inside the disc of radius 20.
      const double fromRim = 20 - std::hypot(x + 0.5 - 50, 0.5);
      // Pixels near the rim are partly covered and could count as either.
      if (std::abs(fromRim) < 1.5) continue;
      EXPECT_EQ((shown.at(x, 49) & 0xFFFFFF) != 0, fromRim > 0) << x << " " << bulge;
    }
  }
}

TEST(Drawing, PagesAreFiles) {
  const Drawable line([](OdGiWorldDraw& draw) { square(draw, 1, 20, 60, 0); });
  const std::string path = nativePath(makeTemporaryFile(L"page"));
  for (bool isPdf : {true, false}) {
    auto canvas = isPdf ? Canvas::pdf(path, 100, 100) : Canvas::eps(path, 100, 100);
    const OdGsView from = view();
    Renderer(*canvas, from, {}).draw(&line);
    EXPECT_TRUE(canvas->finish());
    std::string bytes;
    readFile(visiblePath(path), bytes);
    EXPECT_TRUE(bytes.starts_with(isPdf ? "%PDF" : "%!PS")) << bytes.substr(0, 20);
  }
  removeFile(visiblePath(path));
  // A file that can't be made is not reported when the canvas is created but by finish(), so its
  // result has to be looked at.
  EXPECT_FALSE(Canvas::pdf("/no/such/folder/x.pdf", 100, 100)->finish());
  EXPECT_FALSE(Canvas::eps("/no/such/folder/x.eps", 100, 100)->finish());
}

TEST(Drawing, LargePicturesAreReducedToTheMeanOfTheirPixels) {
  auto large = std::make_shared<Pixels>(2050, 1030, 0xFF000000);
  // Every other column stays opaque black. On the left the mean with 0xFFFF8000 is 0xFF804000; on
  // the right the mean with 0x80008000 is 0xC0004000, alpha being averaged like the colors.
  for (int y = 0; y < large->height; ++y)
    for (int x = 0; x < large->width; x += 2) large->at(x, y) = x < 1024 ? 0xFFFF8000 : 0x80008000;
  // A reduction by less than 2 gives back the same picture, not a copy.
  EXPECT_EQ(reducedPicture(large, 1.9), large);
  const auto reduced = reducedPicture(large, 4.5);
  // For 4.5 the picture is reduced by 4, and 2050 / 4 is cut to 512. Asking for 4 below therefore
  // finds the same picture again.
  EXPECT_EQ(reduced->width, 512);
  EXPECT_EQ(reduced->at(10, 10), 0xFF804000);
  EXPECT_EQ(reduced->at(500, 200), 0xC0004000);
  EXPECT_EQ(reducedPicture(large, 4), reduced) << "made once";
}

TEST(Drawing, LinesAlongTheEdgeOfAClipShowWhereverItLies) {
  for (double at : {10.0, 10.3, 10.7}) {
    Pixels pixels(40, 40, 0xFF000000);
    Canvas canvas(pixels);
    const double end = at + 20;
    const OdGePoint2dArray window{{at, at}, {end, at}, {end, end}, {at, end}};
    canvas.pushClip({&window, 1});
    canvas.setColor(0xFFFFFFFF);
    // The line runs exactly on the border of the clip, so half of its width is outside. The pixels
    // at 10 and 30 still have to be fully white, wherever within them the border lies.
    canvas.line(OdGePoint2dArray{{at, at}, {end, at}, {end, end}, {at, end}, {at, at}}, 1);
    canvas.popClip();
    canvas.finish();
    for (const auto& [x, y] : {std::pair(10, 20), {30, 20}, {20, 10}, {20, 30}})
      EXPECT_EQ(pixels.at(x, y), 0xFFFFFFFF) << at << ": " << x << "," << y;
  }
}

// One of many corners is drawn as a mask, on a layer of its own.
TEST(Drawing, ClipsShowTheSameHoweverManyCornersTheyHave) {
  const auto drawn = [](size_t parts) {
    Pixels pixels(200, 200, 0xFFFFFFFF);
    Canvas canvas(pixels);
    const OdGePoint2dArray corners{{100, 20}, {180, 100}, {100, 180}, {20, 100}},
        window{{0, 0}, {200, 0}, {200, 90}, {0, 90}};
    OdGePoint2dArray outline;
    // Divides each side of the diamond into equal parts without changing its shape. With 1000
    // parts, corner 2500 lies halfway along the third side.
    for (size_t i = 0; i < 4 * parts; ++i)
      outline.push_back(lerp(corners[i / parts], corners[(i / parts + 1) % 4], double(i % parts) / double(parts)));
    // First what is inside the diamond, then what is outside, each within a second clip. Clips are
    // removed in the reverse order of adding them.
    for (const bool inverted : {false, true}) {
      canvas.pushClip({&outline, 1}, inverted);
      canvas.setColor(inverted ? 0x800000FF : 0xFFFF0000);
      canvas.pushClip({&window, 1});
      canvas.line(OdGePoint2dArray{{0, 50}, {200, 100}}, 40);
      canvas.popClip();
      canvas.popClip();
    }
    // Crosses the whole picture after both clips are gone, so a clip or layer left behind would
    // show.
    canvas.line(OdGePoint2dArray{{0, 150}, {200, 150}}, 5);
    canvas.finish();
    return pixels.argb;
  };
  const std::vector<uint32_t> plain = drawn(1), fine = drawn(1000);
  int different = 0;
  for (size_t i = 0; i < plain.size(); ++i)
    for (int shift : {0, 8, 16}) different += std::abs(int(plain[i] >> shift & 255) - int(fine[i] >> shift & 255)) > 64;
  EXPECT_EQ(different, 0);
}

// Where there are more edges than pixels they are counted, not put in order.
TEST(Drawing, AreasAndWideLinesShowTheSameHoweverOftenTheyRunRound) {
  const auto drawn = [](int rounds) {
    Pixels pixels(200, 200, 0xFFFFFFFF);
    Canvas canvas(pixels);
    const OdGePoint2dArray star{{100, 5}, {157, 181}, {7, 72}, {193, 73}, {43, 181}};
    OdGePoint2dArray outline;
    for (int i = 0; i < rounds; ++i) outline.insert(outline.end(), star.begin(), star.end());
    const Canvas::Stop stops[] = {{0, 0xFFFF0000}, {1, 0x400000FF}};
    canvas.fillGradient({&outline, 1}, {0, 0}, {200, 200}, 0, stops);
    // Swaps the axes and stretches: y from 5 to 181 becomes x from -280 to 424, in a picture 200
    // wide.
    for (OdGePoint2d& p : outline) p = OdGePoint2d(p.y * 4 - 300, p.x);  // beyond both sides
    canvas.setColor(0x8000FF00);
    canvas.fill({&outline, 1}, true);
    canvas.pushClip({&outline, 1}, true);
    canvas.line(OdGePoint2dArray{{0, 150}, {200, 170}}, 20);
    canvas.popClip();
    canvas.setColor(0x80FF0000);
    for (OdGePoint2d& p : outline) p = OdGePoint2d(p.x / 8 + 60, p.y);
    // A line isn't closed by itself, unlike a fill, so the first corner is repeated.
    outline.push_back(outline.front());
    canvas.line(outline, 9);
    canvas.finish();
    return pixels.argb;
  };
  // 2001 is odd, so the number of crossings stays odd or even as for one round, and a winding
  // other than 0 stays so. The half transparent line must not get darker either where it runs over
  // itself.
  const std::vector<uint32_t> once = drawn(1), often = drawn(2001);
  int most = 0;
  for (size_t i = 0; i < once.size(); ++i)
    for (int shift : {0, 8, 16, 24})
      most = std::max(most, std::abs(int(once[i] >> shift & 255) - int(often[i] >> shift & 255)));
  EXPECT_LE(most, 20);  // the library is as inexact along slanted edges
}

TEST(Drawing, PdfPagesShowWhatTheScreenShows) {
  const OdString path = makeTemporaryFile(L"page.pdf");
  Pixels onScreen(400, 400, 0xFFFFFFFF), onPage(400, 400);
  Canvas screen(onScreen);
  const auto page = Canvas::pdf(nativePath(path), 400, 400);
  const auto halves = std::make_shared<Pixels>(2, 2, 0xFF0000FF);
  halves->at(0, 0) = halves->at(1, 0) = 0x80008000;  // the upper half is half transparent
  const auto box = [](double left, double top, double size) {
    return OdGePoint2dArray{{left, top}, {left + size, top}, {left + size, top + size}, {left, top + size}};
  };
  const std::shared_ptr<const OdFont> font = similarFont(L"DejaVu Sans", false, false);
  const double em = 100;
  for (Canvas* canvas : {&screen, page.get()}) {
    canvas->setColor(0xFFFF0000);
    canvas->line(OdGePoint2dArray{{30, 30}, {150, 30}, {150, 60}}, 20);
    // A line of a single point has to show as a dot on both.
    canvas->line(OdGePoint2dArray{{30, 100}}, 30);
    const std::vector<OdGePoint2dArray> ring{box(200, 20, 80), box(220, 40, 40)};
    canvas->setColor(0x8000FF00);
    canvas->fill(ring);
    const OdGePoint2dArray window = box(30, 150, 60);
    // Inverted, the clip keeps the window free, so the box around it leaves a frame 10 wide.
    canvas->pushClip({&window, 1}, true);
    canvas->setColor(0xFF0000FF);
    const OdGePoint2dArray around = box(20, 140, 80), shaded = box(300, 20, 80);
    canvas->fill({&around, 1});
    canvas->popClip();
    // The stops are given in falling order on purpose: both canvases have to cope with that.
    const Canvas::Stop stops[] = {{1, 0xFFFF0000}, {0, 0xFF0000FF}};
    canvas->fillGradient({&shaded, 1}, {300, 0}, {380, 0}, 0, stops);
    // Rows of a canvas run downwards, so the vector to the top of a picture has a negative y.
    canvas->image(halves, {150, 230}, {80, 0}, {0, -80});
    const OdGePoint2dArray triangle{{250, 250}, {390, 250}, {250, 390}}, beyond = box(280, 180, 300);
    canvas->pushClip({&triangle, 1});
    canvas->image(halves, {230, 320}, {120, 0}, {0, -60});
    canvas->setColor(0x80FF0000);
    // The line and the box after it reach beyond the page as well as the clip.
    canvas->line(OdGePoint2dArray{{-50, 200}, {330, 330}, {330, 230}, {270, 600}}, 12);
    canvas->fill({&beyond, 1});
    canvas->popClip();
    canvas->setColor(0xFF000000);
    const Canvas::Letter word[] = {{U'A', {30, 350}}, {U'V', {130, 350}}, {U'A', {200, 350}}};
    EXPECT_TRUE(canvas->letters(font, word, {em, 0}, {0, -em}));
    EXPECT_TRUE(canvas->finish());
  }
  const auto file = openPages(pdfReader, path);
  ASSERT_TRUE(file && file->draw(0, {}, onPage));
  int different = 0;
  for (size_t i = 0; i < onScreen.argb.size(); ++i) {
    const uint32_t paper = onPage.argb[i], behind = 255 - (paper >> 24);  // it shines through
    for (int shift : {0, 8, 16}) {
      // The page has no ground of its own, so white is added where it is transparent: an untouched
      // pixel, 0, gives 255 as on the screen.
      const int here = int((paper >> shift & 255) + behind), there = int(onScreen.argb[i] >> shift & 255);
      // Letters and edges are smoothed differently, hence the wide tolerance. Only the first four
      // differences are printed.
      if (std::abs(here - there) > 48 && ++different < 5)
        ADD_FAILURE() << i % 400 << "," << i / 400 << ": " << std::hex << paper << " " << onScreen.argb[i];
    }
  }
  removeFile(path);
}

TEST(Drawing, PdfPagesOnDarkGroundShowThinLinesInFullAndPhotographsAsTheyAre) {
  const OdString path = makeTemporaryFile(L"page.pdf");
  const auto page = Canvas::pdf(nativePath(path), 1000, 1000);
  page->setColor(0xFF000000);
  page->line(OdGePoint2dArray{{100, 505}, {900, 505}}, 0.1);
  page->image(std::make_shared<Pixels>(8, 8, 0xFF402010), {100, 400}, {300, 0}, {0, -300});
  ASSERT_TRUE(page->finish());
  const auto file = openPages(pdfReader, path);
  const auto overview = [&] { return file->begin(0, {}, 100, 100, {.thinnestLine = 1, .isForDark = true}); };
  // Both drawings are begun before either is taken, and they are taken in reverse order, so they
  // must not share their state.
  const auto one = overview(), other = overview();  // both at once
  for (PageBeingDrawn* drawn : {other.get(), one.get()}) {
    Pixels pixels(100, 100);
    ASSERT_TRUE(drawn->take(pixels));
    // At a tenth of its size the line would be a hundredth of a pixel wide. The thinnest line of 1
    // makes it a full pixel, and for dark ground its black turns white, while the photograph keeps
    // its color.
    EXPECT_EQ(pixels.at(50, 50), 0xFFFFFFFF);
    EXPECT_EQ(pixels.at(50, 52), 0u);
    EXPECT_EQ(pixels.at(25, 25), 0xFF402010);
  }
  // The quarters on the left. The line is just below the upper one.
  Pixels part(100, 100);
  // With two columns and rows the whole page would be 200 pixels wide, so a pixel shows 5 units.
  // The line at 505 falls on 101, which is row 1 of the lower quarter.
  PageLook quarter{.thinnestLine = 1, .isForDark = true, .columns = 2, .rows = 2};
  ASSERT_TRUE(file->draw(0, {}, part, quarter));
  EXPECT_EQ(part.at(50, 50), 0xFF402010);
  EXPECT_EQ(part.at(50, 99), 0u);
  quarter.row = 1;
  ASSERT_TRUE(file->draw(0, {}, part, quarter));
  EXPECT_EQ(part.at(50, 1), 0xFFFFFFFF);
  removeFile(path);
}

// Large pages consist of several images, which may be faded.
TEST(Drawing, TranslucentImagesSideBySideLeaveNoSeam) {
  Pixels picture(20, 10, 0xFFFFFFFF);
  Canvas canvas(picture);
  const auto half = std::make_shared<Pixels>(4, 4, 0x80000000);
  canvas.image(half, {0, 10}, {9.4, 0}, {0, -10});
  // The pictures meet within pixel 9. Smoothed one by one they would darken it by 0.4 and 0.6 of a
  // half, letting 0.8 * 0.7 = 0.56 of the white through instead of 0.5: a light seam.
  canvas.image(half, {9.4, 10}, {10.6, 0}, {0, -10});
  canvas.finish();
  EXPECT_EQ(std::ranges::count(picture.argb, picture.at(2, 2)), 200);
  // Equal pixels alone would also be found if nothing had been drawn.
  EXPECT_NE(picture.at(2, 2), 0xFFFFFFFF);
}

TEST(Drawing, PdfFilesHoldAPhotographOnceAndAsItWas) {
  const OdString photograph = makeTemporaryFile(L"photo") + L".jpg", path = makeTemporaryFile(L"page.pdf");
  ASSERT_TRUE(saveImage(photograph, Pixels(64, 48, 0xFF402010)));
  std::string bytes, file;
  ASSERT_TRUE(readFile(photograph, bytes));
  const auto picture = readPicture(photograph).pixels;
  const auto page = Canvas::pdf(nativePath(path), 100, 100);
  // Both pages are given the same pixels object, by which the file can tell that it is the same
  // photograph.
  page->image(picture, {0, 100}, {50, 0}, {0, -50});
  page->nextPage(100, 100);
  page->image(picture, {0, 100}, {100, 0}, {0, -100});
  ASSERT_TRUE(page->finish() && readFile(path, file));
  // FF DB starts the quantization tables of a JPEG; from there on the bytes have to reappear
  // unchanged.
  bytes.erase(0, bytes.find("\xFF\xDB"));  // behind remarks
  // Finding the bytes shows that the photograph was not compressed again, and not finding them a
  // second time that the two pages share it.
  const size_t at = file.find(bytes);
  EXPECT_NE(at, file.npos);
  EXPECT_EQ(file.find(bytes, at + 1), file.npos);
  Pixels seen(10, 10);
  // Pages are counted from 0: this is the second one, which the photograph fills.
  ASSERT_TRUE(openPages(pdfReader, path)->draw(1, {}, seen));
  EXPECT_NEAR(int(seen.at(5, 5) >> 16 & 255), 0x40, 3);
  EXPECT_FALSE(jpegOf(std::make_shared<const Pixels>(*picture))) << "a copy may be changed";
  removeFile(path);
  removeFile(photograph);
}

TEST(Drawing, CurvesFarLargerThanTheViewStayQuick) {
  // Counts the points of the lines that a curve is broken into, without drawing anything.
  struct Points final : OdGiBaseVectorizer {
    using OdGiBaseVectorizer::OdGiBaseVectorizer;
    size_t count = 0;
    void lineOut(std::span<const OdGePoint3d> points, bool) override { count += points.size(); }
    void fillOut(std::span<const OdGePoint3dArray>, const Fill&) override {}
  };
  OdGsView view;  // one unit high
  Points drawn(view);
  const double far = 1e7;
  // Four knots at each end and four control points make this a single cubic piece, ten million
  // times as large as the view.
  drawn.nurbs(OdGeNurbCurve3d(3, OdGeKnotVector({0, 0, 0, 0, 1, 1, 1, 1}),
                              {{0, 0, 0}, {0, far, 0}, {far, far, 0}, {far, 0, 0}}));
  // The lower bound makes sure that the curve isn't skipped or drawn too coarsely, the upper one
  // that its parts far outside the view aren't divided as finely as visible ones.
  EXPECT_GT(drawn.count, 100u);
  EXPECT_LT(drawn.count, 5000u);
}
