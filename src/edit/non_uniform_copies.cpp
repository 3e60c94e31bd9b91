#include "edit/non_uniform_copies.h"

#include "annotation/leader.h"
#include "annotation/multileader.h"
#include "blocks/block_reference.h"
#include "entities/mline.h"
#include "entities/mtext.h"
#include "entities/non_uniform_copy.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"

namespace {

OdResult copyWhole(const OdDbEntity& entity, const OdGeMatrix3d& matrix, OdDbEntityArray& copies,
                   OdDbObjectIdArray& failed) {
  const int failures = OdDbBlockReference::copyUnder(
      entity, matrix, [&](std::unique_ptr<OdDbEntity> copy) { copies.append(std::move(copy)); });
  if (failures) failed.append(entity.objectId());
  return eOk;
}

// The default for all entity classes. Block references stay references if possible.
class CopyWhole final : public NonUniformCopy {
  OdResult nonUniformCopy(const OdDbEntity* entity, const OdGeMatrix3d& matrix, OdDbEntityArray& copies,
                          OdDbObjectIdArray& failed) override {
    return copyWhole(*entity, matrix, copies, failed);
  }
};

// Copies either all parts or none. Polylines and text within a leader are exploded, too.
OdResult copyParts(const OdDbEntity& entity, const OdGeMatrix3d& matrix, OdDbEntityArray& copies) {
  OdDbEntityArray parts, moved;
  if (OdResult result = entity.explode(parts)) return result;
  for (const auto& part : parts) {
    if (castTo<OdDbPolyline>(part.get()) || castTo<OdDbMText>(part.get())) {
      if (OdResult result = copyParts(*part, matrix, moved)) return result;
    } else if (OdDbBlockReference::copyUnder(*part, matrix, [&](auto copy) { moved.append(std::move(copy)); })) {
      return eCannotScaleNonUniformly;
    }
  }
  for (auto& copy : moved) copies.append(std::move(copy));
  return eOk;
}

class CopyInParts final : public NonUniformCopy {
  OdResult nonUniformCopy(const OdDbEntity* entity, const OdGeMatrix3d& matrix, OdDbEntityArray& copies,
                          OdDbObjectIdArray&) override {
    return copyParts(*entity, matrix, copies);
  }
};

// A spline-fit polyline is kept: its segments are short enough to take the new shape by moving the vertices.
class CopyPolyline2d final : public NonUniformCopy {
  OdResult nonUniformCopy(const OdDbEntity* entity, const OdGeMatrix3d& matrix, OdDbEntityArray& copies,
                          OdDbObjectIdArray& failed) override {
    const auto& polyline = static_cast<const OdDb2dPolyline&>(*entity);
    if (polyline.polyType() == OdDb::k2dSimplePoly) return copyParts(polyline, matrix, copies);
    const OdGeMatrix3d axes = OdGeMatrix3d::planeToWorld(polyline.normal());
    const OdGeVector3d normal = (matrix * axes.column(0)).crossProduct(matrix * axes.column(1)).normal();
    if (polyline.polyType() == OdDb::k2dCurveFitPoly || !normal.length()) {
      return copyWhole(polyline, matrix, copies, failed);
    }
    auto copy = cloneOf(polyline);
    const OdGeMatrix3d toEcs = OdGeMatrix3d::worldToPlane(normal);
    OdGePoint3dArray places;
    for (const OdDb2dVertex* vertex : polyline.vertices()) {
      places.append(toEcs * (matrix * polyline.vertexPosition(*vertex)));
    }
    copy->setNormal(normal);
    if (!places.isEmpty()) copy->setElevation(places[0].z);
    const OdArray<OdDb2dVertex*> vertices = copy->vertices();
    for (int i = 0; i < vertices.length(); ++i) vertices[i]->setPosition(places[i]);
    copies.append(std::move(copy));
    return eOk;
  }
};

struct Extensions {
  OdRxClass type{L"CKvNonUniformCopyPE", OdRxObject::desc()};
  CopyWhole whole;
  CopyInParts inParts;
  CopyPolyline2d polyline2d;
  const std::pair<OdRxClass*, OdRxObject*> places[7]{
      {OdDbEntity::desc(), &whole},   {OdDbPolyline::desc(), &inParts}, {OdDb2dPolyline::desc(), &polyline2d},
      {OdDbLeader::desc(), &inParts}, {OdDbMLeader::desc(), &inParts},  {OdDbMText::desc(), &inParts},
      {OdDbMline::desc(), &inParts}};
};
std::unique_ptr<Extensions> extensions;

}  // namespace

NonUniformCopies::NonUniformCopies() {
  extensions = std::make_unique<Extensions>();
  for (auto [type, extension] : extensions->places) type->addX(&extensions->type, extension);
}

NonUniformCopies::~NonUniformCopies() {
  for (auto [type, extension] : extensions->places) type->delX(&extensions->type);
  extensions.reset();
}
