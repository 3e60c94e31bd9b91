#include "solids/region.h"

#include <filesystem>

#include "annotation/hatch.h"
#include "database/filer.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "entities/solid.h"
#include "entities/spline.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/nurbs3d.h"
#include "tests/entities/drawing_test.h"

namespace {

struct Regions : DrawingTest {
  std::vector<std::unique_ptr<OdDbEntity>> sources;
  OdArray<std::unique_ptr<OdDbRegion>> made;

  template <class T>
  void source(T entity) {
    sources.push_back(std::make_unique<T>(std::move(entity)));
  }
  OdResult create() {
    OdArray<const OdDbEntity*> curves;
    for (const auto& entity : sources) curves.append(entity.get());
    made.clear();
    const OdResult result = OdDbRegion::createFromCurves(curves, made);
    sources.clear();
    return result;
  }
  OdDbRegion square(double x, double y, double size) {
    source(OdDbSolid({x, y, 0}, {x + size, y, 0}, {x, y + size, 0}, {x + size, y + size, 0}));
    EXPECT_EQ(create(), eOk);
    return *made.first();
  }
  OdDbRegion disc(double x, double y, double radius) {
    source(OdDbCircle({x, y, 0}, OdGeVector3d::kZAxis, radius));
    EXPECT_EQ(create(), eOk);
    return *made.first();
  }
};

double areaOf(const OdDbRegion& region) {
  double area = 0;
  region.getArea(area);
  return area;
}

TEST_F(Regions, AreMadeOfWhateverEnclosesAnArea) {
  // Lines in any order that overshoot, one of them named twice.
  source(OdDbLine({0, -1, 0}, {0, 5, 0}));
  source(OdDbLine({4, 6, 0}, {4, 0, 0}));
  source(OdDbLine({-1, 0, 0}, {4, 0, 0}));
  source(OdDbLine({0, 3, 0}, {9, 3, 0}));
  ASSERT_EQ(create(), eOk);
  ASSERT_EQ(made.length(), 1);
  EXPECT_NEAR(areaOf(*made[0]), 12, 1e-9);

  // One in the other: both, and nothing is cut out.
  source(OdDbCircle({0, 0, 0}, OdGeVector3d::kZAxis, 3));
  source(OdDbCircle({0, 0, 0}, OdGeVector3d::kZAxis, 1));
  ASSERT_EQ(create(), eOk);
  ASSERT_EQ(made.length(), 2);
  EXPECT_NEAR(areaOf(*made[0]), 9 * OdaPI, 1e-9);

  // Two arches, joined at a knot: these may lie as close together as they like.
  const std::pair<double, double> ends[]{{1, 2}, {1e-10, 2e-10}, {1e-10, 1}, {1, 1 + 1e-10}};
  for (const auto& [middle, end] : ends) {
    const OdGePoint3dArray points{{0, 0, 0}, {2, 6, 0}, {4, 6, 0}, {6, 0, 0}, {8, 6, 0}, {10, 6, 0}, {12, 0, 0}};
    source(OdDbSpline(
        OdGeNurbCurve3d(3, OdGeDoubleArray{0, 0, 0, 0, middle, middle, middle, end, end, end, end}, points)));
    source(OdDbLine({12, 0, 0}, {0, 0, 0}));
    ASSERT_EQ(create(), eOk);
    double area = 0;
    for (const auto& region : made) area += areaOf(*region);
    EXPECT_NEAR(area, 36, 1e-4) << middle << ' ' << end;
  }

  source(OdDbLine({0, 0, 0}, {4, 0, 0}));
  EXPECT_NE(create(), eOk);
  source(OdDbCircle({0, 0, 0}, OdGeVector3d::kZAxis, 3));
  source(OdDbCircle({0, 0, 1}, OdGeVector3d::kZAxis, 3));
  EXPECT_NE(create(), eOk) << "in two planes";
  EXPECT_TRUE(made.isEmpty());
}

TEST_F(Regions, AreCombined) {
  const double lens = 2 * OdaPI / 3 - std::sqrt(3) / 2;  // of two unit circles, each through the other's centre
  struct {
    const char* name;
    OdDbRegion a, b;
    OdDb::BoolOperType operation;
    double area;
    size_t loops;
  } cases[] = {
      {"circles united", disc(0, 0, 1), disc(1, 0, 1), OdDb::kBoolUnite, 2 * OdaPI - lens, 1},
      {"circles' lens", disc(0, 0, 1), disc(1, 0, 1), OdDb::kBoolIntersect, lens, 1},
      {"a hole", square(0, 0, 4), disc(2, 2, 1), OdDb::kBoolSubtract, 16 - OdaPI, 2},
      {"a hole that touches", square(0, 0, 4), disc(2, 1, 1), OdDb::kBoolSubtract, 16 - OdaPI, 2},
      {"apart", square(0, 0, 4), square(9, 9, 1), OdDb::kBoolUnite, 17, 2},
      {"side by side", square(0, 0, 4), square(4, 0, 4), OdDb::kBoolUnite, 32, 1},
      {"side by side, in common", square(0, 0, 4), square(4, 0, 4), OdDb::kBoolIntersect, 0, 0},
      {"a corner cut off", square(0, 0, 4), square(2, 2, 2), OdDb::kBoolSubtract, 12, 1},
      {"from itself", square(0, 0, 4), square(0, 0, 4), OdDb::kBoolSubtract, 0, 0},
      {"with itself", square(0, 0, 4), square(0, 0, 4), OdDb::kBoolUnite, 16, 1},
      {"at a corner", square(0, 0, 4), square(4, 4, 4), OdDb::kBoolUnite, 32, 2},
      {"cut in two", square(0, 0, 4), square(-1, 1, 2), OdDb::kBoolSubtract, 14, 1},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    ASSERT_EQ(c.a.booleanOper(c.operation, c.b), eOk);
    EXPECT_NEAR(areaOf(c.a), c.area, 1e-9);
    EXPECT_EQ(c.a.loops().size(), c.loops);
    EXPECT_TRUE(c.b.isNull());
  }
  OdDbRegion joined = square(0, 0, 4), next = square(4, 0, 4);
  joined.booleanOper(OdDb::kBoolUnite, next);
  EXPECT_EQ(joined.loops()[0].size(), 4u) << "no seam is left";
}

// 0.1 + 0.2 is not quite 0.3.
TEST_F(Regions, ShareEdgesInSpiteOfRounding) {
  for (double x : {0.3, 0.1 + 0.2}) {
    OdDbRegion low = square(x, 0, 4), high = square(0.1 + 0.2 - 4, 2, 4);
    ASSERT_EQ(low.booleanOper(OdDb::kBoolUnite, high), eOk);
    EXPECT_NEAR(areaOf(low), 32, 1e-9);
    EXPECT_EQ(low.loops().size(), 1u);
  }
}

TEST_F(Regions, TouchAtTheMiddleOfAnEdge) {
  OdDbRegion plate = square(0, 0, 8);
  source(OdDbSolid({4, 0, 0}, {5, 2, 0}, {3, 2, 0}, {3, 2, 0}));
  ASSERT_EQ(create(), eOk);
  ASSERT_EQ(plate.booleanOper(OdDb::kBoolSubtract, *made[0]), eOk);
  EXPECT_NEAR(areaOf(plate), 62, 1e-9);
}

TEST_F(Regions, KnowTheirMoments) {
  OdDbRegion plate = square(1, 0, 3), hole = square(2, 1, 1);
  plate.booleanOper(OdDb::kBoolSubtract, hole);
  OdDbRegion::AreaProperties p;
  ASSERT_EQ(plate.getAreaProp({0, 0, 0}, OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, p), eOk);
  EXPECT_NEAR(p.area, 8, 1e-9);
  EXPECT_NEAR(p.perimeter, 16, 1e-9);
  EXPECT_TRUE(p.centroid.isEqualTo({2.5, 1.5}, OdGeTol(1e-9)));
  EXPECT_NEAR(p.moments[0], 27 - 7.0 / 3, 1e-9);       // ∫y²
  EXPECT_NEAR(p.moments[1], 3 * 21 - 19.0 / 3, 1e-9);  // ∫x²
  EXPECT_NEAR(p.product, 8 * 2.5 * 1.5, 1e-9);
  EXPECT_NEAR(p.principalMoments[0], 27 / 4.0 - 1 / 12.0, 1e-9);
  EXPECT_TRUE(p.extentsHigh.isEqualTo({4, 3}));

  source(OdDbEllipse({5, 5, 0}, OdGeVector3d::kZAxis, OdGeVector3d(3, 3, 0), 0.5));
  ASSERT_EQ(create(), eOk);
  ASSERT_EQ(made[0]->getAreaProp({0, 0, 0}, OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, p), eOk);
  const double a = std::sqrt(18), b = a / 2;
  EXPECT_NEAR(p.principalMoments[0], OdaPI * a * b * b * b / 4, 1e-9);
  EXPECT_TRUE(p.principalAxes[0].isParallelTo({1, 1}, OdGeTol(1e-9)));
  EXPECT_NE(made[0]->getAreaProp({0, 0, 1}, OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, p), eOk) << "another plane";
}

TEST_F(Regions, AreStoredWithTheirCurves) {
  setWorkingDatabase(&drawing);
  OdDbRegion region = square(0, 0, 10), hole = disc(3, 3, 1);
  region.booleanOper(OdDb::kBoolSubtract, hole);
  source(OdDbEllipse({7, 7, 0}, OdGeVector3d::kZAxis, {2, 0, 0}, 0.5));
  ASSERT_EQ(create(), eOk);
  region.booleanOper(OdDb::kBoolSubtract, *made[0]);
  // Of two, joined by another program: the knot stands there as often as at the ends.
  source(OdDbSpline(
      OdGeNurbCurve3d(2, OdGeDoubleArray{0, 0, 0, 1, 1, 1, 2, 2, 2},
                      OdGePoint3dArray{{6, 1, 0}, {9, 1, 0}, {9, 2.5, 0}, {9, 2.5, 0}, {9, 4, 0}, {6, 1, 0}})));
  ASSERT_EQ(create(), eOk);
  region.booleanOper(OdDb::kBoolSubtract, *made[0]);
  ASSERT_EQ(region.loops().size(), 4u);
  region.transformBy(OdGeMatrix3d::rotation(1, OdGeVector3d(1, 2, 3), {1, 1, 1}));
  const double area = areaOf(region);
  add(std::make_unique<OdDbRegion>(region));
  // Other programs have holes run as they like.
  OdGePlane plane;
  region.getPlane(plane);
  std::vector<OdDbRegion::Loop> loops = region.loops();
  std::ranges::reverse(loops[1]);
  for (OdDbRegion::Edge& edge : loops[1]) {
    OdGeCurve3dPtr turned = edge->copy();
    turned->reverseParam();
    edge = std::move(turned);
  }
  add(OdDbRegion::fromLoops(plane, std::move(loops)));

  const std::string path = std::filesystem::temp_directory_path() / "regions.dxf";
  const std::pair<OdDb::DwgVersion, int> forms[] = {{OdDb::k2000, 16}, {OdDb::k2018, 16}, {OdDb::k2018, -1}};
  for (auto [version, precision] : forms) {
    ASSERT_EQ(drawing.dxfOut(fromUtf8(path), precision, version), eOk);
    EXPECT_EQ(std::system(("tests/solids/bodies.py " + path).c_str()), 0);
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(fromUtf8(path)), eOk);
    std::filesystem::remove(path);
    int found = 0;
    for (OdDbObjectId id : open<OdDbBlockTableRecord>(back.getModelSpaceId())->newIterator()) {
      const auto same = open<OdDbRegion>(id);
      ASSERT_TRUE(same);
      EXPECT_NEAR(areaOf(*same), area, 1e-6);
      EXPECT_EQ(same->loops().size(), 4u);
      ++found;
    }
    EXPECT_EQ(found, 2);
  }
}

