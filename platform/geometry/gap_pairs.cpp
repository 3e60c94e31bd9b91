/*
 * Finds candidate gaps around each free end with a box tree, sorts them all by width and accepts
 * them greedily, so the narrowest gaps are closed first.
 */
#include "geometry/gap_pairs.h"

#include <tuple>

#include "geometry/edge_tree.h"

std::vector<std::pair<int, int>> pairFreeEnds(const std::vector<FreeEnd>& ends, double gap, InterruptPoll& poll) {
  struct Gap {
    double width;
    int a, b;
    // The indices break ties between equal widths, so the result doesn't depend on the order of
    // the search.
    auto key() const { return std::tuple(width, a, b); }
    bool operator<(const Gap& other) const { return key() < other.key(); }
  };
  // Limits the candidates per end; a large gap would pair every end with every other.
  constexpr size_t mostPartners = 16;
  std::vector<EdgeTree::Entry> entries;
  for (int i = 0; i < int(ends.size()); ++i) entries.push_back({{ends[i].point, ends[i].point}, i});
  EdgeTree tree(std::move(entries));
  std::vector<Gap> gaps, partners;
  auto atOneStroke = [&](const FreeEnd& a, const FreeEnd& b) {
    return (a.edge == b.edge || a.otherEnd == b.otherEnd) && a.edgeLength <= gap && b.edgeLength <= gap;
  };
  for (int i = 0; i < int(ends.size()); ++i) {
    poll();
    partners.clear();
    OdGeExtents2d reach{ends[i].point - OdGeVector2d(gap, gap), ends[i].point + OdGeVector2d(gap, gap)};
    tree.visit(reach, [&](int k) {
      double width = ends[i].point.distanceTo(ends[k].point);
      // The search box is square, so its corners lie up to 1.41 · gap away and the distance must
      // be checked.
      if (i == k || width > gap || atOneStroke(ends[i], ends[k])) return;
      // A gap can be found from both ends; the lower index comes first, so both copies are equal
      // and `used` drops the second.
      partners.push_back({width, std::min(i, k), std::max(i, k)});
    });
    if (partners.size() > mostPartners) {
      // Moves the nearest partners to the front without a full sort.
      std::nth_element(partners.begin(), partners.begin() + mostPartners, partners.end());
      partners.resize(mostPartners);
    }
    gaps.insert(gaps.end(), partners.begin(), partners.end());
  }
  std::sort(gaps.begin(), gaps.end());
  std::vector<bool> used(ends.size());
  std::vector<std::pair<int, int>> pairs;
  for (const Gap& g : gaps) {
    if (used[g.a] || used[g.b]) continue;
    used[g.a] = used[g.b] = true;
    pairs.push_back({g.a, g.b});
  }
  return pairs;
}
