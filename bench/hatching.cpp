// Measures finding the region around a point in a drawing with many edges: the preparation, and each pick.
#include <chrono>
#include <cstdio>
#include <random>
#include <utility>

#include "geometry/hatch_builder.h"

// Adds rows of rooms, each with a door opening closed by an arc, a column and a table.
static void addRooms(OdGeHatchBuilder& builder, int edges) {
  int rooms = edges / 10, columns = std::max(1, int(std::sqrt(rooms)));
  for (int i = 0; i < rooms; ++i) {
    double x = i % columns * 5.0, y = i / columns * 4.0;
    builder.addPolyline({{x, y}, {x + 5, y}, {x + 5, y + 4}, {x, y + 4}, {x, y}}, {});
    builder.addCircle({x + 1, y + 1}, 0.2);
    builder.addPolyline({{x + 2, y + 2}, {x + 3, y + 2}, {x + 3, y + 3}, {x + 2, y + 3}, {x + 2, y + 2}}, {});
    builder.addCirArc({x + 4, y}, {x + 4.3, y + 0.7}, {x + 5, y + 1});
  }
}

int main() {
  std::mt19937 random(1);
  for (int edges : {1000, 10000, 100000}) {
    auto start = std::chrono::steady_clock::now();
    auto seconds = [&] {
      auto now = std::chrono::steady_clock::now();
      return std::chrono::duration<double>(now - std::exchange(start, now)).count();
    };
    OdGeHatchBuilder builder(true, 0, 0.01);
    addRooms(builder, edges);
    start = std::chrono::steady_clock::now();
    builder.evaluateHatch();
    double evaluated = seconds();
    constexpr int picks = 1000;
    OdArray<OdGeHatchLoop> loops;
    size_t found = 0;
    double side = std::sqrt(edges / 10) * 4;
    for (int i = 0; i < picks; ++i) {
      double x = std::uniform_real_distribution<>(0, side)(random),
             y = std::uniform_real_distribution<>(0, side)(random);
      builder.getLoops({x, y}, loops);
      found += loops.size();
    }
    std::printf("%7d edges: evaluated in %7.1f ms, each pick %6.1f us, %zu loops\n", edges, evaluated * 1e3,
                seconds() * 1e6 / picks, found);
  }
}
