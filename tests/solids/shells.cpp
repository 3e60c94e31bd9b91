/*
 * Builds rounded, drafted and lofted bodies, hollows them through the modeller and compares the
 * resulting volumes with sums worked out from simpler bodies or from areas. The small helpers feed
 * one another: box and cylinder give the raw body, rounded picks edges by height, and faceTowards
 * finds the face to open or move. A face index belongs to the body it was looked up in, so the
 * tests ask for it once that body has its final shape.
 */
#include "geometry/arc3d.h"
#include "geometry/linear3d.h"
#include "solids/modeller.h"

namespace {

// NAN fails a comparison whatever the tolerance, and it carries on through sums and ratios, so an
// empty body can't pass for one with a volume of 0.
double volume(const BodyShape& body) { return body ? modeller().measure(body).volume : NAN; }

BodyShape box(double x, double y, double z) {  // it stands on the ground
  return modeller().transformed(modeller().box(x, y, z), OdGeMatrix3d::translation({0, 0, z / 2}));
}
BodyShape cylinder(double radius, double height) {
  return modeller().transformed(modeller().frustum(height, radius, radius, radius),
                                OdGeMatrix3d::translation({0, 0, height / 2}));
}
// Returns an index into the faces of this very body, or -1 if no flat face looks that way. The
// limit of 0.999 allows a tilt of about 2.5 degrees.
int faceTowards(const BodyShape& body, const OdGeVector3d& direction) {  // the outermost flat one
  const BodyParts& parts = modeller().parts(body);
  int found = -1;
  double farthest = -1e300;
  for (size_t i = 0; i < parts.faces.size(); ++i) {
    const OdGePlane& plane = parts.faces[i].plane;
    if (!parts.faces[i].isPlanar || plane.normal().dotProduct(direction) < 0.999) continue;
    const double height = plane.pointOnPlane().asVector().dotProduct(direction);
    // Several faces can look the same way. Seen along -X in a hollow box, the outer side at x =
    // -50 has height 50, while the cavity wall at x = 48 has -48, so the outer side wins.
    if (height > farthest) {
      farthest = height;
      found = int(i);
    }
  }
  return found;
}
// Works as a mark, not as a height: the bodies here stand at z = 0 or above, so no edge has its
// middle at -1.
constexpr double anywhere = -1;
// Its edges that have their middle at this height.
BodyShape rounded(const BodyShape& body, double radius, double height = anywhere, bool isChamfer = false) {
  const BodyParts& parts = modeller().parts(body);
  std::vector<int> edges;
  for (size_t i = 0; i < parts.edges.size(); ++i) {
    const OdGeInterval range = parts.edges[i].curve->getInterval();
    const OdGePoint3d middle = parts.edges[i].curve->evalPoint((range.lowerBound() + range.upperBound()) / 2);
    // Smooth edges are the seams an earlier rounding left behind. They have no corner to round, so
    // they are passed over even when their height fits.
    if (!parts.edges[i].isSmooth && (height == anywhere || std::abs(middle.z - height) < 1e-6)) edges.push_back(int(i));
  }
  if (isChamfer) return modeller().chamfer(body, edges, faceTowards(body, OdGeVector3d::kZAxis), radius, radius);
  return modeller().fillet(body, edges, std::vector<double>(edges.size(), radius));
}

// The order matters. The upright edges, with their middles at z / 2, are rounded first, so that
// the rims at z and at 0 already run around the corners when their turn comes.
BodyShape housing(double x, double y, double z, double corner, double edge) {
  return rounded(rounded(rounded(box(x, y, z), corner, z / 2), edge, z), edge, 0);
}

// Where an opening has a rounded rim, the wall keeps its thickness up to the opening and ends there in a step. Behind a
// rounding that is no larger than the wall is thick, the wall has a sharp edge.
TEST(Shells, OpenFacesWithRoundedRims) {
  const auto rim = [](double x, double y, double z, double radius) { return rounded(box(x, y, z), radius, z); };
  const auto cup = [](double radius, double height, double edge) {
    return rounded(cylinder(radius, height), edge, height);
  };
  // The flat top of the housing once its rim is rounded: 100 x 60 loses 3 on each side, and the
  // corner radius falls from 8 to 5. Four such corners lack (4 - pi) * 25 together.
  const double opening = 94 * 54 - (4 - OdaPI) * 25;
  const struct {
    const char* name;
    BodyShape body;
    // Inwards, rest is the hollow: with a rim of 5 and walls of 2 it is a box of 96 x 56 x 36 with
    // a rim of 3, plus the 90 x 50 opening through 2 of wall. Outwards, rest is the grown body
    // less that opening. A chamfer plane moved 2 along its normal shifts by 2 * sqrt(2) along the
    // top, which makes the inner chamfer 3 + 2 * sqrt(2).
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
    const int top = faceTowards(body, OdGeVector3d::kZAxis);
    const BodyShape made = modeller().shell(body, std::span(&top, 1), offset);
    ASSERT_TRUE(made) << name << ": " << modeller().error();
    // Inwards the body is larger than rest, outwards smaller, so the absolute difference is the
    // volume of the walls in both cases.
    EXPECT_NEAR(volume(made), std::abs(volume(body) - rest), 1e-5 * volume(body)) << name;
    EXPECT_TRUE(modeller().isValid(made)) << name;
  }
}

// The outer skin moves with its roundings; the hollow behind it stays.
TEST(Shells, MoveTheirFlatSides) {
  const BodyShape solid = housing(100, 60, 40, 8, 3);
  const int top = faceTowards(solid, OdGeVector3d::kZAxis);
  const BodyShape hollow = modeller().shell(solid, {&top, 1}, -2);
  const struct {
    OdGeVector3d direction;
    // A side that moves by 1 adds its whole outline times 1, roundings included. From below the
    // outline has the corners of radius 8, from the side those of radius 3.
    double area;  // seen from there
  } cases[] = {{-OdGeVector3d::kZAxis, 100 * 60 - (4 - OdaPI) * 64},
               {-OdGeVector3d::kXAxis, 60 * 40 - (4 - OdaPI) * 9}};
  for (const auto& [direction, area] : cases) {
    const int face = faceTowards(hollow, direction);
    const BodyShape made = modeller().offsetFaces(hollow, {&face, 1}, 1);
    EXPECT_NEAR(volume(made) - volume(hollow), area, 0.01) << modeller().error();
  }
}

// Drafted boxes have flat sides, and what is rounded between them is simple enough to become hollow.
TEST(Shells, OfDraftedBoxes) {
  constexpr double draft = 0.1;
  const auto drafted = [](double within, double ground) {  // wider above
    const OdGePoint3d corners[] = {{within, within, ground},
                                   {100 - within, within, ground},
                                   {100 - within, 60 - within, ground},
                                   {within, 60 - within, ground}};
    std::vector<BodyCurve> outline;
    for (int i = 0; i < 4; ++i) outline.push_back(std::make_shared<OdGeLineSeg3d>(corners[i], corners[(i + 1) % 4]));
    const BodyShape face = modeller().face(OdGePlane(corners[0], OdGeVector3d::kZAxis), {outline});
    // The sloping corner edges have their middles halfway between ground and 30. The inner body,
    // the one with ground above 0, gets 6 instead of 8 because its walls lie 2 further in.
    return rounded(modeller().extrude(face, {0, 0, 30 - ground}, -draft), ground > 0 ? 6 : 8, (30 + ground) / 2);
  };
  const BodyShape body = drafted(0, 0), tub = rounded(body, 4, 30);
  const int top = faceTowards(tub, OdGeVector3d::kZAxis);
  const double opening = modeller().measure(modeller().faceOf(tub, top)).area;
  const BodyShape made = modeller().shell(tub, {&top, 1}, -0.1);
  // A thin wall holds about its area times its thickness, so the ratio is close to 1. The
  // tolerance of 1% leaves room for the curved parts, where the inner skin is smaller.
  EXPECT_NEAR(volume(made) / (0.1 * (modeller().measure(tub).area - opening)), 1, 0.01) << modeller().error();

  const BodyShape bath = rounded(body, 4, 0);
  // Walls of 2 measured square to the slope are 2 / cos(draft) wide at a level. At height 2 the
  // outer side has already moved out by 2 * tan(draft), which leaves an inset of about 1.81.
  const BodyShape water = rounded(drafted(2 / std::cos(draft) - 2 * std::tan(draft), 2), 2, 2);
  const int open = faceTowards(bath, OdGeVector3d::kZAxis);
  EXPECT_NEAR(volume(modeller().shell(bath, {&open, 1}, -2)), volume(bath) - volume(water), 1e-5 * volume(body))
      << modeller().error();
}

TEST(Shells, AroundLofts) {
  const OdGePoint3d corners[] = {{-30, -30, 0}, {30, -30, 0}, {30, 30, 0}, {-30, 30, 0}};
  std::vector<BodyCurve> square;
  for (int i = 0; i < 4; ++i) square.push_back(std::make_shared<OdGeLineSeg3d>(corners[i], corners[(i + 1) % 4]));
  const BodyCurve circle = std::make_shared<OdGeCircArc3d>(OdGePoint3d(0, 0, 80), OdGeVector3d::kZAxis, 20);
  const BodyShape body = modeller().loft({modeller().wire(square), modeller().wire({&circle, 1})}, false, false, true);
  const int ends[] = {faceTowards(body, OdGeVector3d::kZAxis), faceTowards(body, -OdGeVector3d::kZAxis)};
  // Both ends are open, so only the sides get a wall: the square of 60 x 60 and the circle of
  // radius 20 come off the total area.
  const double sides = modeller().measure(body).area - 3600 - OdaPI * 400;
  const BodyShape made = modeller().shell(body, ends, 0.1);
  EXPECT_NEAR(volume(made) / (0.1 * sides), 1, 0.01) << modeller().error();
}

}  // namespace
