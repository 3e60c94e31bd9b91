// What became of each object in a copy.
#pragma once
#include <unordered_map>
#include <vector>

#include "database/id.h"

struct OdDbIdPair {
  OdDbObjectId key, value;  // source, copy
  bool isCloned = false;    // false: the source itself, or an equal object of the destination, stands in
  bool isPrimary = false;   // asked for, not only drawn along
  bool isOwnerXlated = false;
};

class OdDbIdMapping {
 public:
  OdDbObjectId find(OdDbObjectId source) const;  // null when not mapped
  const OdDbIdPair* findPair(OdDbObjectId source) const;
  void assign(const OdDbIdPair& pair);  // replaces the one of the same source
  const std::vector<OdDbIdPair>& pairs() const { return pairs_; }
  auto begin() const { return pairs_.begin(); }
  auto end() const { return pairs_.end(); }
  OdDbObjectIdArray primaryClones() const;  // the copies of what was asked for, in that order
  void setDestDb(OdDbDatabase* database) { destination_ = database; }

 private:
  std::vector<OdDbIdPair> pairs_;
  std::unordered_map<OdDbObjectId, size_t> places_;
  OdDbDatabase* destination_ = nullptr;
};