TEST_F(Regions, ExplodeAndVanish) {
  OdDbRegion two = square(0, 0, 4), hole = disc(2, 2, 1), other = square(9, 9, 1);
  two.booleanOper(OdDb::kBoolSubtract, hole);
  OdDbRegion plate = two;
  two.booleanOper(OdDb::kBoolUnite, other);
  OdDbEntityArray pieces;
  ASSERT_EQ(two.explode(pieces), eOk);
  ASSERT_EQ(pieces.length(), 2);
  pieces.clear();
  ASSERT_EQ(plate.explode(pieces), eOk);
  EXPECT_EQ(pieces.length(), 5) << "four lines and a circle";

  const OdDbObjectId id = add(std::make_unique<OdDbRegion>(plate));
  OdDbRegion all = square(0, 0, 4);
  step([&] { open<OdDbRegion>(id, OdDb::kForWrite)->booleanOper(OdDb::kBoolSubtract, all); });
  EXPECT_FALSE(id.isResident()) << "nothing is left of it";
  drawing.undoSteps(1);
  EXPECT_NEAR(areaOf(*open<OdDbRegion>(id)), 16 - OdaPI, 1e-9);
}

TEST_F(Regions, AreWhatHatchesFill) {
  OdDbHatch hatch;
  hatch.appendLoop(OdDbHatch::kPolyline | OdDbHatch::kExternal, OdGePoint2dArray{{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {});
  hatch.appendLoop(OdDbHatch::kPolyline, OdGePoint2dArray{{1, 2}, {3, 2}}, OdGeDoubleArray{1, 1});
  std::unique_ptr<OdDbRegion> region;
  ASSERT_EQ(hatch.getRegionArea(region), eOk);
  EXPECT_NEAR(areaOf(*region), 16 - OdaPI, 1e-9);
}

// As many as make a window stand still when each is taken away by itself; half of them touch their neighbours.
TEST_F(Regions, OfHatchesTakeThousandsOfIslandsAtOnce) {
  constexpr int side = 100;
  OdDbHatch hatch;
  const auto add = [&](OdGePoint2d at, double size) {
    hatch.appendLoop(
        OdDbHatch::kPolyline,
        OdGePoint2dArray{at, at + OdGeVector2d(size, 0), at + OdGeVector2d(size, size), at + OdGeVector2d(0, size)},
        {});
  };
  const OdGePoint2d corner(3456000, 5412000);
  add(corner, 2 * side + 2);
  for (int i = 0; i < side * side; ++i)
    add(corner + OdGeVector2d(1 + 2 * (i % side), 1 + 2 * (i / side)), i % 2 ? 2 : 1);
  std::unique_ptr<OdDbRegion> region;
  ASSERT_EQ(hatch.getRegionArea(region), eOk);
  const double filled = 202.0 * 202 - side * side / 2 * (1 + 4);
  EXPECT_NEAR(areaOf(*region), filled, 1e-5);
  double area = 0;
  hatch.getArea(area);
  EXPECT_NEAR(area, filled, 1e-5);
}

TEST_F(Regions, OfHatchesAndTheirAreasAgree) {
  const OdGePoint2dArray round{{0, 0}, {9, 0}, {9, 9}, {0, 9}, {-5, 4}, {0, 0}};
  OdDbHatch hatch;
  OdDbHatch::Edges spline;
  spline.push_back(std::make_unique<OdGeNurbCurve2d>(2, OdGeKnotVector(OdGeDoubleArray{0, 0, 0, 1, 2, 3, 4, 4, 4}),
                                                     round, OdGeDoubleArray{}, false));
  ASSERT_EQ(hatch.appendLoop(OdDbHatch::kExternal, spline, {OdDbHatch::kSpline}), eOk);
  hatch.appendLoop(OdDbHatch::kPolyline, OdGePoint2dArray{{3, 4}, {5, 4}}, OdGeDoubleArray{1, 1});
  hatch.appendLoop(OdDbHatch::kPolyline, OdGePoint2dArray{{3.5, 4}, {4.5, 4}}, OdGeDoubleArray{1, 1});
  for (const auto style : {OdDbHatch::kNormal, OdDbHatch::kOuter, OdDbHatch::kIgnore}) {
    hatch.setHatchStyle(style);
    std::unique_ptr<OdDbRegion> region;
    double area = 0;
    ASSERT_EQ(hatch.getRegionArea(region), eOk);
    hatch.getArea(area);
    EXPECT_NEAR(areaOf(*region), area, 1e-8) << style;
  }
}

TEST_F(Regions, OfHatchesLeaveOutWhatCrossingLoopsLeaveEmpty) {
  const auto disc = [](double x) {
    return std::pair(OdGePoint2dArray{{x - 10, 0}, {x + 10, 0}}, OdGeDoubleArray{1, 1});
  };
  const double circle = 100 * OdaPI, lens = 200 * std::acos(0.5) - 50 * std::sqrt(3.0);
  OdGePoint2dArray star;
  for (int i = 0; i < 5; ++i) star.push_back({10 * std::sin(i * 0.8 * OdaPI), 10 * std::cos(i * 0.8 * OdaPI)});
  const double turn = OdaPI / 5, inner = 10 * std::cos(2 * turn) / std::cos(turn);  // to the corners between the tips
  const double tips = 5 * 10 * inner * std::sin(turn) - 2.5 * inner * inner * std::sin(2 * turn);
  const struct {
    std::vector<std::pair<OdGePoint2dArray, OdGeDoubleArray>> loops;
    OdDbHatch::Style style;
    double area;
  } cases[] = {
      {{disc(30), disc(40)}, OdDbHatch::kNormal, 2 * circle - 2 * lens},
      {{disc(30), disc(40)}, OdDbHatch::kOuter, 2 * circle - 2 * lens},
      {{disc(30), disc(40)}, OdDbHatch::kIgnore, 2 * circle - lens},
      {{disc(30), disc(50)}, OdDbHatch::kNormal, 2 * circle},  // they touch
      {{disc(30), disc(40), {{{0, -20}, {60, -20}, {60, 20}, {0, 20}}, {}}},
       OdDbHatch::kOuter,
       2400 - 2 * circle + lens},
      {{{{{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {}}, {{{4, 1}, {6, 1}, {6, 5}, {4, 5}}, {}}, {{{3, 4}, {4, 4}, {4, 2}}, {}}},
       OdDbHatch::kOuter,
       16 + 8 - 1},  // edges that lie on one another in part
      {{{star, {}}}, OdDbHatch::kNormal, tips},
      {{{star, {}}, {{{-1, 0}, {1, 0}}, {1, 1}}}, OdDbHatch::kNormal, tips + OdaPI},
      {{{{{0, 0}, {4, 4}, {4, 0}, {0, 4}}, {}}}, OdDbHatch::kIgnore, 8},
  };
  for (const auto& one : cases) {
    OdDbHatch hatch;
    hatch.setHatchStyle(one.style);
    for (const auto& [points, bulges] : one.loops) hatch.appendLoop(OdDbHatch::kPolyline, points, bulges);
    std::unique_ptr<OdDbRegion> region;
    double area = 0;
    ASSERT_EQ(hatch.getRegionArea(region), eOk);
    ASSERT_EQ(hatch.getArea(area), eOk);
    const auto number = &one - cases;
    EXPECT_NEAR(areaOf(*region), one.area, 1e-6) << number;
    EXPECT_NEAR(area, one.area, 1e-6) << number;
  }
}

TEST_F(Regions, SlowOfTanglesAreGivenUp) {
  OdDbHatch hatch;
  hatch.setHatchStyle(OdDbHatch::kOuter);
  for (const bool isUpright : {false, true}) {
    OdGePoint2dArray comb;
    for (int i = 0; i < 3000; ++i) {
      const double along = (i + 1) % 4 / 2 ? 1000 : 0, across = i / 2 * 0.5 + 1;
      comb.push_back(isUpright ? OdGePoint2d(across, along) : OdGePoint2d(along, across));
    }
    hatch.appendLoop(OdDbHatch::kPolyline, comb, {});
  }
  double area = 0;
  EXPECT_NE(hatch.getArea(area), eOk);
}

// Other programs leave such edges in their files.
TEST_F(Regions, OfHatchesPassOverEdgesWithoutLength) {
  OdDbHatch hatch;
  OdDbHatch::Edges edges;
  const OdGePoint2dArray corners{{0, 0}, {4, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}};
  for (int i = 0; i + 1 < corners.length(); ++i) {
    edges.push_back(std::make_unique<OdGeLineSeg2d>(corners[i], corners[i + 1]));
  }
  ASSERT_EQ(hatch.appendLoop(OdDbHatch::kExternal, edges, {1, 1, 1, 1, 1}), eOk);
  std::unique_ptr<OdDbRegion> region;
  ASSERT_EQ(hatch.getRegionArea(region), eOk);
  EXPECT_NEAR(areaOf(*region), 16, 1e-9);
}

// Whatever touches, overlaps or lies in something else, in one step as in many.
TEST_F(Regions, CoverAnAreaTogether) {
  std::vector<OdDbRegion> all{square(0, 0, 4), square(4, 0, 4), square(2, 2, 4),   square(0, 0, 4), disc(4, 4, 1),
                              disc(9, 0, 2),   disc(9, 0, 1),   square(20, 20, 1), disc(0, 8, 3),   square(-3, 5, 3)};
  OdDbRegion ring = disc(3, 3, 6), hole = disc(3, 3, 5);
  ring.booleanOper(OdDb::kBoolSubtract, hole);
  all.push_back(ring);
  std::vector<std::unique_ptr<OdDbRegion>> regions;
  OdDbRegion whole;
  for (OdDbRegion& region : all) {
    regions.push_back(std::make_unique<OdDbRegion>(region));
    whole.booleanOper(OdDb::kBoolUnite, region);
  }
  EXPECT_NEAR(unitedArea(regions).value(), areaOf(whole), 1e-6);
}

}  // namespace
