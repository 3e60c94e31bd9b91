// A rectangle as a closed polyline with plain, chamfered or filleted corners.
#pragma once
#include <memory>

#include "geometry/point.h"

class OdDbPolyline;

enum class RectangleCorners { kPlain = 0, kChamfered = 1, kFilleted = 2 };

// What RECTANG remembers for each drawing.
struct RectangleModes {
  double chamferA = 0, chamferB = 0, fillet = 0, elevation = 0, thickness = 0, width = 0;
  double angle = 0;  // of the first side, from the UCS X axis
  double length = 10, breadth = 10, area = 100;
  RectangleCorners corners = RectangleCorners::kPlain;
};

struct Rectangle {
  OdGePoint3d first;     // WCS
  OdGeVector3d x, y;     // unit directions of the sides
  double a = 0, b = 0;   // how far it reaches along them; either may be negative
  double elevation = 0;  // of the polyline

  Rectangle() = default;
  Rectangle(const OdGePoint3d& first, double angle);
  void reachTo(const OdGePoint3d& other) { a = (other - first).dotProduct(x), b = (other - first).dotProduct(y); }
  // The side that makes up the area together with the other one, corners considered.
  static double sideForArea(double area, double side, const RectangleModes& modes);
  std::unique_ptr<OdDbPolyline> polyline(const RectangleModes& modes) const;
};

// For other modules, which find it in the module's library by name: draws a rectangle from its first corner on, as
// RECTANG does. Corners are in the UCS. A HostStatus; the other corner is told whatever it is.
extern "C" int procCopyM(const OdGePoint3d& firstCorner, OdGePoint3d& otherCorner);
