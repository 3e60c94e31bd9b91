// Static tree of bounding boxes (R-tree): finds the edges that touch a box, and the one nearest to a point.
#pragma once
#include "geometry/point.h"

class EdgeTree {
 public:
  struct Entry {
    OdGeExtents2d box;
    int index;     // index of the edge
    int rank = 0;  // searches can exclude ranks from a limit on
  };
  EdgeTree() = default;
  explicit EdgeTree(std::vector<Entry> entries);

  // Calls found(index) for each entry whose box touches this one.
  template <class Found>
  void visit(const OdGeExtents2d& box, const Found& found) const {
    if (!entries_.empty()) visit(box, found, levels_.size() - 1, 0);
  }
  // Calls found(index, index) once for each pair of entries whose boxes touch.
  template <class Found>
  void visitPairs(const Found& found) const {
    if (!entries_.empty()) visitPairs(found, levels_.size() - 1, 0, 0);
  }
  // The entry with the smallest distanceOf(index) among those with a rank below rankBelow; -1 if none is nearer than
  // `distance`.
  template <class Distance>
  int nearest(OdGePoint2d p, int rankBelow, const Distance& distanceOf, double& distance) const {
    int best = -1;
    if (!entries_.empty()) nearest(p, rankBelow, distanceOf, distance, best, levels_.size() - 1, 0);
    return best;
  }

 private:
  static constexpr size_t fan = 8;
  struct Group {
    OdGeExtents2d box;
    int rank;  // lowest rank in the group
  };
  static bool touch(const OdGeExtents2d& a, const OdGeExtents2d& b) {
    return a.minPoint.x <= b.maxPoint.x && b.minPoint.x <= a.maxPoint.x && a.minPoint.y <= b.maxPoint.y &&
           b.minPoint.y <= a.maxPoint.y;
  }
  static double distanceTo(const OdGeExtents2d& box, OdGePoint2d p) {
    double x = std::max({box.minPoint.x - p.x, p.x - box.maxPoint.x, 0.0});
    double y = std::max({box.minPoint.y - p.y, p.y - box.maxPoint.y, 0.0});
    return std::sqrt(x * x + y * y);
  }

  template <class Found>
  void visit(const OdGeExtents2d& box, const Found& found, size_t level, size_t group) const {
    if (!touch(levels_[level][group].box, box)) return;
    size_t first = group * fan, end = first + fan;
    if (level > 0) {
      end = std::min(end, levels_[level - 1].size());
      for (size_t i = first; i < end; ++i) visit(box, found, level - 1, i);
      return;
    }
    end = std::min(end, entries_.size());
    for (size_t i = first; i < end; ++i) {
      if (touch(entries_[i].box, box)) found(entries_[i].index);
    }
  }

  // Pairs from two groups of one level, or within one group if a == b.
  template <class Found>
  void visitPairs(const Found& found, size_t level, size_t a, size_t b) const {
    const auto among = [&](const auto& below, const auto& go) {
      const size_t endA = std::min((a + 1) * fan, below.size()), endB = std::min((b + 1) * fan, below.size());
      for (size_t i = a * fan; i < endA; ++i) {
        if (a != b && !touch(below[i].box, levels_[level][b].box)) continue;
        for (size_t k = a == b ? i : b * fan; k < endB; ++k) {
          if (i == k || touch(below[i].box, below[k].box)) go(i, k);
        }
      }
    };
    if (level > 0) {
      among(levels_[level - 1], [&](size_t i, size_t k) { visitPairs(found, level - 1, i, k); });
    } else {
      among(entries_, [&](size_t i, size_t k) {
        if (i != k) found(entries_[i].index, entries_[k].index);
      });
    }
  }

  // Visits the nearest groups first, to exclude others early.
  template <class Distance>
  void nearest(OdGePoint2d p, int rankBelow, const Distance& distanceOf, double& distance, int& best, size_t level,
               size_t group) const {
    size_t first = group * fan,
           count = std::min(fan, (level > 0 ? levels_[level - 1].size() : entries_.size()) - first);
    std::pair<double, size_t> order[fan];
    size_t kept = 0;
    for (size_t i = first; i < first + count; ++i) {
      int rank = level > 0 ? levels_[level - 1][i].rank : entries_[i].rank;
      if (rank >= rankBelow) continue;
      double away = distanceTo(level > 0 ? levels_[level - 1][i].box : entries_[i].box, p);
      if (away >= distance) continue;
      size_t place = kept++;
      for (; place > 0 && order[place - 1].first > away; --place) order[place] = order[place - 1];
      order[place] = {away, i};
    }
    for (size_t k = 0; k < kept && order[k].first < distance; ++k) {
      size_t i = order[k].second;
      if (level > 0) {
        nearest(p, rankBelow, distanceOf, distance, best, level - 1, i);
      } else if (double away = distanceOf(entries_[i].index); away < distance) {
        distance = away;
        best = entries_[i].index;
      }
    }
  }

  std::vector<Entry> entries_;
  // From the lowest level up; each group contains `fan` entries of the level below.
  std::vector<std::vector<Group>> levels_;
};
