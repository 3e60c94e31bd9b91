/*
 * Packs a fixed list of entries into a tree of boxes, bottom up. Sorting puts neighbours next to
 * each other; each run of `fan` entries then shares a box, and so do runs of boxes, until one root
 * is left. No child links are stored: the children of group g start at g · fan one level below, so
 * the searches depend on this order.
 */
#include "geometry/edge_tree.h"

#include <climits>

// Sorts the entries into vertical strips and each strip by height (sort-tile-recursive packing). The sorts are stable,
// to make results reproducible.
EdgeTree::EdgeTree(std::vector<Entry> entries) {
  struct Place {
    double at;
    int entry;
  };
  std::vector<Place> places;
  places.reserve(entries.size());
  for (const Entry& entry : entries)
    places.push_back({entry.box.minPoint.x + entry.box.maxPoint.x, int(places.size())});
  const auto byPlace = [](const Place& a, const Place& b) { return a.at < b.at; };
  std::stable_sort(places.begin(), places.end(), byPlace);
  const size_t groups = (entries.size() + fan - 1) / fan;
  // A multiple of `fan`, so no group straddles two strips: 100 entries make 13 groups, hence
  // strips of 8 · 4 = 32 entries.
  const size_t column = fan * std::max<size_t>(1, size_t(std::ceil(std::sqrt(double(groups)))));
  for (Place& place : places) place.at = entries[place.entry].box.minPoint.y + entries[place.entry].box.maxPoint.y;
  for (size_t i = 0; i < places.size(); i += column) {
    std::stable_sort(places.begin() + i, places.begin() + std::min(i + column, places.size()), byPlace);
  }
  entries_.reserve(entries.size());
  for (const Place& place : places) entries_.push_back(entries[place.entry]);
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
