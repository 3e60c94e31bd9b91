#include "geometry/trapezoids.h"

namespace {

struct Edge {
  OdGePoint2d low, high;
  double at(double y) const { return low.x + (high.x - low.x) * std::clamp((y - low.y) / (high.y - low.y), 0.0, 1.0); }
};

// The trapezoid of a strip between two levels, and the edges at its sides.
struct Open {
  const Edge *left, *right;
  Trapezoid piece;
};

// Edges of one strip that cross within it; the lowest crossing, or the top.
double firstCrossing(std::vector<const Edge*>& edges, double low, double high) {
  double first = high;
  std::ranges::sort(edges, {}, [&](const Edge* edge) { return std::pair(edge->at(low), edge->at(high)); });
  for (size_t i = 0; i + 1 < edges.size(); ++i) {
    const double below = edges[i + 1]->at(low) - edges[i]->at(low), above = edges[i + 1]->at(high) - edges[i]->at(high);
    if (above >= 0) continue;
    const double y = low + (high - low) * below / (below - above);
    if (y > low + (high - low) * 1e-9) first = std::min(first, y);
  }
  return first;
}

}  // namespace

std::vector<Trapezoid> trapezoidsOf(const std::vector<OdGePoint2dArray>& loops) {
  std::vector<Edge> edges;
  std::vector<double> levels;
  for (const OdGePoint2dArray& loop : loops) {
    for (size_t i = 0; i < loop.size(); ++i) {
      OdGePoint2d a = loop[i], b = loop[(i + 1) % loop.size()];
      levels.push_back(a.y);
      if (a.y > b.y) std::swap(a, b);
      if (a.y < b.y) edges.push_back({a, b});
    }
  }
  std::ranges::sort(levels);
  levels.erase(std::unique(levels.begin(), levels.end()), levels.end());
  std::ranges::sort(edges, {}, [](const Edge& edge) { return edge.low.y; });

  std::vector<Trapezoid> done;
  std::vector<Open> open;
  std::vector<const Edge*> here;
  size_t next = 0;
  for (size_t i = 0; i + 1 < levels.size(); ++i) {
    const double top = levels[i + 1];
    for (double low = levels[i]; low < top;) {
      std::erase_if(here, [&](const Edge* edge) { return edge->high.y <= low; });
      for (; next < edges.size() && edges[next].low.y <= low; ++next) here.push_back(&edges[next]);
      const double high = firstCrossing(here, low, top);
      std::vector<Open> now;
      for (size_t k = 0; k + 1 < here.size(); k += 2) {
        const Edge *left = here[k], *right = here[k + 1];
        const auto below =
            std::ranges::find_if(open, [&](const Open& one) { return one.left == left && one.right == right; });
        Open one{left, right, {low, high, left->at(low), right->at(low), left->at(high), right->at(high)}};
        if (below != open.end()) {  // goes on between the same edges
          one.piece.low = below->piece.low, one.piece.lowLeft = below->piece.lowLeft;
          one.piece.lowRight = below->piece.lowRight;
          open.erase(below);
        }
        now.push_back(one);
      }
      for (const Open& one : open) done.push_back(one.piece);
      open = std::move(now);
      low = high;
    }
  }
  for (const Open& one : open) done.push_back(one.piece);
  return done;
}
