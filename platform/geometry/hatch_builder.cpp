#include "geometry/hatch_builder.h"

#include "geometry/arc2d.h"
#include "geometry/ellipse2d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/point_in_loop.h"

struct OdGeHatchBuilder::Contents {
  bool planar;
  double gapTolerance, pixelSize;
  OdArray<OdGeCurve2dPtr> edges;
  OdArray<OdDbObjectId> tags;
};

OdGeHatchBuilder::OdGeHatchBuilder(bool planar, double gapTolerance, double pixelSize)
    : contents_(std::make_unique<Contents>(planar, gapTolerance, pixelSize)) {}
OdGeHatchBuilder::~OdGeHatchBuilder() = default;
OdGeHatchBuilder::OdGeHatchBuilder(OdGeHatchBuilder&&) noexcept = default;
OdGeHatchBuilder& OdGeHatchBuilder::operator=(OdGeHatchBuilder&&) noexcept = default;

OdGeLocation OdGeHatchBuilder::pointOnFace(OdGePoint2d point, const OdArray<OdGeCurve2dPtr>& loop) {
  PointInLoop inside(point);
  bool any = false;
  for (const auto& edge : loop) {
    if (!edge || !edge->getInterval().isBounded()) return OdGeLocation::failed;
    if (edge->isOn(point)) return OdGeLocation::onEdge;
    inside.add(*edge), any = true;
  }
  if (!any) return OdGeLocation::outside;
  if (OdGeLineSeg2d(inside.lastPoint(), inside.firstPoint()).isOn(point)) return OdGeLocation::onEdge;
  inside.close();
  return inside.isInside() ? OdGeLocation::inside : OdGeLocation::outside;
}
