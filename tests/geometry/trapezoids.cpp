/*
 * Samples the plane to check that the trapezoids made from random loops cover a point once where
 * an odd number of loops hold it, and not at all elsewhere.
 */
#include "geometry/trapezoids.h"

#include <gtest/gtest.h>

#include <random>

#include "geometry/polygon.h"

// On a grid edges also meet, or lie on one another.
TEST(Trapezoids, CoverOnceWhatOutlinesThatCrossThemselvesEnclose) {
  std::mt19937 random(1);
  for (const double grid : {0.0, 10.0}) {
    std::vector<OdGePoint2dArray> loops(3);
    for (OdGePoint2dArray& loop : loops) {
      const auto place = [&] {
        const double any = std::uniform_real_distribution(0.0, 100.0)(random);
        // Without a grid the number stays as it is; on a grid of 10, 47.3 becomes 50, so corners
        // often coincide.
        return grid > 0 ? std::round(any / grid) * grid : any;
      };
      for (int i = 0; i < 20; ++i) loop.append({place(), place()});
    }
    const std::vector<Trapezoid> pieces = trapezoidsOf(loops);
    for (double y = 0.37; y < 100; y += 1.9) {
      for (double x = 0.41; x < 100; x += 1.7) {
        const auto holds = [&](const Trapezoid& piece) {
          // Runs from 0 at the low side to 1 at the high one. The half-open borders give a point
          // on a shared side to one piece.
          const double part = (y - piece.low) / (piece.high - piece.low);
          return part > 0 && part <= 1 && x >= std::lerp(piece.lowLeft, piece.highLeft, part) &&
                 x < std::lerp(piece.lowRight, piece.highRight, part);
        };
        const auto isWithin = [&](const OdGePoint2dArray& loop) { return isInside(loop, {x, y}); };
        ASSERT_EQ(std::ranges::count_if(pieces, holds), std::ranges::count_if(loops, isWithin) % 2) << x << ", " << y;
      }
    }
  }
}
