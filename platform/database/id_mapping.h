// Maps source objects to their copies.
#pragma once
#include <unordered_map>
#include <vector>

#include "database/id.h"

struct OdDbIdPair {
  OdDbObjectId key, value;  // source, copy
  bool isCloned = false;    // false: `value` is the source itself or an existing equivalent in the destination
  bool isPrimary = false;   // explicitly requested, not just copied as a dependency
  bool isOwnerXlated = false;
};

class OdDbIdMapping {
 public:
  OdDbObjectId find(OdDbObjectId source) const;  // null if it isn't mapped
  const OdDbIdPair* findPair(OdDbObjectId source) const;
  void assign(const OdDbIdPair& pair);  // replaces the pair with the same source
  const std::vector<OdDbIdPair>& pairs() const { return pairs_; }
  auto begin() const { return pairs_.begin(); }
  auto end() const { return pairs_.end(); }
  OdDbObjectIdArray primaryClones() const;  // copies of the requested objects, in that order
  void setDestDb(OdDbDatabase* database) { destination_ = database; }

 private:
  std::vector<OdDbIdPair> pairs_;
  std::unordered_map<OdDbObjectId, size_t> places_;
  OdDbDatabase* destination_ = nullptr;
};
