/*
 * Puts the solid modeller through its paces: bodies are made, combined, reshaped, written, read
 * back and divided into triangles, and the results are compared with volumes, areas and counts
 * known from elsewhere. Most checks go through volume(), which turns a missing body into a failed
 * comparison. The small helpers at the top build outlines, shift bodies and sum up isolines;
 * waves() and expectWellHeld() serve the tests of triangles. Many tests repeat one construction at
 * other sizes, places or angles, because the outcome must not depend on them.
 */
#include "solids/modeller.h"

#include <ctime>

#include "geometry/arc3d.h"
#include "geometry/linear3d.h"
#include "geometry/nurbs3d.h"
#include "solids/body_output.h"

namespace {

// A null body gives NAN, which is near no number, so EXPECT_NEAR fails instead of measuring a body
// that isn't there.
double volume(const BodyShape& body) { return body ? modeller().measure(body).volume : NAN; }
size_t isolinesOn(const BodyShape& body) {
  size_t count = 0;
  for (const auto& face : modeller().isolines(body, 4)) count += face.size();
  return count;
}
// The point (7, 5, 3) lies off the axes of the bodies tested. Lines that come back turned or
// starting elsewhere therefore change the sum, even where their number stays the same.
double distanceToIsolines(const BodyShape& body) {
  double sum = 0;
  for (const auto& face : modeller().isolines(body, 4))
    for (const BodyCurve& line : face) sum += line->evalPoint(line->getInterval().lowerBound()).distanceTo({7, 5, 3});
  return sum;
}
BodyShape moved(const BodyShape& body, const OdGeVector3d& by) {
  return modeller().transformed(body, OdGeMatrix3d::translation(by));
}
BodyCurve line(const OdGePoint3d& a, const OdGePoint3d& b) { return std::make_shared<OdGeLineSeg3d>(a, b); }
// The outline starts at the origin and runs counterclockwise, so it is not centred as the
// modeller's boxes are. Tests that revolve or shift it count on that corner.
std::vector<BodyCurve> rectangle(double x, double y) {
  return {line({0, 0, 0}, {x, 0, 0}), line({x, 0, 0}, {x, y, 0}), line({x, y, 0}, {0, y, 0}),
          line({0, y, 0}, {0, 0, 0})};
}

TEST(Modeller, MakesBodiesOfTheRightSize) {
  Modeller& m = modeller();
  // The volumes follow from the usual formulas. For the pyramid, a radius of √2 means a square of
  // side 2, so 4 · 3 / 3 = 4. The taper of 45 degrees shrinks a 4 × 4 base to 2 × 2 over a height
  // of 1: (16 + 4 + 8) / 3. Revolving the 1 × 2 rectangle about its side gives a cylinder of
  // radius 1 and height 2. Seams don't count as edges, hence none for a sphere or torus.
  const struct {
    const char* name;
    BodyShape body;
    double volume;
    size_t faces, edges;
  } cases[] = {
      {"box", m.box(2, 3, 4), 24, 6, 12},
      {"wedge", m.wedge(2, 3, 4), 12, 5, 9},
      {"cylinder", m.frustum(5, 2, 2, 2), 20 * OdaPI, 3, 2},
      {"cone", m.frustum(3, 1, 1, 0), OdaPI, 2, 1},
      {"elliptic cylinder", m.frustum(1, 3, 2, 3), 6 * OdaPI, 3, 2},
      {"sphere", m.sphere(1), 4 * OdaPI / 3, 1, 0},
      {"torus", m.torus(3, 1), 6 * OdaPI * OdaPI, 1, 0},
      {"pyramid", m.pyramid(3, 4, std::sqrt(2), 0), 4, 5, 8},
      {"extrusion", m.extrude(m.face(OdGePlane::kXYPlane, {rectangle(2, 3)}), {0, 0, 4}, 0), 24, 6, 12},
      {"taper", m.extrude(m.face(OdGePlane::kXYPlane, {rectangle(4, 4)}), {0, 0, 1}, OdaPI / 4), 28.0 / 3, 6, 12},
      {"torus without a hole", m.torus(3, 3), 54 * OdaPI * OdaPI, 1, 0},
      {"flat ellipse", m.frustum(5, 100, 2, 100), 1000 * OdaPI, 3, 2},
      {"revolution", m.revolve(m.face(OdGePlane::kXYPlane, {rectangle(1, 2)}), {}, {0, 1, 0}, 0, Oda2PI), 2 * OdaPI, 3,
       2},
  };
  for (const auto& [name, body, size, faces, edges] : cases) {
    ASSERT_TRUE(body) << name << ": " << m.error();
    // The tolerance grows with the volume, since 1000π can't be expected to be as exact in
    // absolute terms as 4.
    EXPECT_NEAR(volume(body), size, 1e-6 * size) << name;
    EXPECT_EQ(m.parts(body).faces.size(), faces) << name;
    EXPECT_EQ(m.parts(body).edges.size(), edges) << name;
    EXPECT_TRUE(m.isValid(body)) << name;
  }
  // A negative ring radius is allowed as long as the tube is thicker. A side of length 0, or an
  // extrusion within the outline's own plane, encloses nothing and must be refused.
  EXPECT_TRUE(m.torus(-0.5, 1));
  EXPECT_FALSE(m.box(0, 1, 1));
  EXPECT_FALSE(m.extrude(m.face(OdGePlane::kXYPlane, {rectangle(2, 3)}), {1, 0, 0}, 0));
}

// Zooming in asks for ever finer triangles: only where somebody looks, and the others are left out.
TEST(Modeller, DividesTrianglesWhereTheyAreSeen) {
  Modeller& m = modeller();
  constexpr double radius = 10, fine = 1e-6;
  const BodyShape ball = m.sphere(radius);
  // Three points on the ball, one of them a pole and one, (6, 0, 8), in general position: 36 + 64
  // = 100.
  for (const OdGePoint3d& eye : {OdGePoint3d(10, 0, 0), OdGePoint3d(0, 0, -10), OdGePoint3d(6, 0, 8)}) {
    const auto allowed = [&](const OdGePoint3d& middle, double size) {
      // A piece is out of sight when even its nearest part is more than 0.1 from the eye. One
      // whose middle is 1.05 away but whose size is 1 may reach to 0.05, so it must still be
      // divided.
      return middle.distanceTo(eye) - size > 0.1 ? outOfSight : fine;
    };
    const BodyTriangles part = m.trianglesInSight(ball, allowed).at(0);
    // The list holds four numbers for a triangle, the count of corners and then their indices,
    // hence the division by 4 here and the steps of 4 below.
    EXPECT_LT(part.faces.size() / 4, 50000u);
    for (size_t at = 0; at < part.faces.size(); at += 4) {
      const int* const c = &part.faces[at + 1];
      const OdGePoint3d &p = part.points[size_t(c[0])], &q = part.points[size_t(c[1])], &r = part.points[size_t(c[2])];
      const OdGeVector3d middle = (p.asVector() + q.asVector() + r.asVector()) / 3;
      // The ball is centred on the origin, so the middle of a triangle, taken as a vector, points
      // outwards. The triangle must face the same way; 0 lets triangles without area pass.
      EXPECT_GE((q - p).crossProduct(r - p).dotProduct(middle), 0);
      // Precision is owed only near the eye. Farther off the triangles may be coarse, and their
      // middles may lie well inside the ball.
      if ((OdGePoint3d() + middle).distanceTo(eye) < 0.05) {
        EXPECT_NEAR(middle.length(), radius, 3 * fine);
      }
    }
  }
}

// There is an end to what is divided: then, too, both sides of a seam keep the same corners. Closed surfaces look into
// all directions alike.
TEST(Modeller, LeavesNoCracksWhereTrianglesGetTooMany) {
  Modeller& m = modeller();
  for (const BodyShape& body : {m.sphere(10), m.torus(10, 3)}) {
    const BodyTriangles part = m.trianglesInSight(body, [](const OdGePoint3d&, double) { return 1e-4; }).at(0);
    OdGeVector3d sum;
    for (size_t at = 0; at < part.faces.size(); at += 4) {
      const auto corner = [&](size_t i) { return part.points[size_t(part.faces[at + i])]; };
      // Twice the area vector of a triangle. On a closed surface the neighbours run through a
      // shared side in opposite directions, and the sum cancels out. Where the two sides of a seam
      // have different corners, a gap stays open and so does a remainder.
      sum += (corner(2) - corner(1)).crossProduct(corner(3) - corner(1));
    }
    EXPECT_LT(sum.length(), 1e-9);
  }
}

// A full wave along x and half of one along y, over a square of 10. It is 0 on the whole outline,
// rises to 1 at (2.5, 5) and falls to -1 at (7.5, 5).
double waveHeight(double x, double y) { return std::sin(Oda2PI * x / 10) * std::sin(OdaPI * y / 10); }
// The net runs along x first, then y. With 21 points to a side they are 0.5 apart, so the crest at
// (2.5, 5) is itself a point of the net. More points make for a finer surface of the same shape.
BodyShape waves(int side = 21) {
  OdGePoint3dArray net;
  for (int i = 0; i < side * side; ++i) {
    const double x = 10.0 * (i % side) / (side - 1), y = 10.0 * (i / side) / (side - 1);
    net.append({x, y, waveHeight(x, y)});
  }
  return modeller().fromNets({net});
}
double farthestFromWaves(const BodyTriangles& part) {
  double worst = 0;
  for (size_t at = 0; at < part.faces.size(); at += 4) {
    OdGeVector3d sum;
    for (size_t i = 1; i <= 3; ++i) sum += part.points[size_t(part.faces[at + i])].asVector();
    // The distance is taken upwards at the middle of the triangle, where a flat piece strays from
    // the surface; at the corners it would show nothing.
    worst = std::max(worst, std::abs(sum.z / 3 - waveHeight(sum.x / 3, sum.y / 3)));
  }
  return worst;
}

// Waves within a face, whose outline is straight: the middle of a long side may lie on the surface by chance, which
// must neither hide a wave nor divide the triangles beside it endlessly.
TEST(Modeller, FollowsWavesWithFewTriangles) {
  Modeller& m = modeller();
  const BodyShape body = waves();
  ASSERT_TRUE(body) << m.error();
  // Eighteen tolerances from 0.1 down to a little above 0.001. An unlucky point shows up at some
  // of them only, so a single one would prove little.
  for (double fine = 0.1; fine > 0.001; fine /= 1.3) {
    const BodyTriangles part = m.trianglesInSight(body, [&](const OdGePoint3d&, double) { return fine; }).at(0);
    EXPECT_LT(part.faces.size() / 4, 20000u) << fine;
    // Half as much again is granted, since the height is measured straight up and not across the
    // surface.
    EXPECT_LT(farthestFromWaves(part), 1.5 * fine);
  }
  // There is an end to what is divided: no part of the face uses up what the others need.
  const BodyTriangles finest = m.trianglesInSight(body, [](const OdGePoint3d&, double) { return 1e-6; }).at(0);
  // A tolerance of 1e-6 can't be met within the limit. What counts is that the triangles are
  // spread evenly enough for the worst place to stay within 0.02.
  EXPECT_LT(farthestFromWaves(finest), 0.02);
}

// Checks triangles by the volume that they enclose and by their number, at three tolerances. A
// body may lose or gain one percent and must make do with fewer than 6000 triangles over all its
// faces.
void expectWellHeld(const BodyShape& body, const std::string& name) {
  for (const double deviation : {30.0, 10.0, 3.0}) {
    double sum = 0;
    size_t count = 0;
    for (const BodyTriangles& face : modeller().triangles(body, deviation)) {
      // Three corners and the origin span a tetrahedron with a volume of p · (q × r) / 6. Its sign
      // depends on the side that the triangle shows to the origin, so the parts outside the body
      // cancel, wherever it lies.
      const auto corner = [&](size_t at) { return face.points[size_t(face.faces[at])].asVector(); };
      for (size_t i = 0; i < face.faces.size(); i += 4, ++count)
        sum += corner(i + 1).dotProduct(corner(i + 2).crossProduct(corner(i + 3))) / 6;
    }
    EXPECT_NEAR(sum / volume(body), 1, 0.01) << name << ' ' << deviation;
    EXPECT_LT(count, 6000u) << name << ' ' << deviation;
  }
}

// Sides that lead around them, from a seam to itself, hardly stray by what is allowed for so large a body.
TEST(Modeller, ThinPipesStayRound) {
  Modeller& m = modeller();
  const OdGePoint3dArray bend{{0, 0, 0}, {1000, 0, 0}, {2000, 800, 0}, {1500, 2000, 0}, {0, 2500, 0}};
  // The curve leaves in the direction of the first leg, which is the x axis. The circle below is
  // drawn square to that axis, so the profile stands upright on the start of the path.
  const BodyCurve path = std::make_shared<OdGeNurbCurve3d>(bend, bend[1] - bend[0], bend[4] - bend[3]);
  const OdGeVector3d along = OdGeVector3d::kXAxis;
  // Both radii are smaller than the widest tolerance of 30. Going by the distance alone, a pipe
  // could shrink to a flat strip and still pass as near enough.
  for (const double radius : {20.0, 5.0}) {
    const BodyCurve circle = std::make_shared<OdGeCircArc3d>(bend[0], along, radius);
    const BodyShape pipe = m.sweep(m.face(OdGePlane(bend[0], along), {{circle}}), {&path, 1}, {});
    ASSERT_TRUE(pipe) << m.error();
    expectWellHeld(pipe, "radius " + std::to_string(radius));
  }
}

// As many triangles as their roundness asks for, however long they are.
TEST(Modeller, NeedlesHaveFewTriangles) {
  // A needle 4000 long and 1 in radius at its foot, once with a tip and once widening to 3. Many
  // triangles along its length would gain nothing, as its sides are straight.
  for (const double top : {0.0, 3.0}) expectWellHeld(modeller().frustum(4000, 1, 1, top), std::to_string(top));
}

// A ring whose tube is far thicker than itself, in one face, as other programs write it: in a file it takes a line, and
// it froze the window.
TEST(Modeller, DividesThickRingsInAMoment) {
  // A dollar sign refers to another record by its place in the list, and -1 to none: the body
  // leads to the lump, that to the shell, the face and its surface. No record describes an
  // outline, so the face covers the whole ring. Its own radius is 8 and that of its tube 2000000.
  const BodyRecords records{{"body", "$-1", "-1", "$-1", "$1", "$-1", "$-1"},
                            {"lump", "$-1", "-1", "$-1", "$-1", "$2", "$0"},
                            {"shell", "$-1", "-1", "$-1", "$-1", "$-1", "$3", "$-1", "$1"},
                            {"face", "$-1", "-1", "$-1", "$-1", "$-1", "$2", "$-1", "$4", "forward", "single"},
                            {"torus-surface", "$-1", "-1", "$-1", "0",         "0", "0", "0", "0", "1", "8",
                             "2000000",       "1",   "0",  "0",   "forward_v", "I", "I", "I", "I"}};
  const auto read = modeller().read(700, records);
  ASSERT_EQ(read.size(), 1u) << modeller().error();
  const std::clock_t start = std::clock();
  // The tolerance of 0 must still come to an end, and with triangles to show for it.
  EXPECT_FALSE(modeller().triangles(read[0], 0).at(0).faces.empty());
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

// Their corners hardly bend, however far they wind.
TEST(Modeller, TwistedBarsKeepTheirVolumeInTriangles) {
  Modeller& m = modeller();
  // The turns are whole or half ones along the length: 1.5 of them twist the bar of 40 × 2 by 3π.
  // The thick bar of 300 × 200 turns least but has its corners farthest from the path.
  const struct {
    double width, height, length, turns;
  } cases[] = {{10, 10, 2000, 2}, {12, 12, 1100, 1}, {40, 2, 1000, 1.5}, {300, 200, 1000, 0.5}};
  for (const auto& [width, height, length, turns] : cases) {
    const BodyCurve path = line({0, 0, 0}, {0, 0, length});
    SweepForm form;
    form.twist = turns * Oda2PI;
    const BodyShape bar =
        m.sweep(m.face(OdGePlane({}, OdGeVector3d::kZAxis), {rectangle(width, height)}), {&path, 1}, form);
    ASSERT_TRUE(bar) << m.error();
    expectWellHeld(bar, std::to_string(width) + " wide");
  }
}

// The box of a free face ends where the face does, also where its surface goes on, and holds what rises within it.
TEST(Modeller, KnowsHowFarFreeFacesReach) {
  Modeller& m = modeller();
  BodyShape high, low;
  // The side that the normal points to comes first, so high is what lies above 0.5.
  ASSERT_TRUE(m.slice(waves(), OdGePlane({0, 0, 0.5}, {0, 0, 1}), high, low)) << m.error();
  // The cut itself is an edge at exactly 0.5 and is held to 1e-6. Crest and trough lie within the
  // face, away from any edge, and are allowed 1e-4.
  EXPECT_NEAR(m.extents(low).maxPoint.z, 0.5, 1e-6);
  EXPECT_NEAR(m.extents(low).minPoint.z, -1, 1e-4);
  EXPECT_NEAR(m.extents(high).minPoint.z, 0.5, 1e-6);
  EXPECT_NEAR(m.extents(high).maxPoint.z, 1, 1e-4);
}

TEST(Modeller, FacetsWithinOthersBoundAHollow) {
  OdGePoint3dArray points;
  std::vector<int> faces;
  for (const double size : {4.0, 2.0, 1.0}) {  // a block, a hollow in it, and a block in that
    const int first = int(points.size());
    // The three bits of i choose the signs of x, y and z: corner 5, binary 101, is (+, -, +).
    for (int i = 0; i < 8; ++i)
      points.append(OdGePoint3d(i & 1 ? size : -size, i & 2 ? size : -size, i & 4 ? size : -size));
    // Corners run so that the faces look outwards, for the hollow as well as for the blocks. The
    // winding thus gives no hint which is which; that must follow from one lying within the other.
    for (const std::array<int, 4>& face : std::initializer_list<std::array<int, 4>>{
             {0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}}) {
      faces.push_back(4);
      for (int corner : face) faces.push_back(first + corner);
    }
  }
  // The sides are twice the sizes: 8³ - 4³ + 2³ = 456. Were the inner ones ignored, 512 would come
  // out.
  EXPECT_NEAR(volume(modeller().fromFacets(points, faces, true)), 512 - 64 + 8, 1e-6);
}

// A cylinder has a seam, where its side closes on itself; once it is cut there, that is an edge like any other.
TEST(Modeller, KeepsTheEdgeWhereASeamWas) {
  Modeller& m = modeller();
  BodyShape front, back;
  // The plane holds the axis and splits the cylinder lengthwise into two equal halves.
  ASSERT_TRUE(m.slice(m.frustum(5, 2, 2, 2), OdGePlane({}, {0, 1, 0}), front, back));
  for (const BodyShape& half : {front, back}) {
    ASSERT_TRUE(half);
    // Two half discs, half of the side and the cut make 4 faces. Two arcs, two diameters and two
    // upright lines make 6 edges.
    EXPECT_EQ(m.parts(half).faces.size(), 4u);
    EXPECT_EQ(m.parts(half).edges.size(), 6u);
    BodyOutput out(false);
    ASSERT_TRUE(m.write(half, out)) << m.error();
    int version = 0;
    BodyRecords records;
    ASSERT_TRUE(readBodyRecords(out.finish(), version, records));
    const auto again = m.read(version, records);
    ASSERT_EQ(again.size(), 1u) << m.error();
    // Half of 20π. Writing and reading must keep the new edge, otherwise the side would close on
    // itself again and the volume would change.
    EXPECT_NEAR(volume(again[0]), 10 * OdaPI, 1e-6);
  }
}

// What lies beyond the corner that it comes back to was lost.
TEST(Modeller, ExtrudesAllOfAnOutlineThatTouchesItself) {
  // The outline leaves the origin towards (3, 1) and comes back to it from (0, 2), so one corner
  // is passed twice.
  const OdGePoint3dArray corners{{3, 0, 0}, {0, 0, 0}, {3, 1, 0}, {0, 2, 0}, {0, 0, 0}};
  std::vector<BodyCurve> lines;
  for (size_t i = 1; i < corners.size(); ++i) lines.push_back(line(corners[i - 1], corners[i]));
  const BodyShape walls = modeller().extrude(modeller().wire(lines), {0, 0, 1}, OdaPI / 36);
  ASSERT_TRUE(walls) << modeller().error();
  // The outline is 3 + √10 + √10 + 2 long and is raised by 1. The taper of 5 degrees changes the
  // walls a little, which the tolerance of 0.2 takes in; a missing side would be far more.
  EXPECT_NEAR(modeller().measure(walls).area, 5 + 2 * std::sqrt(10), 0.2);
}

TEST(Modeller, CombinesAndCuts) {
  Modeller& m = modeller();
  // The tool is longer than the box and goes right through: π · 0.5² · 2 = π/2.
  const BodyShape box = m.box(2, 2, 2), tool = m.frustum(4, 0.5, 0.5, 0.5);
  EXPECT_NEAR(volume(m.combine(box, {tool}, BodyOperation::kSubtract)), 8 - OdaPI / 2, 1e-6);
  EXPECT_NEAR(volume(m.combine(box, {tool}, BodyOperation::kIntersect)), OdaPI / 2, 1e-6);
  const BodyShape beside = m.combine(box, {moved(box, {2, 0, 0})}, BodyOperation::kUnite);
  // The boxes share a side and become one block. Faces that lie in one plane are joined, so there
  // are 6 and not 10.
  EXPECT_EQ(m.parts(beside).faces.size(), 6u);
  EXPECT_EQ(m.separate(m.combine(box, {moved(box, {5, 0, 0})}, BodyOperation::kUnite)).size(), 2u);
  const BodyShape apart = m.combine(box, {moved(box, {5, 0, 0})}, BodyOperation::kIntersect);
  // Bodies that don't meet have an empty body in common, not a null one: the operation succeeded,
  // and just the number of solids tells that nothing is left.
  ASSERT_TRUE(apart);
  EXPECT_EQ(m.parts(apart).solids, 0);

  BodyShape front, back;
  ASSERT_TRUE(m.slice(box, OdGePlane({0, 0, 0.5}, {0, 0, 1}), front, back));
  // The box reaches from -1 to 1, so 0.5 of its height lies above the plane: 2 · 2 · 0.5 = 2, and
  // 6 below.
  EXPECT_NEAR(volume(front), 2, 1e-9);
  EXPECT_NEAR(volume(back), 6, 1e-9);
  ASSERT_TRUE(m.slice(box, OdGePlane({0, 0, 10}, {0, 0, 1}), front, back));
  // A plane that misses the box still counts as success, with one side left null.
  EXPECT_TRUE(!front || !back);
  EXPECT_NEAR(m.measure(m.section(box, OdGePlane::kXYPlane)).area, 4, 1e-9);
}

TEST(Modeller, ReshapesParts) {
  Modeller& m = modeller();
  const BodyShape box = m.box(2, 2, 2);
  const BodyParts& parts = m.parts(box);
  const int top = int(std::find_if(parts.faces.begin(), parts.faces.end(),
                                   [](const BodyParts::Face& f) { return f.plane.normal().z > 0.9; }) -
                      parts.faces.begin());
  ASSERT_EQ(parts.faces[size_t(top)].loops.size(), 1u);
  const int edge = parts.faces[size_t(top)].loops[0][0].edge;
  const double radius = 0.5;
  // Rounding an edge of length 2 takes away a square of 0.5² less a quarter disc of π/16, all
  // along it.
  EXPECT_NEAR(volume(m.fillet(box, {&edge, 1}, {&radius, 1})), 8 - 2 * (0.25 - OdaPI / 16), 1e-6);
  // The chamfer removes a triangle with legs 0.5 and 1 along the edge: 0.5 · 0.5 · 1 · 2 = 0.5.
  EXPECT_NEAR(volume(m.chamfer(box, {&edge, 1}, top, 0.5, 1)), 8 - 0.5, 1e-9);
  EXPECT_NEAR(volume(m.offsetFaces(box, {&top, 1}, 1)), 12, 1e-6);
  EXPECT_NEAR(volume(m.moveFaces(box, {&top, 1}, OdGeMatrix3d::translation({0, 0, -1}))), 4, 1e-6);
  // With the top open, walls and floor of 0.5 leave a hollow of 1 × 1 × 1.5.
  EXPECT_NEAR(volume(m.shell(box, {&top, 1}, -0.5)), 8 - 1.5, 1e-6);
  EXPECT_FALSE(m.fillet(box, {&edge, 1}, std::vector<double>{50}));
  EXPECT_FALSE(m.offsetFaces(box, {&top, 1}, -5)) << "past the opposite face";
  // The operations above return new bodies; the one they started from must be as it was.
  EXPECT_NEAR(volume(box), 8, 1e-9);
  // A rounded edge goes along with the face that it belongs to; the others stay.
  const BodyShape rounded = m.fillet(box, {&edge, 1}, {&radius, 1});
  const auto faces = m.parts(rounded).faces;
  // Curved faces are now present, so it is asked whether a face is planar before its plane is
  // looked at.
  const int lid = int(std::find_if(faces.begin(), faces.end(),
                                   [](const BodyParts::Face& f) { return f.isPlanar && f.plane.normal().z > 0.9; }) -
                      faces.begin());
  const int both[] = {
      lid, int(std::ranges::find_if(faces, [](const BodyParts::Face& f) { return !f.isPlanar; }) - faces.begin())};
  // The first round moves the lid alone, the second the lid and its rounding, and both must give
  // the same.
  for (const size_t chosen : {1u, 2u}) {  // also when it is chosen, too
    for (const double offset : {1.0, -1.0}) {
      const BodyShape moved = m.moveFaces(rounded, {both, chosen}, OdGeMatrix3d::translation({0, 0, offset}));
      // The lid is only 1.5 wide, yet the gain is that of the full 2 × 2: the rounding moves along
      // and the side below it grows.
      EXPECT_NEAR(volume(moved), volume(rounded) + 4 * offset, 1e-6);
    }
  }
}

// A flat face takes along its roundings and leaves all others in their surfaces, also where these run on smoothly.
TEST(Modeller, MovesFacesOfRoundedBodies) {
  Modeller& m = modeller();
  // Finds a flat face by its outward direction and its distance from the origin along that. For -y
  // and 8 this is the side at y = -8, so the height is positive there, too.
  const auto faceAt = [&](const BodyShape& body, const OdGeVector3d& normal, double height) {
    const auto& faces = m.parts(body).faces;
    return int(std::ranges::find_if(faces,
                                    [&](const BodyParts::Face& face) {
                                      return face.isPlanar && face.plane.normal().isCodirectionalTo(normal) &&
                                             std::abs(face.plane.pointOnPlane().asVector().dotProduct(normal) -
                                                      height) < 1e-6;
                                    }) -
               faces.begin());
  };
  // Takes edges by the height of their middle. In a block 4 high around the origin, 0 gives the
  // four upright edges and 2 the four of the top.
  const auto edgesAt = [&](const BodyShape& body, double height) {
    std::vector<int> found;
    const auto& edges = m.parts(body).edges;
    for (size_t i = 0; i < edges.size(); ++i)
      if (std::abs(edges[i].curve->extents().center().z - height) < 1e-6) found.push_back(int(i));
    return found;
  };
  const OdGeVector3d x = OdGeVector3d::kXAxis, y = OdGeVector3d::kYAxis, z = OdGeVector3d::kZAxis;
  const std::vector<double> radii(4, 1);
  // The plate covers x from -3 to 3 and y from -8 to 0. The boss of radius 3 stands around the
  // origin, so the plate's long sides run smoothly into its round one.
  const BodyShape block = m.box(16, 10, 4), upright = m.fillet(block, edgesAt(block, 0), radii),
                  lid = m.fillet(block, edgesAt(block, 2), radii),
                  cut = m.chamfer(block, edgesAt(block, 2), faceAt(block, z, 2), 1, 1),
                  drilled = m.combine(cut, {m.frustum(8, 2, 2, 2)}, BodyOperation::kSubtract),
                  plate = m.combine(moved(m.box(6, 8, 2), {0, -4, 1}), {moved(m.frustum(4, 3, 3, 3), {0, 0, 2})},
                                    BodyOperation::kUnite);
  // The gain is the area of the moving outline times the way. The upright roundings go along with
  // their side: 10 · 4 · 2 = 80. Where they stay, the top lacks four corners: 160 - 4 + π. The
  // chamfered side grows by a section of 40 less two triangles of 0.5, times 3.
  const struct {
    const char* name;
    BodyShape body;
    OdGeVector3d normal;
    double height, by, gain;
  } cases[] = {{"plate that runs into a boss", plate, -y, 8, 1, 12},
               {"its side", plate, x, 3, 1, 16},
               {"its side, inwards", plate, x, 3, -1, -16},
               {"boss on it", plate, z, 4, 1, 9 * OdaPI},
               {"rounded upright edges, side", upright, x, 8, 2, 80},
               {"rounded upright edges, side inwards", upright, x, 8, -2, -80},
               {"rounded upright edges, top", upright, z, 2, 1, 160 - 4 + OdaPI},
               {"rounded top, upwards", lid, z, 2, 1, 160},
               {"rounded top, downwards", lid, z, 2, -1, -160},
               {"chamfered top, upwards", cut, z, 2, 1, 160},
               {"chamfered top, downwards", cut, z, 2, -1, -160},
               {"chamfered top with a bore", drilled, z, 2, 8, 8 * (160 - 4 * OdaPI)},
               {"chamfered side", cut, x, 8, 3, 3 * (40 - 1)}};
  for (const auto& [name, body, normal, height, by, gain] : cases) {
    ASSERT_TRUE(body) << name;
    const int face = faceAt(body, normal, height);
    // The way is measured along the outward normal, so a negative one leads into the body.
    const BodyShape made = m.moveFaces(body, {&face, 1}, OdGeMatrix3d::translation(normal * by));
    EXPECT_NEAR(volume(made) - volume(body), gain, 1e-6) << name << ": " << m.error();
    EXPECT_TRUE(m.isValid(made)) << name;
  }
  // What would change other flat faces is refused.
  const int beside = faceAt(plate, x, 3), lidOfBoss = faceAt(plate, z, 4);
  EXPECT_FALSE(m.taperFaces(plate, {&beside, 1}, OdGePlane::kXYPlane, 0.2));
  EXPECT_FALSE(m.removeFaces(plate, {&lidOfBoss, 1}));
  // With walls of 0.2 and the lid open, the boss holds a cylinder of radius 2.8 and height 3.8.
  // The plate adds a room 1.6 high, 5.6 wide and 7.8 long, less the half disc that the boss
  // already covers.
  const double hollow = 3.8 * 7.84 * OdaPI + 1.6 * (5.6 * 7.8 - 7.84 * OdaPI / 2);  // in the boss, and beside it
  EXPECT_NEAR(volume(m.shell(plate, {&lidOfBoss, 1}, -0.2)), volume(plate) - hollow, 1e-6);
  const int side = faceAt(upright, x, 8);
  // The side would come to 8 - 15.5 = -7.5, within the last unit before -8 that the opposite
  // rounding takes up.
  EXPECT_FALSE(m.moveFaces(upright, {&side, 1}, OdGeMatrix3d::translation({-15.5, 0, 0}))) << "into the other rounding";
}

TEST(Modeller, LoftsSmoothly) {
  Modeller& m = modeller();
  std::vector<BodyShape> around;  // squares on a ring: the more there are, the nearer it comes to one
  for (int i = 0; i < 8; ++i) {
    // The square spans x from 9 to 11 and y from -1 to 1, so its middle runs around the y axis at
    // a distance of 10.
    const BodyShape square = moved(m.face(OdGePlane::kXYPlane, {rectangle(2, 2)}), {9, -1, 0});
    around.push_back(m.transformed(square, OdGeMatrix3d::rotation(Oda2PI * i / 8, OdGeVector3d::kYAxis)));
  }
  const BodyShape ring = m.loft(around, false, true, true);
  // A section of 4 carried once around a circle of radius 10 gives 4 · 2π · 10, about 251.3,
  // provided that the last square is joined to the first.
  EXPECT_NEAR(volume(ring), 4 * Oda2PI * 10, 0.5) << m.error();
  const OdGeExtents3d box = m.extents(ring);
  EXPECT_NEAR(box.maxPoint.x, 11, 1e-3);
  EXPECT_NEAR(box.minPoint.x, -11, 1e-3);
  // One wide disc among many even ones leaves those farther away as they are.
  std::vector<BodyShape> discs;
  // Nine discs 25 apart, the middle one at 100 with a radius of 36 instead of 30.
  for (int i = 0; i < 9; ++i) {
    const OdGePoint3d center(0, 0, 25 * i);
    discs.push_back(m.face(OdGePlane(center, {0, 0, 1}),
                           {{std::make_shared<OdGeCircArc3d>(center, OdGeVector3d(0, 0, 1), i == 4 ? 36 : 30)}}));
  }
  const BodyShape column = m.loft(discs, false, false, true);
  ASSERT_TRUE(column) << m.error();
  // The heights are the middles of the first and the last gap. A curve that swings back and forth
  // because of the wide disc would show there.
  for (const double height : {12.5, 187.5})
    EXPECT_NEAR(m.extents(m.section(column, OdGePlane({0, 0, height}, {0, 0, 1}))).maxPoint.x, 30, 0.1);
  // Between its outlines, however far it leans out.
  const std::vector<BodyShape> squares{m.face(OdGePlane::kXYPlane, {rectangle(4, 4)}),
                                       moved(m.face(OdGePlane::kXYPlane, {rectangle(2, 2)}), {1, 1, 10})};
  const BodyShape vase = m.loftWithEndDirections(squares, {OdGeVector3d::kZAxis, OdaPI / 4, 1.5},
                                                 {-OdGeVector3d::kZAxis, OdaPI2, 1}, true);
  ASSERT_TRUE(vase) << m.error();
  EXPECT_TRUE(m.isValid(vase));
  // The base ends at 4, so reaching past 4.5 proves that the vase bulges as its end directions
  // ask. It must not rise above or sink below its outlines for that.
  EXPECT_GT(m.extents(vase).maxPoint.x, 4.5);
  EXPECT_NEAR(m.extents(vase).maxPoint.z, 10, 1e-6);
  EXPECT_NEAR(m.extents(vase).minPoint.z, 0, 1e-6);
}

TEST(Modeller, BodiesComeBackFromTheirRecords) {
  Modeller& m = modeller();
  // The drill is 20 long and parallel to the z axis, so that it goes right through the ball and
  // the cone.
  const auto cut = [&](const BodyShape& body, const OdGeVector3d& at) {
    const BodyShape drill = m.transformed(m.frustum(20, 1, 1, 1), OdGeMatrix3d::translation(at));
    return m.combine(body, {drill}, BodyOperation::kSubtract);
  };
  const BodyShape arc = m.wire(std::vector<BodyCurve>{
      std::make_shared<OdGeCircArc3d>(OdGePoint3d(), OdGeVector3d::kZAxis, OdGeVector3d::kXAxis, 1, 0, 2)});
  const BodyShape ellipse = m.wire(std::vector<BodyCurve>{
      std::make_shared<OdGeEllipArc3d>(OdGePoint3d(), OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, 2, 1, 0, 2)});
  // The choice covers flat, round, conical, elliptic and free surfaces as well as closed ones.
  // Open walls from an arc and from an ellipse are among them, too, so not everything here
  // encloses a volume.
  for (const BodyShape& body :
       {m.box(2, 3, 4), m.combine(m.box(2, 2, 2), {m.sphere(1.2)}, BodyOperation::kSubtract), m.torus(3, 1),
        m.frustum(3, 1, 1, 0), m.frustum(1, 3, 2, 1), m.extrude(arc, {0, 0, 1}, 0), m.extrude(ellipse, {0, 0, 1}, 0),
        m.revolve(ellipse, {5, 0, 0}, OdGeVector3d::kYAxis, 0, 1.5),
        m.transformed(m.sphere(1), OdGeMatrix3d::scaling(OdGeScale3d{1, 2, 3})),
        m.combine(m.transformed(m.sphere(7), OdGeMatrix3d::scaling(OdGeScale3d{2, 0.7, 1})), {m.box(40, 4, 3)},
                  BodyOperation::kUnite),
        m.thicken(waves(), 0.05, false),
        // With holes beside the poles, and beside the tip
        cut(m.sphere(5), {4, 0, 0}), cut(m.frustum(10, 5, 5, 0), {2.5, 0, 0})}) {
    ASSERT_TRUE(body) << m.error();
    for (bool binary : {false, true}) {
      BodyOutput out(binary);
      ASSERT_TRUE(m.write(body, out)) << m.error();
      int version = 0;
      BodyRecords records;
      const std::string stored = out.finish();
      ASSERT_TRUE(readBodyRecords(stored, version, records));
      const std::vector<BodyShape> back = m.read(version, records);
      ASSERT_EQ(back.size(), 1u) << m.error();
      EXPECT_NEAR(m.measure(back[0]).area, m.measure(body).area, 1e-3);
      EXPECT_NEAR(volume(back[0]), volume(body), 1e-4);
      // Equal volumes would not tell whether a surface came back with its seam elsewhere. The
      // number of the isolines and where they start do.
      EXPECT_EQ(isolinesOn(back[0]), isolinesOn(body));
      EXPECT_NEAR(distanceToIsolines(back[0]), distanceToIsolines(body), 1e-2);
      // Dividing the body may leave triangles with it. Writing it once more shows whether they get
      // into the output, since a few bytes of difference are all that is granted.
      m.triangles(body, 0.01);
      BodyOutput shown(binary);
      ASSERT_TRUE(m.write(body, shown)) << m.error();
      EXPECT_NEAR(shown.finish().size(), stored.size(), 10) << "triangles of pictures don't belong into files";
    }
  }
}

// They don't know the exact form that stands beside the records, and neither do we of theirs.
TEST(Modeller, OthersSeeTheSameFromTheRecordsAlone) {
  Modeller& m = modeller();
  // The box fills x and y from 0 to 40 and z from -20 to 20. It takes a quarter out of a ball, and
  // the cut runs along the axis through both poles.
  const BodyShape quarter = moved(m.box(40, 40, 40), {20, 20, 0}), beam = m.box(40, 4, 3);
  const OdGeMatrix3d stretch = OdGeMatrix3d::scaling(OdGeScale3d{2, 0.7, 1});
  const BodyShape egg = m.transformed(m.sphere(7), stretch);
  const struct {
    const char* name;
    BodyShape body;
  } cases[] = {
      {"what runs beside fine waves", m.thicken(waves(61), 0.2, false)},
      {"a ball cut along its axis", m.combine(m.sphere(7), {quarter}, BodyOperation::kSubtract)},
      {"a stretched one", m.combine(egg, {quarter}, BodyOperation::kSubtract)},
      {"a beam at the seam", m.combine(egg, {beam}, BodyOperation::kUnite)},
      {"a stretched ring", m.combine(m.transformed(m.torus(5, 2), stretch), {beam}, BodyOperation::kSubtract)}};
  for (const auto& [name, body] : cases) {
    ASSERT_TRUE(body) << name << ": " << m.error();
    BodyOutput out(false);
    ASSERT_TRUE(m.write(body, out)) << name;
    int version = 0;
    BodyRecords records;
    ASSERT_TRUE(readBodyRecords(out.finish(), version, records)) << name;
    // The records are renamed where they stand, not removed: others refer to them by their place,
    // and a gap would shift these references. The body then has to be built from the plain
    // records.
    for (auto& record : records)
      if (!record.empty() && record[0].starts_with("exact-")) record[0] = "unknown-attrib";
    const std::vector<BodyShape> seen = m.read(version, records);
    ASSERT_EQ(seen.size(), 1u) << name << ": " << m.error();
    // The ratio is compared, so that the thin sheet and the large ball are held to the same
    // precision.
    EXPECT_NEAR(volume(seen[0]) / volume(body), 1, 1e-3) << name;
  }
}

TEST(Modeller, TakesBallsAsOthersHaveChangedThem) {
  BodyOutput out(false);
  ASSERT_TRUE(modeller().write(modeller().sphere(10), out));
  int version = 0;
  BodyRecords records;
  ASSERT_TRUE(readBodyRecords(out.finish(), version, records));
  const auto ball = std::ranges::find(records, "sphere-surface", [](const auto& record) { return record.at(0); });
  ASSERT_NE(ball, records.end());
  (*ball)[4] = "-2";
  (*ball)[5] = "1";  // of its centre
  // The fields from 4 on hold the centre. The body that is read has to follow the changed numbers.
  const OdGePoint3d middle = modeller().extents(modeller().read(version, records).at(0)).center();
  EXPECT_NEAR(middle.distanceTo({-2, 1, 0}), 0, 1e-6);
  std::ranges::replace(*ball, "10", "20");
  // The radius is the field that reads "10". Doubled to 20, it gives 4/3 · π · 8000 = 33510.3.
  EXPECT_NEAR(volume(modeller().read(version, records).at(0)), 33510.3, 1);
}

TEST(Modeller, TakesSoundExactFormsOnly) {
  // The number of faces tells whether the letters were taken: 1 for the sound form, 0 for those
  // that must be refused.
  Modeller& m = modeller();
  const struct {
    const char* name;
    size_t faces;
    std::string letters;
  } cases[] = {
      {"a ball, as earlier versions wrote it", 1,
       R"(_P<003ml:i@:Cg1UKR13@E=3@DA585A_L6m\KfMi85Hd;20XHbTPCg1UKR13HG=SHFAU2Ta_Hf5dJFm^Lb0`2T=eLWIU<VAc83@:0@00)"
       R"(0000000062e4E?\QnCl00000003`?`00000000000AP]A5Ck8AU062e4E?\Q6L0000000000000000000?0o0@000000000062e4E?\Q)"
       R"(6L0000000000000000000?0o0@000000000062e4E?\QnKl00000003`?`0000000000@gEbMVEc834:0P0000000000000000000000)"
       R"(0000000000ML53<VY[6l00000000l;l000000000000000000?0o1e`D<bJV\K`0000000000000000000000000000000000000003`)"
       R"(?`0000000010D6m\NFM_KS=4830:D6m\NFM_KTm^E79YHFiWMFaQM6U_KW<P<0YCMG9VHF=ULb0a2P@0000000000000000000000000)"
       R"(000000000000000000000000000000000000l3l00000003`?`000000000000000000080000000000P00000000?0o000000000000)"
       R"(00000000@5AbJF5^IgE\HGAYKfic830:2UACJ65`IG<P<C0:1dR__9[begXn1e`D<bJVXCa8GHZ5cWMS^@000000001000010041004Z)"
       R"(1TR__9[begXn0@410P4000010000000000000000000062e4E?\Q6D0000400@00000:00000000004:0000000002X7B:nlV_;GNSh7)"
       R"(G1@c9ZJQ?4QMRXG>Mf>i000000000<0000400@400BX6B:nlV_;GNSh10@010@000000003B8C=oO=TB@5hhEBUjJQm00`8000030000)"
       R"(1P4000000000dR4cOgcI4T1N>5DYNVXO@0000@0100000@X00000000000P000000000:PI8[kbJl]Mj?P410@8400000@0000000000)"
       R"(0000000001P]A5Ck8AU000010040000020000000000120000000000Z1@01004100012@00000000001`00000000001P0000000001)"
       R"(1`000000000Z1018[kbJl]Mj?P400000000000010@4000001@000000000Z0`010041000010000000000Z0P01000000000`000000)"
       R"(000Z0041000000000P000000000Z0040000000000)"},
      {"bodies in the place of looks", 0,
       R"(c`0008`50g\:Cg1UKR13@E=3@DA585A_L6m\KfMi85Hd;20XHbTPCg1UKR13HG=SHFAU2Ta_Hf5dJFm^Lb0`2T=eLWIU<VAc830:@gEb)"
       R"(MVEc830:D6m\NFM_KS=4830:D6m\NFM_KTm^E79YHFiWMFaQM6U_KW<P<0YCMG9VHF=ULb0`2UAbJF5^IgE\HGAYKfic830:2UACJ65`)"
       R"(IG<P<PX00040000002X00@40000000020000000000020000000000020000000002X00@0000000000)"},
      {"a face without a surface", 0,
       R"(c`0001`iGi<:Cg1UKR13@E=3@DA585A_L6m\KfMi85Hd;20XHbTPCg1UKR13HG=SHFAU2Ta_Hf5dJFm^Lb0`2T=eLWIU<VAc830:@gEb)"
       R"(MVEc830:D6m\NFM_KS=4830:D6m\NFM_KTm^E79YHFiWMFaQM6U_KW<P<0YCMG9VHF=ULb0`2UAbJF5^IgE\HGAYKfic830:2UACJ65`)"
       R"(IG<P<PX4000000000;0l00000000000100400@0002X00@40000000020000000002X00@0000000000)"},
      {"a face that lies no way round", 0,
       R"(<@4003Y3HJmhf^?b;dS=Dg1f37IfM75E2<T_b<o9CjmD23?ADM18eUB0b2HF9bNVY7;ii2LWUVCViaD[670iUaJEYAZU52^HL34bh0DO)"
       R"(k1UaBL1HS>P214b0:DAX03^72<OP]9^`@R8MBm06M8fH1PGTieBVinLI^`336L[fc`\YbTc<Bbo=PLM0L6UAFV8bd=>6a7XJMo0AlP:6)"
       R"(iE`Q`AV91B3;SKSH?MK_VOGYNYDMKY<H6AR1B0^7BVAg@5Fb`E@bPPF`^hj94FOlPHaTQ<Sa`4cVQS;@WH4]6;0iP`VG<iQ8LPHW0FL@)"
       R"(2PeVG<iP9\HI<=\IfF7>@36L1IOQ;<@HcXeQ>2_42`b<G33U73066d`a:d`a2`?L:LPQ0:9Pk]:2^B:O6Bh2Bam<214X2`0G183Hg@@0)"
       R"(00)"},
      {"boxes in pairs of pairs, 17 deep", 0,
       R"(o`800>XIa41hf[EFjfhBDA3N?M`G:;ON_:oJeX;EURgjdmY@4gldZ@W4oa^:f8B`1<BTo^8iO0UO`:BnQJoAn0B^`1cXc\jid4RJW9?c)"
       R"(cIWiI^Hk\kG>n^fNGCm^e8m?g]U=[nme_LjUoK6fInnfb_HDMHL]mka]WGX]ml^5ea_J1eIm=?SJM\j7]U>cC2?dMgd4>eF3[KN4hAGQ)"
       R"(HNhYH;3eJeT>I0Q]3]8@T:in7DP3kCZ@7:AeD>J`O:6d@jQWLGC[G\PmC=k8d:hjUXB=LWjLc5Ra[MXAn6n\F@lb@_22=0L`D<j1=1a[)"
       R"(Zb;X@=87jHDP=ND;M8@?G_NbhoD>Co`Y?=^OmIZ32kOG6GGiO6j<1YoLUZnneiIfdVYfeeN:ELE]40O@kX:jXfEOcoo:@=oATZocmTe6)"
       R"(2[>JSLm^geOH:lM:_?oalo^OgmoNd8db3M?oZdP\YjU<;>=PJDh>`_dbTmBO3c9oHB96obkGh>a`]U8L5imV64LZ4X^8>4Km9B;SF8Fc)"
       R"(VR97ZXiD91HCLHckBeBIhci`_16I^\lBX\Q9OhW98^nS3\JVbA^V0kDh09^G\7T1aU63licGKZZh?J;LHMndL867?LR`aU19\YBoa2W@)"
       R"(DQ5h1Lk:TVaT0RMYY4DL<bX2O`IW5DF>E1dC58f\R>>:R\0iane@PBLYicUAi;b:`;MA1kW0Mj4F>o`NK9iRPLN30WlBVTZ:HU\@j8dE)"
       R"(EE8YXkMj8k95>Bn98ZnZB:b2IRP_XPe5PFXJSf3Sh2:bH14OQZJBY]R^2LC6e[Gd43iZ<iCc3E7TCJegFTE5_0m5h@:l5ibi2dF<1X]h)"
       R"(5cV40LdmLdDK=WHH2c[LA0kQ6f1bHS_1ORlhS0@M[X==11`n1h_7H?T0C^k0b@JL[<5e1YnkeOW<VifD`;R4X290A@@E02XP:0m@7T4i)"
       R"(P788FP5X1D5IP;88h[;;88RoQCB2n8^g4<C7D0Y1O=PV4LBo00T4lO4GAa2GC`a1G:YA176=A3P4ojZbnLU\maNJjC2^Ja<000)"},
  };
  for (const auto& [name, faces, letters] : cases) {
    // The body has no lump, only the attribute, which refers back to it. Any face that comes out
    // must therefore stem from the letters.
    const auto back = m.read(700, {{"body", "$1", "-1", "$-1", "$-1", "$-1", "$-1"},
                                   {"exact-tolvex-attrib", "$-1", "-1", "$-1", "$-1", "$0", "0", "1", letters}});
    // Refused letters don't spoil the reading: a body is returned all the same, but an empty one.
    ASSERT_EQ(back.size(), 1u) << name;
    EXPECT_EQ(m.parts(back[0]).faces.size(), faces) << name;
  }
}

TEST(Modeller, ShowsBodies) {
  Modeller& m = modeller();
  const BodyShape cylinder = m.frustum(2, 1, 1, 1);
  EXPECT_EQ(isolinesOn(cylinder), 4u);
  double area = 0;
  for (const BodyTriangles& face : m.triangles(cylinder, 0.001)) {
    for (size_t i = 0; i < face.faces.size(); i += 4) {
      const OdGePoint3d &a = face.points[face.faces[i + 1]], &b = face.points[face.faces[i + 2]],
                        &c = face.points[face.faces[i + 3]];
      const OdGeVector3d across = (b - a).crossProduct(c - a);
      area += across.length() / 2;
      // A cylinder bulges everywhere, so an outward triangle looks away from the centre. This
      // finds single triangles that are turned round, which the sum of areas would not.
      EXPECT_GT(across.dotProduct(a - m.extents(cylinder).center()), 0);
    }
  }
  // The side has 2π · 1 · 2 and the two discs have 2π together.
  EXPECT_NEAR(area, 6 * OdaPI, 0.05);
  // From above in front: the upper edges of a box are seen, three are hidden.
  const auto lines = m.project({m.box(2, 2, 2)}, {1, 2, 3}, {0, 0, 1}, {});
  // Three faces are turned to the viewer. The three edges that meet in the corner farthest away
  // are hidden; the other nine are seen.
  EXPECT_EQ(std::count_if(lines.begin(), lines.end(), [](const ProjectedEdge& e) { return e.isHidden; }), 3);
  EXPECT_EQ(lines.size(), 12u);
}

// However short the pieces of its rim are, they don't reach it.
TEST(Modeller, ShowsBodiesWithACornerBesideItsEdges) {
  BodyOutput out(false);
  ASSERT_TRUE(modeller().write(modeller().frustum(5, 2, 2, 2), out));
  int version = 0;
  BodyRecords records;
  ASSERT_TRUE(readBodyRecords(out.finish(), version, records));
  // The first point is moved out to 2.1, while the rim has a radius of 2. Its edges now end 0.1
  // away from the corner that they claim.
  const auto corner = std::ranges::find(records, "point", [](const auto& record) { return record.at(0); });
  ASSERT_NE(corner, records.end());
  (*corner)[4] = "2.1";
  const std::vector<BodyShape> bodies = modeller().read(version, records);
  ASSERT_EQ(bodies.size(), 1u) << modeller().error();
  size_t corners = 0;
  for (const BodyTriangles& face : modeller().triangles(bodies[0], 0.01)) corners += face.points.size();
  // The lower bound makes sure that something is shown at all, the upper one that the gap isn't
  // divided without end.
  EXPECT_GT(corners, 10u);
  EXPECT_LT(corners, 10000u);
}

// A point of one body that only touches the other, and a round outline that touches the edge of its face.
TEST(Modeller, ShowsAllFacesOfBodiesThatTouch) {
  Modeller& m = modeller();
  // The ball reaches to x = 5 - 20 = -15, which is just where the box ends, so it touches that
  // side in a single point.
  const BodyShape hollow = m.combine(m.box(30, 10, 30), {moved(m.sphere(20), {5, 0, 10})}, BodyOperation::kSubtract);
  const OdGeMatrix3d upright = OdGeMatrix3d::rotation(OdaPI / 2, OdGeVector3d::kXAxis);
  // The upright ring lies between y = -10 and 0 and touches the box's side at -10 along a circle.
  // Its outer radius of 40 reaches x = 15 - 40 = -25, the edge of that side.
  const BodyShape pierced = m.combine(m.box(50, 20, 50), {moved(m.transformed(m.torus(35, 5), upright), {15, -5, -20})},
                                      BodyOperation::kUnite);
  for (const BodyShape& body : {hollow, pierced}) {
    ASSERT_TRUE(body) << m.error();
    for (const BodyTriangles& face : m.triangles(body, 0)) EXPECT_FALSE(face.faces.empty());
  }
}

TEST(Modeller, StretchesBodies) {
  Modeller& m = modeller();
  OdGeMatrix3d wide;
  // Only x is doubled, so the bore becomes an ellipse, and the volume doubles: 2 · (64 - 4π).
  wide[0][0] = 2;
  const BodyShape drilled = m.combine(m.box(4, 4, 4), {m.frustum(8, 1, 1, 1)}, BodyOperation::kSubtract);
  const BodyShape body = m.transformed(drilled, wide);
  ASSERT_TRUE(body);
  EXPECT_NEAR(m.measure(body).volume, 2 * (64 - 4 * OdaPI), 1e-4);
  const BodyParts& parts = m.parts(body);
  // Planes and straight lines must still be known as such after the uneven stretch. The bore's
  // face and its two rims are the ones that don't count.
  EXPECT_EQ(std::ranges::count_if(parts.faces, [](const auto& face) { return face.isPlanar; }), 6);
  EXPECT_EQ(std::ranges::count_if(parts.edges, [](const auto& edge) { return edge.curve->isLinear(); }), 12);
}

TEST(Modeller, ReadsSoundBodiesBesideOthers) {
  Modeller& m = modeller();
  const auto stored = [&](const BodyShape& body) {
    BodyOutput out(false);
    // A lambda that returns a value can't use ASSERT_TRUE, which returns nothing, so the check
    // goes on after a failure.
    EXPECT_TRUE(m.write(body, out));
    return out.finish();
  };
  std::vector<std::string> texts{stored(m.box(1, 2, 3)), stored(m.sphere(1)), stored(m.box(2, 2, 2))};
  // Half a text stands between two sound ones. Its place in the result stays as a null body, so
  // that bodies and texts still match by index.
  texts[1].resize(texts[1].size() / 2);
  const std::vector<BodyShape> bodies =
      m.readEach(std::vector<std::string_view>{texts.begin(), texts.end()}, readBodyRecords);
  ASSERT_EQ(bodies.size(), 3u);
  ASSERT_TRUE(bodies[0] && !bodies[1] && bodies[2]);
  EXPECT_NEAR(m.measure(bodies[0]).volume, 6, 1e-6);
  EXPECT_NEAR(m.measure(bodies[2]).volume, 8, 1e-6);
}

TEST(Modeller, ATextThatBreaksOffGivesNoRecords) {
  int version = 0;
  BodyRecords records;
  EXPECT_FALSE(readBodyRecords("\n\n\n@\xa7", version, records));
}

// A rod with a round end, a groove around it and a key in its side, then hollow: the same wherever it lies.
TEST(Modeller, CombinesTheSameEverywhere) {
  Modeller& m = modeller();
  for (const double tilt : {0.0, 0.1, 0.5236}) {
    for (const double far : {0.0, 1e3, 1e5}) {
      // The factors work from right to left: the rod is turned about z, then about x, and shifted
      // last, by up to 200000 along y.
      const OdGeMatrix3d place = OdGeMatrix3d::translation({far, -2 * far, far / 2}) *
                                 OdGeMatrix3d::rotation(tilt, OdGeVector3d::kXAxis) *
                                 OdGeMatrix3d::rotation(tilt, OdGeVector3d::kZAxis);
      // The shift is applied first, within the rod's own directions. That way the parts keep their
      // places relative to each other, however the whole is turned.
      const auto at = [&](const BodyShape& body, const OdGeVector3d& by) {
        return m.transformed(body, place * OdGeMatrix3d::translation(by));
      };
      // The cylinder is 50 high from the ground, and half of the ball stands out at its end: 5000π
      // + 2000π/3 = 17000π/3.
      const BodyShape rod =
          m.combine(at(m.frustum(50, 10, 10, 10), {0, 0, 25}), {at(m.sphere(10), {0, 0, 50})}, BodyOperation::kUnite);
      EXPECT_NEAR(volume(rod), OdaPI * 17000 / 3, 0.01) << tilt << " " << far;
      const BodyShape torus = at(m.torus(12, 4), {0, 0, 25});
      EXPECT_NEAR(volume(m.combine(rod, {torus}, BodyOperation::kSubtract)), 17235.548, 0.01) << tilt << " " << far;
      const BodyShape key = at(m.box(8, 10, 20), {0, 10, 12});
      // The key covers x from -4 to 4 and begins at y = 5. Its share of the circle of radius 10 is
      // 100 · asin(0.4) + 4 · √84 less the 8 · 5 below the key, over a length of 20.
      const double half = std::asin(0.4), inside = 20 * (100 * half + 4 * std::sqrt(84.0) - 40);
      EXPECT_NEAR(volume(m.combine(rod, {key}, BodyOperation::kIntersect)), inside, 0.01) << tilt << " " << far;
      // Walls of 2 leave a hollow of radius 8: a cylinder from 2 to 50, which is 64 · 48 · π, and
      // half a ball of 1024π/3.
      EXPECT_NEAR(volume(m.shell(rod, {}, -2)), OdaPI * (17000.0 / 3 - 64 * 48 - 1024.0 / 3), 0.01)
          << tilt << " " << far;
    }
  }
  EXPECT_TRUE(m.shell(moved(m.box(0.1, 0.1, 0.1), {0.5, 0.5, 0.5}), {}, -0.01));
}

// The volumes for the size 1 are sums over lines through the solids.
TEST(Modeller, CombinesTheSameAtEverySize) {
  Modeller& m = modeller();
  for (const double size : {0.001, 0.1, 1.0, 1e3, 1e4}) {
    for (const OdGeVector3d& place : {OdGeVector3d(), OdGeVector3d(500000, 5800000, 80)}) {
      // Small bodies are tried at the origin only. At coordinates in the millions, few digits of a
      // double would be left for details of a thousandth.
      if (size < 1 && !place.isZeroLength()) continue;
      const auto ball = [&](double x, double y, double z, double radius) {
        return moved(m.sphere(radius * size), OdGeVector3d(x, y, z) * size + place);
      };
      // The modeller centres its cones on half their height. Adding that half makes z the height
      // of the base.
      const auto cone = [&](double x, double y, double z, double radius, double height) {
        return moved(m.frustum(height * size, radius * size, radius * size, 0),
                     OdGeVector3d(x, y, z + height / 2) * size + place);
      };
      const struct {
        BodyShape made;
        double volume;
      } cases[] = {
          {m.combine(ball(5, -1, 0, 9), {ball(-2, 3, 2, 8), cone(0, -3, 1, 3, 7)}, BodyOperation::kSubtract), 2216.12},
          {m.combine(cone(4, 5, 0, 8, 4), {ball(5, 3, 0, 7), ball(0, -3, 0, 8)}, BodyOperation::kUnite), 3108.59},
          {m.combine(ball(-3.23, 1.08, -0.95, 4.93), {cone(-2.14, -0.44, -2.5, 3.36, 4.74)}, BodyOperation::kIntersect),
           55.552},
      };
      // Volumes grow with the cube of the size, up to 1e12 times here, so they are divided by it
      // before the comparison.
      for (const auto& [made, expected] : cases)
        EXPECT_NEAR(volume(made) / std::pow(size, 3), expected, 2e-5 * expected) << size << " " << place.x;
    }
  }
}

// Seams that run into edges, rings that nearly touch: the kernel finds these at the second or third attempt only.
TEST(Modeller, CombinesWhatLiesUnluckily) {
  Modeller& m = modeller();
  // A square of side 10 and a height of 3 give a volume of 100. The ball takes about 24.5 of its
  // 33.5 out of it.
  const BodyShape pyramid = moved(m.pyramid(3, 4, 5 * std::sqrt(2), 0), {-4, 2, 3.5});
  EXPECT_NEAR(volume(m.combine(pyramid, {moved(m.sphere(2), {-4, 1, 3})}, BodyOperation::kSubtract)), 75.5336, 0.001);
  const BodyShape wedge = moved(m.wedge(4, 4, 5), {-2, 1, 6.5}), pillar = moved(m.frustum(7, 7, 7, 7), {0, 4, -0.5}),
                  ring = moved(m.torus(4, 3), {-2, 4, 5}), ball = moved(m.sphere(4), {3, -3, 3});
  EXPECT_NEAR(volume(m.combine(ball, {ring, wedge, pillar}, BodyOperation::kSubtract)), 201.954, 0.01);
  const OdGeVector3d far(500000, 5800000, -20);  // here nothing was cut off, and a second look at points agreed
  const BodyShape block = moved(m.box(400, 400, 800), far + OdGeVector3d(-200, 200, 600));
  const std::vector<BodyShape> tools{
      moved(m.pyramid(700, 4, 800 * std::sqrt(2), 0), far + OdGeVector3d(-100, 300, 850)),
      moved(m.torus(500, 200), far + OdGeVector3d(0, -300, 0)),
      moved(m.sphere(800), far + OdGeVector3d(-100, -100, -200))};
  // The block has 128 million, of which about 3.4 percent remain. A tool that cut nothing off
  // would miss this by far more than 100.
  EXPECT_NEAR(volume(m.combine(block, tools, BodyOperation::kSubtract)), 4345107, 100);
}

TEST(Modeller, SweepsAndLoftsTheSameAtEverySize) {
  Modeller& m = modeller();
  // Builds the same pipe and the same loft at a given size and returns both volumes, so that the
  // sizes differ in nothing but scale.
  const auto made = [&](double size) {
    const auto disc = [&](double x, double y, double z, double radius) {
      const OdGePoint3d center = OdGePoint3d() + OdGeVector3d(x, y, z) * size;
      return m.face(OdGePlane(center, {0, 0, 1}),
                    {{std::make_shared<OdGeCircArc3d>(center, OdGeVector3d(0, 0, 1), radius * size)}});
    };
    OdGeNurbsData bent;  // as drawn splines are: a parameter grows by about one for each unit of length
    bent.degree = 3;
    // The knots are scaled with the points: the parameter runs from 0 to 11 at size 1 and from 0
    // to 110 at size 10. Four points of degree 3 need these eight knots.
    for (const double knot : {0, 0, 0, 0, 11, 11, 11, 11}) bent.knots.push_back(knot * size);
    for (const OdGePoint3d& p : {OdGePoint3d(), OdGePoint3d(0, 1, 4), OdGePoint3d(3, 3, 6), OdGePoint3d(2, 0, 10)})
      bent.points.append(OdGePoint3d() + OdGeVector3d(p.x, p.y, p.z) * size);
    const BodyCurve path = std::make_shared<OdGeNurbCurve3d>(std::move(bent));
    return std::pair(volume(m.sweep(disc(0, 0, 0, 0.5), {&path, 1}, {})),
                     volume(m.loft({disc(0, 0, 0, 3), disc(1, 0, 4, 2), disc(0, 1, 8, 4)}, false, false, true)));
  };
  // The loft is held against a known volume. The sweep has none here and serves as the measure for
  // the larger ones.
  const auto [swept, lofted] = made(1);
  EXPECT_NEAR(lofted, 171.956, 0.001);
  for (const double size : {10.0, 1e4}) {
    const auto [largeSwept, largeLofted] = made(size);
    EXPECT_NEAR(largeSwept / std::pow(size, 3), swept, 1e-3 * swept) << size;
    EXPECT_NEAR(largeLofted / std::pow(size, 3), lofted, 1e-5 * lofted) << size;
  }
}

TEST(Modeller, SweepsAlongLinesThatHardlyBend) {
  Modeller& m = modeller();
  const OdGeMatrix3d turn = OdGeMatrix3d::rotation(0.9, OdGeVector3d(3, 1, 2).normal());
  OdGePoint3dArray p;
  // The second leg rises by 0.01 over 10, a bend of a thousandth, while the third turns aside by
  // about 27 degrees. The path thus has both hardly visible bends and clear ones.
  for (const OdGePoint3d& corner : {OdGePoint3d(0, 0, 0), {10, 0, 0}, {20, 0, 0.01}, {30, 5, 0}, {40, 5, 0.02}})
    p.append(turn * corner);
  std::vector<BodyCurve> path;
  double length = 0;
  for (size_t i = 0; i + 1 < p.size(); ++i) {
    path.push_back(std::make_shared<OdGeLineSeg3d>(p[i], p[i + 1]));
    length += p[i].distanceTo(p[i + 1]);
  }
  const OdGeVector3d along = turn * OdGeVector3d::kXAxis;
  const auto circle = [&](double radius) {
    return std::vector<BodyCurve>{std::make_shared<OdGeCircArc3d>(p[0], along, radius)};
  };
  const BodyShape tube = m.sweep(m.face(OdGePlane(p[0], along), {circle(1), circle(0.8)}), path, {});
  ASSERT_TRUE(tube) << m.error();
  // The profile is a ring from 0.8 to 1 around the path. At a corner, what the inner side loses
  // the outer one gains, so the volume is the area of the ring times the length of the path.
  EXPECT_NEAR(volume(tube), OdaPI * (1 - 0.64) * length, 1e-5);
}

// Between a rounded rectangle and a circle the sides meet at slight angles, which change on their way.
TEST(Modeller, MakesLoftsOfDifferentOutlinesHollow) {
  Modeller& m = modeller();
  const OdGePlane ground(OdGePoint3d::kOrigin, OdGeVector3d::kZAxis), above({0, 0, 100}, OdGeVector3d::kZAxis);
  std::vector<BodyCurve> outline;
  const OdGePoint3d middles[] = {{28, 20, 0}, {-28, 20, 0}, {-28, -20, 0}, {28, -20, 0}};
  for (int i = 0; i < 4; ++i) {
    // The directions turn by a quarter for each corner. The first arc runs from (36, 20) to (28,
    // 28), and the line after it goes on to (-28, 28), where the second arc begins.
    const OdGeVector3d out = OdGeMatrix3d::rotation(i * OdaPI2, OdGeVector3d::kZAxis) * OdGeVector3d(8, 0, 0);
    const OdGeVector3d next = OdGeVector3d::kZAxis.crossProduct(out);
    outline.push_back(std::make_shared<OdGeCircArc3d>(middles[i], OdGeVector3d::kZAxis, out / 8, 8, 0, OdaPI2));
    outline.push_back(line(middles[i] + next, middles[(i + 1) % 4] + next));
  }
  const BodyCurve circle = std::make_shared<OdGeCircArc3d>(OdGePoint3d(0, 0, 100), OdGeVector3d::kZAxis, 14);
  const BodyShape shoulder = m.loft({m.face(ground, {outline}), m.face(above, {{circle}})}, true, false, true);
  ASSERT_TRUE(shoulder) << m.error();
  const auto& faces = m.parts(shoulder).faces;
  const auto isTop = [](const BodyParts::Face& face) { return face.isPlanar && face.plane.normal().z > 0.9; };
  const int top = int(std::ranges::find_if(faces, isTop) - faces.begin());
  // The circle of radius 14 on top is left open and bears no wall, so its area is taken off. For
  // so thin a wall, the volume is nearly the remaining area times the thickness.
  const double skin = m.measure(shoulder).area - OdaPI * 14 * 14, thickness = 0.1;
  EXPECT_NEAR(volume(m.shell(shoulder, {&top, 1}, -thickness)) / (skin * thickness), 1, 5e-3) << m.error();
}

// Whichever way it is turned, also where it runs into itself by a hair.
TEST(Modeller, RefusesPipesThatRunIntoThemselves) {
  Modeller& m = modeller();
  const OdGePoint3dArray wave{{0, 0, 0}, {5, 3, 0}, {10, -3, 0}, {15, 0, 0}};  // bends by a radius of 1.228
  const OdGePoint3dArray loop{{0, 0, 0}, {10, 0, 0}, {15, 5, 0}, {10, 10, 0}, {5, 5, 0}, {5, -10, 0}};
  OdGePoint3dArray rising = loop;
  // Each point is raised by its index. Where the loop crosses its beginning, the two stretches are
  // then about 4 apart, enough for a pipe 2 thick.
  for (size_t i = 0; i < rising.size(); ++i) rising[i].z = double(i);
  // The radii 1.2 and 1.25 lie on either side of the tightest bend of 1.228. The flat loop crosses
  // itself, so there even a radius of 0.03 has to be refused.
  const struct {
    const char* name;
    const OdGePoint3dArray& points;
    double radius;
    bool isSound;
  } cases[] = {{"wave", wave, 1.2, true},
               {"tight wave", wave, 1.25, false},
               {"loop", loop, 0.5, false},
               {"thin loop", loop, 0.03, false},
               {"rising loop", rising, 1, true}};
  for (const double angle : {0.0, 0.9, 2.6}) {
    const OdGeMatrix3d turn = OdGeMatrix3d::rotation(angle, OdGeVector3d(3, 1, 2).normal());
    for (const auto& [name, points, radius, isSound] : cases) {
      OdGePoint3dArray p;
      for (const OdGePoint3d& point : points) p.append(turn * point);
      const BodyCurve path = std::make_shared<OdGeNurbCurve3d>(p, p[1] - p[0], p[p.size() - 1] - p[p.size() - 2]);
      // The direction is taken from the curve itself, so that the disc stands square on its start
      // after the turn, too.
      const OdGeVector3d along = path->firstDeriv(path->getInterval().lowerBound()).normal();
      const BodyShape disc = m.face(OdGePlane(p[0], along), {{std::make_shared<OdGeCircArc3d>(p[0], along, radius)}});
      EXPECT_EQ(m.sweep(disc, {&path, 1}, {}) != nullptr, isSound) << name << " at " << angle << ": " << m.error();
    }
  }
}

}  // namespace
