// Reference frames, closed polylines of four straight sides, and the mapping of the plane that takes one onto another.
// Straight lines stay straight, parallel ones need not stay parallel.
#pragma once
#include <optional>

#include "core/array.h"
#include "geometry/point.h"

class OdDbPolyline;

bool isValidReferenceFrame(const OdDbPolyline& frame);

class FrameMapping {
 public:
  // The corners are matched by where they lie, not by the order in which they were drawn. Nothing when a frame is too
  // flat or too small to tell its corners apart.
  static std::optional<FrameMapping> between(const OdDbPolyline& source, const OdDbPolyline& destination);

  OdGePoint2d operator()(OdGePoint2d p) const;  // the origin for points that would go to infinity

 private:
  using Matrix = std::array<std::array<double, 3>, 3>;
  static std::optional<Matrix> fromBasis(const OdArray<OdGePoint2d>& corners);
  Matrix matrix_;
  OdGeVector2d shift_;
};
