// An R-tree of bounding boxes with object ids. Supports bulk loading a million entries as well as frequent single
// changes.
#pragma once
#include <functional>
#include <unordered_map>
#include <vector>

#include "database/id.h"
#include "geometry/point.h"

class BoxTree {
 public:
  struct Entry {
    OdDbObjectId id;
    OdGeExtents3d box;
  };
  void fill(std::vector<Entry> entries);  // replaces all entries
  void put(const Entry& entry);           // replaces the id's old box
  void remove(OdDbObjectId id);
  size_t mostEntries() const;    // upper bound: may count removed entries
  OdGeExtents3d bounds() const;  // contains all entries, possibly also removed ones

  // Calls `found` for each entry that may satisfy `touches`, until it returns false. `touches` must be true for a box
  // whenever it is true for any part of that box.
  bool visit(const std::function<bool(const OdGeExtents3d&)>& touches,
             const std::function<bool(const Entry&)>& found) const;

 private:
  // Static R-tree: entries in spatial order, plus the bounding boxes of groups of `fan` on each level above. New
  // entries are collected in `recent_` until there are enough for another tree; small trees are merged into larger
  // ones.
  struct Numbered : Entry {
    uint32_t number = 0;  // insertion order
  };
  struct Tree {
    std::vector<Numbered> entries;
    std::vector<std::vector<OdGeExtents3d>> levels;  // levels[0] is the lowest; each box covers `fan` boxes of the
                                                     // level below
    explicit Tree(std::vector<Numbered> all);
  };
  bool isAlive(const Numbered& entry) const;
  bool visit(const Tree& tree, size_t level, size_t index, const std::function<bool(const OdGeExtents3d&)>& touches,
             const std::function<bool(const Entry&)>& found) const;

  std::vector<Tree> trees_;
  std::vector<Numbered> recent_;
  std::unordered_map<OdDbObjectId, uint32_t> outdated_;  // the id's entries up to this number are deleted
  std::vector<bool> marks_;                              // bits by hash of the id; a clear bit means not in `outdated_`
  uint32_t lastNumber_ = 0;
};
