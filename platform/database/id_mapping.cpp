/*
 * Keeps pairs in the order they were first assigned, with a map from source to index for lookup.
 */
#include "database/id_mapping.h"

const OdDbIdPair* OdDbIdMapping::findPair(OdDbObjectId source) const {
  auto at = places_.find(source);
  // Points into the vector, so a later assign that adds a pair may invalidate it.
  return at == places_.end() ? nullptr : &pairs_[at->second];
}

OdDbObjectId OdDbIdMapping::find(OdDbObjectId source) const {
  const OdDbIdPair* pair = findPair(source);
  return pair ? pair->value : OdDbObjectId();
}

void OdDbIdMapping::assign(const OdDbIdPair& pair) {
  // The size before push_back is the new pair's index.
  auto [at, isNew] = places_.try_emplace(pair.key, pairs_.size());
  if (isNew) {
    pairs_.push_back(pair);
  } else {
    pairs_[at->second] = pair;
  }
}

OdDbObjectIdArray OdDbIdMapping::primaryClones() const {
  OdDbObjectIdArray ids;
  for (const OdDbIdPair& pair : pairs_) {
    if (pair.isCloned && pair.isPrimary) ids.push_back(pair.value);
  }
  return ids;
}
