// Blocks in blocks may multiply to more than anybody waits for. Whoever draws all of them, wherever they lie, looks
// only once through one that shows nothing on its layer.
#pragma once
#include <functional>
#include <set>

#include "database/id.h"

class EmptyBlocks {
 public:
  // `drawn` counts what came of the parts.
  void draw(OdDbObjectId block, OdDbObjectId layer, const std::function<void()>& parts, const size_t& drawn) {
    if (known_.contains({block, layer})) return;
    const size_t before = drawn;
    parts();
    if (drawn == before) known_.insert({block, layer});
  }

 private:
  std::set<std::pair<OdDbObjectId, OdDbObjectId>> known_;
};
