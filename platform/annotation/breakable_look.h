// The representation of an annotation at another scale is a temporary copy, which has no extension
// dictionary with break data.
#pragma once
#include "database/id.h"

struct BreakableLook {
  virtual ~BreakableLook() = default;
  OdDbObjectId original;  // the object whose breaks apply to this copy; null: its own
};
