#include "editor/selection_set.h"

OdDbObjectIdArray SelectionSet::ids() const {
  OdDbObjectIdArray ids;
  ids.reserve(members_.size());
  for (const SelectedObject& object : members_) ids.append(object.id);
  return ids;
}

bool SelectionSet::add(SelectedObject object) {
  if (!object.id) return false;
  auto [place, isNew] = places_.try_emplace(object.id, length());
  if (!isNew) {
    members_[size_t(place->second)].parts.append(object.parts);
    return false;
  }
  members_.append(std::move(object));
  return true;
}

void SelectionSet::add(const SelectionSet& others) {
  for (const SelectedObject& object : others) add(object);
}

bool SelectionSet::remove(OdDbObjectId id) {
  if (!contains(id)) return false;
  remove(SelectionSet(OdDbObjectIdArray{id}));
  return true;
}

void SelectionSet::remove(const SelectionSet& others) {
  std::erase_if(members_, [&](const SelectedObject& object) { return others.contains(object.id); });
  places_.clear();
  for (int i = 0; i < length(); ++i) places_[members_[size_t(i)].id] = i;
}
