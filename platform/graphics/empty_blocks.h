// Speeds up drawing of nested blocks, which may contain billions of parts: remembers blocks that draw nothing on a
// given layer, and skips them from then on.
#pragma once
#include <functional>
#include <set>

#include "database/id.h"

class EmptyBlocks {
 public:
  // `drawn` counts the visible results of `parts`.
  void draw(OdDbObjectId block, OdDbObjectId layer, const std::function<void()>& parts, const size_t& drawn) {
    if (known_.contains({block, layer})) return;
    const size_t before = drawn;
    parts();
    if (drawn == before) known_.insert({block, layer});
  }

 private:
  std::set<std::pair<OdDbObjectId, OdDbObjectId>> known_;
};
