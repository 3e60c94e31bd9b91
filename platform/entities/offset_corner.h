// How offset polylines connect their segments at corners, as OFFSETGAPTYPE says.
#pragma once
#include <algorithm>

#include "core/variables.h"
#include "geometry/curve3d.h"

inline OdGeOffsetCorner offsetCorner() {
  return OdGeOffsetCorner(std::clamp(int(shortVariable(L"OFFSETGAPTYPE")), 0, 2));
}
