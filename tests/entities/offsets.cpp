// Parallel polylines: every corner rule, and what becomes of places that are too narrow.
#include "core/variables.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "geometry/curve3d.h"
#include "tests/entities/drawing_test.h"

namespace {
struct Case {
  const char* name;
  std::vector<OdGePoint2d> points;
  std::vector<double> bulges;
  bool closed;
  double dist;
  int corner;  // OFFSETGAPTYPE
  std::string expected;
};

std::unique_ptr<OdDbPolyline> polylineOf(const Case& c) {
  auto polyline = std::make_unique<OdDbPolyline>();
  for (const OdGePoint2d& point : c.points) polyline->addVertexAt(polyline->numVerts(), point);
  for (size_t i = 0; i < c.bulges.size(); ++i) polyline->setBulgeAt(int(i), c.bulges[i]);
  polyline->setClosed(c.closed);
  return polyline;
}
const std::vector<OdGePoint2d> square{{0, 0}, {10, 0}, {10, 10}, {0, 10}};
}  // namespace

TEST(Offsets, Polylines) {
  const Case cases[] = {
      {"bend outwards", {{0, 0}, {10, 0}, {10, 10}}, {}, false, 1, 0, "poly 0,-1 11,-1 11,10"},
      {"bend inwards", {{0, 0}, {10, 0}, {10, 10}}, {}, false, -1, 0, "poly 0,1 9,1 9,10"},
      {"rounded", {{0, 0}, {10, 0}, {10, 10}}, {}, false, 1, 1, "poly 0,-1 10,-1 b0.4142 11,0 11,10"},
      {"chamfered", {{0, 0}, {10, 0}, {10, 10}}, {}, false, 1, 2, "poly 0,-1 10,-1 11,0 11,10"},
      {"square outwards", square, {}, true, 2, 0, "poly -2,-2 12,-2 12,12 -2,12 closed"},
      {"square inwards", square, {}, true, -2, 0, "poly 2,2 8,2 8,8 2,8 closed"},
      {"square used up", square, {}, true, -5.5, 0, ""},
      {"ring of two half circles", {{0, 0}, {4, 0}}, {1, 1}, true, 1, 0, "poly -1,0 b1 5,0 b1 closed"},
      {"slot shrinks to its lines",
       {{0, 0}, {10, 0}, {10, 4}, {0, 4}},
       {0, 1, 0, 1},
       true,
       -1,
       0,
       "poly 0,1 10,1 b1 10,3 0,3 b1 closed"},
      {"small bay closes",
       {{0, 0}, {10, 0}, {10, 5}, {6, 5}, {6, 4}, {4, 4}, {4, 5}, {0, 5}},
       {},
       true,
       1.5,
       0,
       "poly -1.5,-1.5 11.5,-1.5 11.5,6.5 -1.5,6.5 closed"},
      {"niche disappears",
       {{0, 0}, {40, 0}, {40, -30}, {44, -30}, {44, 0}, {100, 0}},
       {},
       false,
       -5,
       0,
       "poly 0,5 100,5"},
      {"waist parts", {{0, 0}, {10, 0}, {10, 4}, {6, 4}, {6, 3}, {16, 3}, {16, 8}, {0, 8}}, {}, true, -1, 0, "?"},
  };
  for (const Case& c : cases) {
    const TemporaryVariable corner(L"OFFSETGAPTYPE", c.corner);
    OdDbCurveArray curves;
    const auto source = polylineOf(c);
    source->getOffsetCurves(c.dist, curves);
    if (c.expected != "?") {
      EXPECT_EQ(sketch(curves), c.expected) << c.name;
    }
    // Whatever comes out keeps its distance everywhere.
    for (const auto& curve : curves) {
      if (c.corner == 2) continue;  // a chamfer cuts across
      const auto geometry = curve->getGeCurve(), chain = source->getGeCurve();
      for (double t = 0; t < geometry->getInterval().upperBound(); t += 0.13) {
        EXPECT_GE(chain->distanceTo(geometry->evalPoint(t)), std::abs(c.dist) - 1e-6) << c.name;
      }
    }
  }
}

TEST(Offsets, KeepTheClassAndItsProperties) {
  OdDb2dPolyline heavy(OdDb::k2dSimplePoly, {{0, 0, 0}, {10, 0, 0}}, 3);
  heavy.setColorIndex(5);
  OdDbCurveArray curves;
  ASSERT_EQ(heavy.getOffsetCurves(-1, curves), eOk);
  EXPECT_EQ(sketch(curves), "poly2d 0,1 10,1");
  EXPECT_EQ(curves[0]->elevation(), 3);
  EXPECT_EQ(curves[0]->colorIndex(), 5);
}
