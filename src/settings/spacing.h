// Access to system variables that contain two numbers: SNAPUNIT, GRIDUNIT, SNAPBASE.
#pragma once
#include "core/variables.h"

inline OdGePoint2d spacingOf(const wchar_t* name) {
  OdGePoint2d spacing;
  lmutads::getVar(name, spacing);
  return spacing;
}
