#include "geometry/arc3d.h"
#include "geometry/linear3d.h"
#include "solids/hidden_lines.h"

namespace {

// The arc of a sector goes beyond its ends when it is seen from its side.
TEST(SeenLines, OfFlatFacesReachAsFarAsTheFaces) {
  const auto arc = std::make_shared<OdGeCircArc3d>(OdGePoint3d(), OdGeVector3d::kZAxis, OdGeVector3d::kXAxis, 10,
                                                   -OdaPI / 6, OdaPI / 3);
  const auto line = [](const OdGePoint3d& a, const OdGePoint3d& b) { return std::make_shared<OdGeLineSeg3d>(a, b); };
  const std::vector<BodyCurve> sector{line({}, arc->evalPoint(-OdaPI / 6)), arc, line(arc->evalPoint(OdaPI / 3), {})};
  const BodyShape face = modeller().face(OdGePlane::kXYPlane, {sector});
  ASSERT_TRUE(face);
  OdGeExtents3d all;
  for (const auto& seen : linesInView({face}, {0, -1, 0}, {0, 0, 1}, {}, {}).visible) {
    OdGeExtents3d own;
    ASSERT_EQ(seen->getGeomExtents(own), eOk);
    all.addPoint(own.minPoint);
    all.addPoint(own.maxPoint);
  }
  EXPECT_NEAR(all.minPoint.x, 0, 1e-6);
  EXPECT_NEAR(all.maxPoint.x, 10, 0.05);
}

// Discs tilted about one diameter: their outlines begin at one point, and have the one opposite in common, too.
TEST(SeenLines, TellEllipsesWithACommonAxisApart) {
  const std::vector<BodyCurve> circle{std::make_shared<OdGeCircArc3d>(OdGePoint3d(), OdGeVector3d::kZAxis, 10)};
  const BodyShape disc = modeller().face(OdGePlane::kXYPlane, {circle});
  const auto tilted = [&](double angle, double height) {
    return modeller().transformed(
        disc, OdGeMatrix3d::translation({0, 0, height}) * OdGeMatrix3d::rotation(angle, OdGeVector3d::kXAxis));
  };
  const SeenLines lines = linesInView({tilted(OdaPI / 6, 0), tilted(OdaPI / 3, 20)}, {0, 0, 1}, {0, 1, 0}, {}, {});
  EXPECT_EQ(lines.visible.size(), 2u);
}

}  // namespace
