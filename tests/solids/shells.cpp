#include "geometry/curve3d.h"
#include "solids/modeller.h"

namespace {

double volume(const BodyShape& body) { return body ? modeller().measure(body).volume : NAN; }

BodyShape box(double x, double y, double z) {  // it stands on the ground
  return modeller().transformed(modeller().box(x, y, z), OdGeMatrix3d::translation({0, 0, z / 2}));
}
BodyShape cylinder(double radius, double height) {
  return modeller().transformed(modeller().frustum(height, radius, radius, radius),
                                OdGeMatrix3d::translation({0, 0, height / 2}));
}
constexpr double anywhere = -1;
// Its edges that have their middle at this height.
BodyShape rounded(const BodyShape& body, double radius, double height = anywhere, bool isChamfer = false) {
  const BodyParts& parts = modeller().parts(body);
  std::vector<int> edges;
  int top = 0;
  for (size_t i = 0; i < parts.edges.size(); ++i) {
    const OdGeInterval range = parts.edges[i].curve->getInterval();
    const OdGePoint3d middle = parts.edges[i].curve->evalPoint((range.lowerBound() + range.upperBound()) / 2);
    if (!parts.edges[i].isSmooth && (height == anywhere || std::abs(middle.z - height) < 1e-6)) edges.push_back(int(i));
  }
  for (size_t i = 0; i < parts.faces.size(); ++i)
    if (parts.faces[i].isPlanar && parts.faces[i].plane.normal().z > 0.999) top = int(i);
  if (isChamfer) return modeller().chamfer(body, edges, top, radius, radius);
  return modeller().fillet(body, edges, std::vector<double>(edges.size(), radius));
}

// Where an opening has a rounded rim, the wall keeps its thickness up to the opening and ends there in a step. Behind a
// rounding that is no larger than the wall is thick, the wall has a sharp edge.
TEST(Shells, OpenFacesWithRoundedRims) {
  const auto rim = [](double x, double y, double z, double radius) { return rounded(box(x, y, z), radius, z); };
  const auto housing = [](double x, double y, double z, double corner, double edge) {
    return rounded(rounded(rounded(box(x, y, z), corner, z / 2), edge, z), edge, 0);
  };
  const auto cup = [](double radius, double height, double edge) {
    return rounded(cylinder(radius, height), edge, height);
  };
  const double opening = 94 * 54 - (4 - OdaPI) * 25;
  const struct {
    const char* name;
    BodyShape body;
    double offset, rest;  // within the walls; outwards the body with them
  } cases[] = {
      {"rim", rim(100, 60, 40, 5), -2, volume(rim(96, 56, 36, 3)) + 2 * 90 * 50},
      {"rim as large as the wall is thick", rim(100, 60, 40, 5), -5, 90 * 50 * 35},
      {"small rim", rim(100, 60, 40, 1), -2, 96 * 56 * 38},
      {"rim, outwards", rim(100, 60, 40, 5), 2, volume(rim(104, 64, 44, 7)) - 2 * 90 * 50},
      {"housing", housing(100, 60, 40, 8, 3), -2, volume(housing(96, 56, 36, 6, 1)) + 2 * opening},
      {"all around", rounded(box(100, 60, 40), 5), -2, volume(rounded(box(96, 56, 36), 3)) + 2 * 90 * 50},
      {"cup", cup(30, 80, 3), -2, volume(cup(28, 76, 1)) + 2 * OdaPI * 27 * 27},
      {"chamfer", rounded(box(100, 60, 40), 5, 40, true), -2,
       volume(rounded(box(96, 56, 38), 3 + 2 * std::sqrt(2), 38, true))},
  };
  for (const auto& [name, body, offset, rest] : cases) {
    const BodyParts& parts = modeller().parts(body);
    int top = -1;
    for (size_t i = 0; i < parts.faces.size(); ++i)
      if (parts.faces[i].isPlanar && parts.faces[i].plane.normal().z > 0.999) top = int(i);
    const BodyShape made = modeller().shell(body, std::span(&top, 1), offset);
    ASSERT_TRUE(made) << name << ": " << modeller().error();
    EXPECT_NEAR(volume(made), std::abs(volume(body) - rest), 1e-5 * volume(body)) << name;
    EXPECT_TRUE(modeller().isValid(made)) << name;
  }
}

}  // namespace
