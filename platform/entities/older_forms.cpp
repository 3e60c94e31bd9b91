// What stands for entities in the oldest files: they hold lines, arcs, texts, polylines of vertices and little more.
#include "database/files/drawing_writer.h"
#include "entities/ellipse.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/spatial_index.h"
#include "entities/spline.h"
#include "geometry/curve3d.h"

namespace {

using Pieces = std::vector<std::unique_ptr<OdDbObject>>;

std::unique_ptr<OdDbEntity> polylineAlong(const OdDbCurve& curve) {
  constexpr int segments = 64;
  const auto shape = curve.getGeCurve();
  if (!shape) return nullptr;
  OdGePoint3dArray points;
  shape->getSamplePoints(segments + 1, points);
  const bool isClosed = curve.isClosed();
  if (isClosed) points.pop_back();
  return std::make_unique<OdDb3dPolyline>(OdDb::k3dSimplePoly, points, isClosed);
}

void addForm(const OdDbEntity& entity, int depth, Pieces& pieces) {
  constexpr int deepest = 4;  // a table explodes into texts of several lines, these into single ones
  if (isInOldestVersion(entity.isA()->dxfName())) {
    pieces.push_back(cloneOf(entity));
    return;
  }
  std::unique_ptr<OdDbEntity> form;
  if (const auto* polyline = castTo<OdDbPolyline>(&entity)) form = polyline->convertTo();
  if (castTo<OdDbEllipse>(&entity) || castTo<OdDbSpline>(&entity))
    form = polylineAlong(static_cast<const OdDbCurve&>(entity));
  if (form) {
    form->setPropertiesFrom(&entity);
    pieces.push_back(std::move(form));
    return;
  }
  OdDbEntityArray parts;
  if (depth == deepest || entity.explode(parts) != eOk) return;
  for (const auto& part : parts) addForm(*part, depth + 1, pieces);
}

Pieces formOf(const OdDbObject& object) {
  Pieces pieces;
  if (const auto* entity = castTo<OdDbEntity>(&object)) addForm(*entity, 0, pieces);
  return pieces;
}

[[maybe_unused]] const bool isSet = (olderForm = formOf, extentsOfSpace = extentsOf, true);

}  // namespace
