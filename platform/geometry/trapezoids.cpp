#include "geometry/trapezoids.h"

#include "geometry/edge_tree.h"

namespace {

struct Edge {
  OdGePoint2d low, high;
  const Edge* right = nullptr;  // the right side of the trapezoid that starts at this edge, null if none
  double from = 0;              // Y where that trapezoid starts

  double at(double y) const { return low.x + (high.x - low.x) * std::clamp((y - low.y) / (high.y - low.y), 0.0, 1.0); }
};

// Y values of all ends and intersections. Between consecutive ones the edges keep their order.
std::vector<double> levelsOf(const std::vector<Edge>& edges) {
  std::vector<double> levels;
  std::vector<EdgeTree::Entry> entries;
  for (const Edge& edge : edges) {
    levels.push_back(edge.low.y);
    levels.push_back(edge.high.y);
    OdGeExtents2d box;
    box.addPoint(edge.low);
    box.addPoint(edge.high);
    entries.push_back({box, int(entries.size())});
  }
  EdgeTree(std::move(entries)).visitPairs([&](int i, int k) {
    const Edge &a = edges[size_t(i)], &b = edges[size_t(k)];
    const double low = std::max(a.low.y, b.low.y), high = std::min(a.high.y, b.high.y);
    const double below = a.at(low) - b.at(low), above = a.at(high) - b.at(high);
    if (low < high && below * above < 0) levels.push_back(low + (high - low) * below / (below - above));
  });
  std::ranges::sort(levels);
  levels.erase(std::unique(levels.begin(), levels.end()), levels.end());
  return levels;
}

}  // namespace

std::vector<Trapezoid> trapezoidsOf(const std::vector<OdGePoint2dArray>& loops) {
  std::vector<Edge> edges;
  for (const OdGePoint2dArray& loop : loops) {
    for (size_t i = 0; i < loop.size(); ++i) {
      const auto [low, high] =
          std::minmax(loop[i], loop[(i + 1) % loop.size()], [](auto& a, auto& b) { return a.y < b.y; });
      if (low.y < high.y) edges.push_back({low, high});
    }
  }
  std::ranges::sort(edges, {}, [](const Edge& edge) { return edge.low.y; });

  std::vector<Trapezoid> done;
  // A trapezoid only continues while both of its sides do.
  const auto lead = [&](Edge& left, const Edge* right, double y) {
    if (left.right == right) return;
    if (const Edge* side = left.right)
      done.push_back({left.from, y, left.at(left.from), side->at(left.from), left.at(y), side->at(y)});
    left.right = right;
    left.from = y;
  };
  const std::vector<double> levels = levelsOf(edges);
  std::vector<std::pair<double, Edge*>> here;  // edges between these levels, with their X in the middle
  size_t next = 0;
  for (size_t i = 0; i < levels.size(); ++i) {
    const double y = levels[i], middle = i + 1 < levels.size() ? (y + levels[i + 1]) / 2 : y;
    const auto ends = [&](const auto& one) { return one.second->high.y <= y; };
    for (const auto& one : here)
      if (ends(one)) lead(*one.second, nullptr, y);
    std::erase_if(here, ends);
    for (; next < edges.size() && edges[next].low.y <= y; ++next) here.emplace_back(0, &edges[next]);
    for (auto& [x, edge] : here) x = edge->at(middle);
    std::ranges::stable_sort(here, {}, [](const auto& one) { return one.first; });
    for (size_t k = 0; k < here.size(); ++k)
      lead(*here[k].second, k % 2 == 0 && k + 1 < here.size() ? here[k + 1].second : nullptr, y);
  }
  return done;
}
