// Points that a user gives through others, at any prompt for one:
//   from    a base point, then the offset from it
//   m2p     halfway between two points
//   .x .yz  those coordinates of one point, the rest of another
#pragma once
#include <optional>

#include "core/text.h"
#include "geometry/point.h"

enum class Constructed { kNoSuchWord, kPoint, kGivenUp };
Constructed constructPoint(std::wstring_view word, OdGePoint3d& point);  // UCS
