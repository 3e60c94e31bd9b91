#include "inquiry/measured_shapes.h"

#include "annotation/hatch.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/views.h"
#include "entities/line.h"
#include "graphics/transient_graphics.h"
#include "graphics/view.h"
#include "solids/region.h"

namespace {

constexpr OdCmEntityColor background(0, 0, 0);  // of the drawing area

uint8_t shifted(int channel, int by) { return uint8_t(std::clamp(channel + by, 0, 255)); }

TransientGraphics& transients() { return kvDocManagerPtr()->curDocument()->transients(); }

// A region for each area enclosed by the curve; an open curve is closed by a line.
OdArray<std::unique_ptr<OdDbRegion>> regionsWithin(const OdDbCurve& curve) {
  OdArray<const OdDbEntity*> edges{&curve};
  OdDbLine closing;
  OdGePoint3d start, end;
  if (!curve.isClosed() && curve.getStartPoint(start) == eOk && curve.getEndPoint(end) == eOk &&
      !start.isEqualTo(end)) {
    closing = OdDbLine(start, end);
    edges.append(&closing);
  }
  OdArray<std::unique_ptr<OdDbRegion>> regions;
  OdDbRegion::createFromCurves(edges, regions);
  return regions;
}

void addLoops(const OdDbRegion& region, OdDbHatch& hatch) {
  constexpr double accuracyOfEdges = 5e-4;
  const OdGeVector3d normal = region.normal();
  hatch.setNormal(normal);
  for (const OdDbRegion::Loop& loop : region.loops()) {
    OdGePoint2dArray points;
    for (const OdDbRegion::Edge& edge : loop) {
      const OdGeInterval range = edge->getInterval();
      const OdGeExtents3d box = edge->extents();
      OdGePoint3dArray along;
      edge->getSamplePoints(range.lowerBound(), range.upperBound(),
                            (box.maxPoint - box.minPoint).length() * accuracyOfEdges, along);
      along.pop_back();  // the next edge starts there
      for (const OdGePoint3d& onEdge : along) {
        const OdGePoint3d point = kvdbWcs2Ecs(onEdge, normal);
        hatch.setElevation(point.z);
        points.append(point.convert2d());
      }
    }
    hatch.appendLoop(OdDbHatch::kPolyline, points, {});
  }
}

}  // namespace

MeasuredShapes::~MeasuredShapes() {
  for (const Shown& one : shown_) transients().remove(one.entity.get());
}

void MeasuredShapes::add(OdDbObjectId measured, std::unique_ptr<OdDbEntity> entity, OdCmEntityColor color) {
  entity->setColor(color);
  transients().add(entity.get(), TransientGraphics::kAsIs, currentGsView());
  shown_.push_back({measured, std::move(entity)});
}

void MeasuredShapes::keep(const OdDbEntity& outline) {
  auto copy = cloneOf(outline);
  transients().add(copy.get(), TransientGraphics::kAsIs, currentGsView());
  shown_.push_back({{}, std::move(copy)});
}

OdCmEntityColor MeasuredShapes::colorFor(OdDbObjectId measured, Tint tint) {
  OdCmEntityColor color = background;
  std::erase_if(shown_, [&](const Shown& one) {
    if (measured.isNull() || one.measured != measured) return false;
    color = one.entity->color();
    transients().remove(one.entity.get());
    return true;
  });
  const int by = tint == kAdded ? 60 : 100, red = tint == kAdded ? -by : by;
  return {shifted(color.red(), red), shifted(color.green(), -red), shifted(color.blue(), -by)};
}

void MeasuredShapes::show(const OdDbEntity& measured, Tint tint) {
  const OdDbObjectId id = measured.objectId();
  const OdCmEntityColor color = colorFor(id, tint);
  const auto* region = castTo<OdDbRegion>(&measured);
  const auto* curve = castTo<OdDbCurve>(&measured);
  if (!region && !curve) return add(id, cloneOf(measured), color);
  auto filled = std::make_unique<OdDbHatch>();
  if (region) addLoops(*region, *filled);
  if (curve)  // a self-intersecting curve may enclose a million areas
    for (const auto& part : regionsWithin(*curve)) addLoops(*part, *filled);
  if (curve) filled->setHatchStyle(OdDbHatch::kIgnore);  // nested parts aren't holes
  filled->setPattern(OdDbHatch::kPreDefined, L"SOLID");
  filled->setTransparency(OdCmTransparency::fromPercent(50));
  filled->evaluateHatch(true);
  add(id, std::move(filled), color);
}
