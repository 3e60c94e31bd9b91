// Measures intersecting two planar curves, by type.
#include <chrono>
#include <cstdio>
#include <random>

#include "geometry/arc2d.h"
#include "geometry/ellipse2d.h"
#include "geometry/intersect2d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"

int main() {
  std::mt19937 random(1);
  auto number = [&](double lo, double hi) { return std::uniform_real_distribution<>(lo, hi)(random); };
  auto point = [&] { return OdGePoint2d(number(0, 10), number(0, 10)); };
  constexpr int count = 200;
  const char* names[] = {"segment", "arc", "ellipse", "spline"};
  std::vector<OdGeCurve2dPtr> curves[4];
  for (int i = 0; i < count; ++i) {
    double angle = number(0, Oda2PI);
    OdGeVector2d major(std::cos(angle), std::sin(angle));
    curves[0].push_back(std::make_unique<OdGeLineSeg2d>(point(), point()));
    curves[1].push_back(std::make_unique<OdGeCircArc2d>(point(), point(), number(0.1, 2)));
    curves[2].push_back(std::make_unique<OdGeEllipArc2d>(point(), major, major.perpVector(), 3, 1));
    curves[3].push_back(std::make_unique<OdGeNurbCurve2d>(
        3, OdGeKnotVector({0, 0, 0, 0, 1, 2, 2, 2, 2}), OdGePoint2dArray{point(), point(), point(), point(), point()}));
  }
  OdArray<OdGeMeeting2d> found;
  for (int a = 0; a < 4; ++a) {
    for (int b = a; b < 4; ++b) {
      size_t points = 0;
      auto start = std::chrono::steady_clock::now();
      for (const auto& x : curves[a]) {
        for (const auto& y : curves[b]) {
          intersect(*x, *y, OdGeContext::gTol, found);
          points += found.size();
        }
      }
      double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
      std::printf("%-8s %-8s %8.3f us each, %6zu points\n", names[a], names[b], seconds * 1e6 / (count * count),
                  points);
    }
  }
}
