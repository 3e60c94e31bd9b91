// Curves as short texts, for tables of cases: "line 0,0 10,0", "arc 5,0 r2 0..90", "poly 0,0 10,0 b1 10,10 closed".
// Coordinates without z where it is 0, angles in degrees.
#pragma once
#include <string>

#include "entities/curve.h"

std::string sketch(const OdDbEntity* entity);
std::string sketch(const OdDbCurveArray& curves);  // joined by " | "
std::string sketch(const OdDbEntityArray& entities);
std::string sketch(const OdGePoint3d& point);
std::string sketch(const OdGePoint3dArray& points);
