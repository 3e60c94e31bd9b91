// A rectangle as a closed polyline with plain, chamfered or filleted corners.
#pragma once
#include <memory>

#include "geometry/point.h"

class OdDbPolyline;

enum class RectangleCorners { kPlain = 0, kChamfered = 1, kFilleted = 2 };

// The settings that RECTANG remembers per drawing.
struct RectangleModes {
  double chamferA = 0, chamferB = 0, fillet = 0, elevation = 0, thickness = 0, width = 0;
  double angle = 0;  // of the first side, relative to the UCS X axis
  double length = 10, breadth = 10, area = 100;
  RectangleCorners corners = RectangleCorners::kPlain;
};

struct Rectangle {
  OdGePoint3d first;     // WCS
  OdGeVector3d x, y;     // unit directions of the sides
  double a = 0, b = 0;   // lengths along x and y; may be negative
  double elevation = 0;  // of the polyline

  Rectangle() = default;
  Rectangle(const OdGePoint3d& first, double angle);
  void reachTo(const OdGePoint3d& other) {
    a = (other - first).dotProduct(x);
    b = (other - first).dotProduct(y);
  }
  // The length of the other side for a given area, taking chamfers or fillets into account.
  static double sideForArea(double area, double side, const RectangleModes& modes);
  std::unique_ptr<OdDbPolyline> polyline(const RectangleModes& modes) const;
};

// Exported for other modules, which look it up by name in this library: draws a rectangle from the given first corner,
// like RECTANG. Corners are in the UCS. Returns a HostStatus; otherCorner is set in any case.
extern "C" int procCopyM(const OdGePoint3d& firstCorner, OdGePoint3d& otherCorner);
