// What an annotation looks like at another scale is a free copy of it, without the data that open its lines.
#pragma once
#include "database/id.h"

struct BreakableLook {
  virtual ~BreakableLook() = default;
  OdDbObjectId original;  // whose lines are open where those of the copy are to be; null: the object's own
};
