// Ids, each once. Adding, removing and asking stay fast with many thousands of them.
#pragma once
#include <unordered_map>

#include "database/id.h"

class IdSet {
 public:
  bool has(OdDbObjectId id) const { return placeOf(id) != kNone; }
  bool add(OdDbObjectId id);     // false when it was there
  bool remove(OdDbObjectId id);  // false when it was not; the last one takes its place
  const std::vector<OdDbObjectId>& all() const { return ids_; }
  bool isEmpty() const { return ids_.empty(); }

 private:
  static constexpr size_t kNone = size_t(-1), kFew = 32;
  size_t placeOf(OdDbObjectId id) const;

  std::vector<OdDbObjectId> ids_;
  std::unordered_map<OdDbObjectId, size_t> places_;  // only when there are many
};
