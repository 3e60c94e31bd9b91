// A set of ids with fast access for large sets.
#pragma once
#include <unordered_map>

#include "database/id.h"

class IdSet {
 public:
  bool has(OdDbObjectId id) const { return placeOf(id) != kNone; }
  bool add(OdDbObjectId id);     // false if it is in the set already
  bool remove(OdDbObjectId id);  // false if it isn't in the set; the last element takes its position
  const std::vector<OdDbObjectId>& all() const { return ids_; }
  bool isEmpty() const { return ids_.empty(); }

 private:
  static constexpr size_t kNone = size_t(-1), kFew = 32;
  size_t placeOf(OdDbObjectId id) const;

  std::vector<OdDbObjectId> ids_;
  std::unordered_map<OdDbObjectId, size_t> places_;  // index, only used for large sets
};
