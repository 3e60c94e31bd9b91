/*
 * Searches small sets linearly; the 33rd id builds an index, which is used until it becomes empty.
 */
#include "database/id_set.h"

#include <algorithm>

size_t IdSet::placeOf(OdDbObjectId id) const {
  if (places_.empty()) {
    auto at = std::find(ids_.begin(), ids_.end(), id);
    return at == ids_.end() ? kNone : size_t(at - ids_.begin());
  }
  auto at = places_.find(id);
  return at == places_.end() ? kNone : at->second;
}

bool IdSet::add(OdDbObjectId id) {
  if (places_.empty() ? has(id) : !places_.try_emplace(id, ids_.size()).second) return false;
  ids_.push_back(id);
  if (places_.empty() && ids_.size() > kFew)
    for (size_t i = 0; i < ids_.size(); ++i) places_[ids_[i]] = i;
  return true;
}

bool IdSet::remove(OdDbObjectId id) {
  const size_t place = placeOf(id);
  if (place == kNone) return false;
  ids_[place] = ids_.back();
  if (!places_.empty()) {
    // Must precede the erase: if the removed id is itself the last, this writes its entry again,
    // and the erase then drops it.
    places_[ids_[place]] = place;
    places_.erase(id);
  }
  ids_.pop_back();
  return true;
}
