// Iterates over the ids of a container, which may change meanwhile: ids added during the iteration may be visited.
//
//   for (OdDbObjectId id : block->newIterator()) …
//   for (auto it = table->newIterator(); !it.done(); it.step()) …
#pragma once
#include <iterator>

#include "database/id.h"

class IdIterator {
 public:
  IdIterator(const std::vector<OdDbObjectId>& ids, bool atBeginning, bool skipErased, bool skipHidden = false)
      : ids_(&ids), skipErased_(skipErased), skipHidden_(skipHidden) {
    start(atBeginning);
  }
  void start(bool atBeginning = true);
  bool done() const { return at_ >= ids_->size(); }
  void step(bool forward = true) {
    at_ += forward ? 1 : -1;
    settle(forward);
  }
  OdDbObjectId objectId() const { return done() ? OdDbObjectId() : (*ids_)[at_]; }
  bool seek(OdDbObjectId id);  // false if it isn't found; then the iteration is done

  IdIterator& begin() { return *this; }
  std::default_sentinel_t end() const { return {}; }
  OdDbObjectId operator*() const { return objectId(); }
  IdIterator& operator++() {
    step();
    return *this;
  }
  bool operator==(std::default_sentinel_t) const { return done(); }

 private:
  void settle(bool forward);

  const std::vector<OdDbObjectId>* ids_;
  size_t at_ = 0;
  bool skipErased_, skipHidden_;
};
