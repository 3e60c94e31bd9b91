// Point modifiers: words that construct a point from others, available at every prompt for a point.
//   from    a base point, then an offset from it
//   m2p     midpoint between two points
//   .x .yz  these coordinates of one point, the others from another
//   tk      tracking: from point to point, each aligned with the previous one; Enter ends at the last
//   tt      a temporary tracking point: adds a mark for the cursor
#pragma once
#include <optional>

#include "core/text.h"
#include "geometry/point.h"

enum class Constructed { kNoSuchWord, kPoint, kMark, kGivenUp };
Constructed constructPoint(std::wstring_view word, OdGePoint3d& point);  // UCS
