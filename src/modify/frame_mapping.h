// Projective mapping between two reference frames, which are closed polylines with four straight sides. Straight lines
// stay straight, but parallel lines may not stay parallel.
#pragma once
#include <optional>

#include "core/array.h"
#include "geometry/point.h"

class OdDbPolyline;

bool isValidReferenceFrame(const OdDbPolyline& frame);

class FrameMapping {
 public:
  // Corners are matched by their position, not by drawing order. nullopt if a frame is degenerate.
  static std::optional<FrameMapping> between(const OdDbPolyline& source, const OdDbPolyline& destination);

  OdGePoint2d operator()(OdGePoint2d p) const;  // returns the origin for points at infinity

 private:
  using Matrix = std::array<std::array<double, 3>, 3>;
  static std::optional<Matrix> fromBasis(const OdArray<OdGePoint2d>& corners);
  Matrix matrix_;
  OdGeVector2d shift_;
};
