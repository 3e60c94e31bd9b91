// Solids as the commands for basic bodies make them, and the sizes that they offer again.
#pragma once
#include "app/remembered.h"
#include "geometry/point.h"
#include "solids/solid3d.h"

// All of them share these, in all drawings. 0: none yet. Heights have a sign.
constexpr Remembered<double> lastHeight(L"g_KeyDefaultObjectHeightApp", 0, RememberedFor::kProgram),
    lastWidth(L"g_KeyDefaultObjectWidthApp", 0, RememberedFor::kProgram),
    lastLength(L"g_KeyDefaultObjectLengthApp", 0, RememberedFor::kProgram),
    lastBaseRadius(L"keyDefaultObjectRad", 0, RememberedFor::kProgram),
    lastTopRadius(L"keyDefaultObjectTopRad", 0, RememberedFor::kProgram);
inline void rememberSize(const Remembered<double>& size, double value) {
  if (std::abs(value) > 1e-11) size.set(value);
}

// What the modeller made around the origin, set at its place with these X and Z axes. Null when it made nothing.
std::unique_ptr<OdDb3dSolid> solidAt(const BodyShape& body, const OdGePoint3d& center, const OdGeVector3d& x,
                                     const OdGeVector3d& z);
// Into the current space. RTERROR for null.
HostStatus addSolid(std::unique_ptr<OdDb3dSolid> solid, bool recordsHistory = true);
