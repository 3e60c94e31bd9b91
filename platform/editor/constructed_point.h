// Points that a user gives through others, at any prompt for one:
//   from    a base point, then the offset from it
//   m2p     halfway between two points
//   .x .yz  those coordinates of one point, the rest of another
//   tk      from point to point, each straight along or across from the one before; Enter ends where one is
//   tt      a point that the mouse aligns with: a mark
#pragma once
#include <optional>

#include "core/text.h"
#include "geometry/point.h"

enum class Constructed { kNoSuchWord, kPoint, kMark, kGivenUp };
Constructed constructPoint(std::wstring_view word, OdGePoint3d& point);  // UCS
