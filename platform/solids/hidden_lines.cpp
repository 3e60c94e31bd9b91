#include "solids/hidden_lines.h"

#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/styles/layer_record.h"
#include "entities/curve.h"
#include "entities/line.h"
#include "solids/body_entity.h"
#include "solids/region.h"
#include "solids/sub_d_mesh.h"

static bool isShown(const OdDbEntity& entity) {
  const auto layer = open<OdDbLayerTableRecord>(entity.layerId());
  return entity.visibility() == OdDb::kVisible && (!layer || (!layer->isOff() && !layer->isFrozen()));
}

void collectBodies(const OdDbEntity& entity, const OdGeMatrix3d& toWorld, std::vector<BodyShape>& bodies) {
  if (!isShown(entity)) return;
  BodyShape shape;
  if (const auto* body = dynamic_cast<const BodyEntity*>(&entity)) {
    shape = body->shape();
  } else if (const auto* region = castTo<OdDbRegion>(&entity)) {
    OdGePlane plane;
    const std::vector<std::vector<BodyCurve>> loops(region->loops().begin(), region->loops().end());
    if (region->getPlane(plane) == eOk) shape = modeller().face(plane, loops);
  } else if (const auto* mesh = castTo<OdDbSubDMesh>(&entity)) {
    const std::vector<int> faces(mesh->faceArray().begin(), mesh->faceArray().end());
    shape = modeller().fromFacets(mesh->vertices(), faces, true);
  } else if (const auto* reference = castTo<OdDbBlockReference>(&entity)) {
    const auto block = open<OdDbBlockTableRecord>(reference->blockTableRecord());
    if (!block) return;
    for (OdDbObjectId id : block->newIterator()) {
      if (const auto part = open<OdDbEntity>(id)) collectBodies(*part, toWorld * reference->blockTransform(), bodies);
    }
  }
  if (shape && !toWorld.isEqualTo(OdGeMatrix3d::kIdentity)) shape = modeller().transformed(shape, toWorld);
  if (shape) bodies.push_back(shape);
}

// A curve that is seen from its side is a straight line.
static std::unique_ptr<OdDbCurve> flatCurve(const OdGeCurve3d& curve) {
  OdGePoint3dArray points;
  curve.getSamplePoints(17, points);
  if (points.size() < 3) return OdDbCurve::fromGeCurve(curve);
  const auto farthestFrom = [&](const OdGePoint3d& from) {
    return *std::ranges::max_element(points, {}, [&](const OdGePoint3d& p) { return p.distanceTo(from); });
  };
  const OdGePoint3d from = farthestFrom(points.front()), to = farthestFrom(from);
  const double length = from.distanceTo(to);
  const bool isStraight = length > 0 && std::ranges::all_of(points, [&](const OdGePoint3d& p) {
                            return (p - from).crossProduct(to - from).length() < 1e-6 * length * length;
                          });
  if (isStraight) return std::make_unique<OdDbLine>(to, from);
  return OdDbCurve::fromGeCurve(curve);
}

std::unique_ptr<OdDbCurve> curveInView(const ProjectedEdge& edge, const OdGeVector3d& towardViewer,
                                       const OdGePoint3d& center) {
  const OdGeVector3d toward = towardViewer.normal();
  auto curve = flatCurve(*edge.curve);
  const auto toCenter = OdGeMatrix3d::translation(toward * center.asVector().dotProduct(toward));
  return curve && curve->transformBy(toCenter) == eOk ? std::move(curve) : nullptr;
}

SeenLines linesInView(const std::vector<BodyShape>& bodies, const OdGeVector3d& towardViewer, const OdGeVector3d& up,
                      const OdGePoint3d& center, bool withHidden, bool withSmoothEdges) {
  SeenLines lines;
  for (const ProjectedEdge& edge : modeller().project(bodies, towardViewer.normal(), up, withHidden)) {
    if (edge.isSmooth && !withSmoothEdges) continue;
    if (auto curve = curveInView(edge, towardViewer, center))
      (edge.isHidden ? lines.hidden : lines.visible).append(std::move(curve));
  }
  return lines;
}
