// Many corners in groups: what lies within is the same as where each edge is looked at.
#include "geometry/outlines.h"

#include <gtest/gtest.h>

#include <random>

TEST(Outlines, SayTheSameAsSinglePolygons) {
  std::mt19937 random(7);
  const auto place = [&] {
    return OdGePoint2d(random() % 40, random() % 40);
  };  // many on corners and in line with them
  std::vector<OdGePoint2dArray> loops;
  for (int corners : {500, 60, 1}) {
    loops.emplace_back();
    for (int i = 0; i < corners; ++i) loops.back().append(place());
  }
  const Outlines outlines(loops);
  for (int i = 0; i < 500; ++i) {
    const OdGePoint2d p = place(), q = place() + OdGeVector2d(i % 2 * 0.5, 0);
    bool isIn = false;
    int turns = 0;
    for (const OdGePoint2dArray& loop : loops) {
      isIn ^= isInside(loop, p);
      for (size_t k = 0; k < loop.size(); ++k) turns += turnAround(p, loop[k], loop[(k + 1) % loop.size()]);
    }
    ASSERT_EQ(outlines.hold(p), isIn);
    ASSERT_EQ(outlines.turnsAround(p), turns);
    ASSERT_EQ(outlines.partsInside(p, q), partsInside(loops, p, q));
  }
}
