/*
 * Creates a line or arc between each two consecutive points and appends it to the pieces of the
 * composite curve.
 */
#include "geometry/polyline3d.h"

#include "geometry/arc3d.h"
#include "geometry/bulge.h"

OdGePolyline3d::OdGePolyline3d(const OdGePoint3dArray& points, bool closed)
    : OdGePolyline3d(points, {}, OdGeVector3d::kZAxis, closed) {}

OdGePolyline3d::OdGePolyline3d(const OdGePoint3dArray& points, const OdGeDoubleArray& bulges,
                               const OdGeVector3d& normal, bool closed) {
  // Without this, the subtraction below would give a huge count.
  if (points.empty()) return;
  size_t segments = points.size() - 1;
  // Adds the closing segment unless the last point already repeats the first; the modulo below
  // then leads back to point 0.
  if (closed && segments > 0 && !points.first().isEqualTo(points.last())) ++segments;
  pieces_.reserve(segments);
  for (size_t i = 0; i < segments; ++i) {
    const OdGePoint3d &start = points[i], &end = points[(i + 1) % points.size()];
    double bulge = i < bulges.size() ? bulges[i] : 0;
    if (isStraight(bulge) || start == end)
      pieces_.append(std::make_unique<OdGeLineSeg3d>(start, end));
    else
      pieces_.append(std::make_unique<OdGeCircArc3d>(OdGeCircArc3d::fromBulge(start, end, bulge, normal)));
  }
}
