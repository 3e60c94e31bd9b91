#include "geometry/edge_tree.h"

#include <climits>

EdgeTree::EdgeTree(std::vector<Entry> entries) : entries_(std::move(entries)) {
  auto byX = [](const Entry& a, const Entry& b) {
    return a.box.minPoint.x + a.box.maxPoint.x < b.box.minPoint.x + b.box.maxPoint.x;
  };
  auto byY = [](const Entry& a, const Entry& b) {
    return a.box.minPoint.y + a.box.maxPoint.y < b.box.minPoint.y + b.box.maxPoint.y;
  };
  std::sort(entries_.begin(), entries_.end(), byX);
  size_t groups = (entries_.size() + fan - 1) / fan;
  size_t column = fan * std::max<size_t>(1, size_t(std::ceil(std::sqrt(double(groups)))));
  for (size_t i = 0; i < entries_.size(); i += column) {
    std::sort(entries_.begin() + i, entries_.begin() + std::min(i + column, entries_.size()), byY);
  }
  auto gather = [this](const auto& below) {
    std::vector<Group> groups((below.size() + fan - 1) / fan, Group{{}, INT_MAX});
    for (size_t i = 0; i < below.size(); ++i) {
      groups[i / fan].box.addExt(below[i].box);
      groups[i / fan].rank = std::min(groups[i / fan].rank, below[i].rank);
    }
    levels_.push_back(std::move(groups));
  };
  if (entries_.empty()) return;
  gather(entries_);
  while (levels_.back().size() > 1) gather(std::vector<Group>(levels_.back()));
}
