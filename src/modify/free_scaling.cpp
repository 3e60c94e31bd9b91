#include "modify/free_scaling.h"

#include "annotation/annotative.h"
#include "annotation/remote_text.h"
#include "app/command_services.h"
#include "blocks/attribute.h"
#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "core/short_list.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/group.h"
#include "editor/command_stack.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/line.h"
#include "entities/mtext.h"
#include "entities/point.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/viewport.h"
#include "geometry/plane.h"

namespace {

// Number of steps for an angle: 35 per full turn, plus one.
int stepsFor(double angle) { return 1 + int(35 * angle / Oda2PI + 1e-9); }

void addEvenly(const OdDbCurve& curve, double from, double to, int steps, OdGePoint3dArray& points) {
  for (int i = 0; i < steps; ++i) {
    OdGePoint3d point;
    if (!curve.getPointAtDist(from + (to - from) * i / steps, point)) points.append(point);
  }
}

void addAlongEllipse(const OdDbCurve& ellipse, OdGePoint3dArray& points) {
  double start, end, length;
  ellipse.getStartParam(start);
  ellipse.getEndParam(end);
  ellipse.getDistAtParam(end, length);
  const double whole = length * Oda2PI / (end - start);
  for (double at = 0; at < length * (1 - 1e-9);) {
    OdGePoint3d point;
    OdGeVector3d second;
    double param;
    if (ellipse.getPointAtDist(at, point) || ellipse.getParamAtDist(at, param) ||
        ellipse.getSecondDeriv(param, second) || second.length() < 1e-8) {
      return;
    }
    points.append(point);
    at += whole / stepsFor(Oda2PI * Oda2PI * second.length() / whole);  // shorter steps where the curvature is greater
  }
}

void addAlongPolyline(const OdDbPolyline& polyline, OdGePoint3dArray& points) {
  const int segments = polyline.numVerts() - (polyline.isClosed() ? 0 : 1);
  for (int i = 0; i < segments; ++i) {
    double bulge = 0, from = 0, to = 0;
    polyline.getBulgeAt(i, bulge);
    polyline.getDistAtParam(i, from);
    polyline.getDistAtParam(i + 1, to);
    if (to > from) addEvenly(polyline, from, to, bulge == 0 ? 1 : stepsFor(4 * std::atan(std::abs(bulge))), points);
  }
}

// Samples a curve. Closed curves don't repeat the first point.
OdGePoint3dArray sampled(const OdDbCurve& curve) {
  OdGePoint3dArray points;
  double end = 0, length = 0;
  if (curve.getEndParam(end) || curve.getDistAtParam(end, length) || length < 1e-8) return points;
  if (const auto* polyline = castTo<OdDbPolyline>(&curve)) {
    addAlongPolyline(*polyline, points);
  } else if (castTo<OdDbEllipse>(&curve)) {
    addAlongEllipse(curve, points);
  } else {
    double start = 0;
    curve.getStartParam(start);
    addEvenly(curve, 0, length, stepsFor(end - start), points);
  }
  OdGePoint3d last;
  if (!curve.isClosed() && !curve.getEndPoint(last)) points.append(last);
  return points;
}

// Reverses the direction of the curve.
std::unique_ptr<OdDbPolyline> imageOf(const OdDbCurve& curve, const FrameMapping& mapping) {
  const OdGePoint3dArray points = sampled(curve);
  if (points.length() < 2) return nullptr;
  auto image = std::make_unique<OdDbPolyline>(points.length());
  image->setNormal(curve.normal());
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(curve.normal());
  for (int i = 0; i < points.length(); ++i) {
    image->addVertexAt(i, mapping((toPlane * points[points.length() - 1 - i]).convert2d()));
  }
  image->setClosed(curve.isClosed());
  image->setPropertiesFrom(&curve);
  if (!castTo<OdDbEllipse>(&curve)) image->setThickness(curve.thickness());
  return image;
}

bool isCurved(const OdDbEntity& entity) {
  return castTo<OdDbArc>(&entity) || castTo<OdDbCircle>(&entity) || castTo<OdDbEllipse>(&entity) ||
         castTo<OdDbPolyline>(&entity);
}

void addBeside(const OdDbEntity& old, std::unique_ptr<OdDbEntity> made) {
  auto owner = open<OdDbBlockTableRecord>(old.blockId(), OdDb::kForWrite);
  const auto added = owner ? owner->appendOdDbEntity(std::move(made)) : Opened<OdDbEntity>();
  if (added) inheritGroups({old.objectId()}, {added->objectId()});
}

// Whether exploding gives a better result: letters of multiline text can't be stretched, and polylines have no
// elliptical arcs. Keeps multiline text with several fonts, which would be lost.
bool isBetterInPieces(const OdDbEntity& entity, const OdDbEntity& copy, const OdGeMatrix3d& matrix) {
  if (const auto* text = castTo<OdDbMText>(&entity)) {
    const OdGeVector3d x = matrix * text->direction(), y = matrix * text->normal().crossProduct(text->direction());
    const bool stretched = std::abs(x.length() - y.length()) > 1e-9 * x.length() || !x.isPerpendicularTo(y);
    return stretched && text->contents().lower().indexOf(L"\\f") < 0;
  }
  return entity.isA() != copy.isA() && (castTo<OdDbPolyline>(&entity) || castTo<OdDb2dPolyline>(&entity));
}

bool unevenCopies(const OdDbEntity& entity, const OdGeMatrix3d& matrix, OdDbEntityArray& copies, int depth = 0);

// Applies the layer and properties that a piece has inherited from the block reference.
void inherit(const OdDbBlockReference& reference, OdDbEntity& piece) {
  const OdDbDatabase* drawing = reference.database();
  if (drawing && piece.layerId() == drawing->getLayerZeroId()) piece.setLayer(reference.layerId());
  if (piece.color().isByBlock()) piece.setColor(reference.color());
  if (piece.lineWeight() == OdDb::kLnWtByBlock) piece.setLineWeight(reference.lineWeight());
  if (drawing && piece.linetypeId() == drawing->getLinetypeByBlockId()) piece.setLinetype(reference.linetypeId());
}

bool unevenContents(const OdDbBlockReference& reference, const OdGeMatrix3d& matrix, OdDbEntityArray& copies,
                    int depth) {
  const auto block = open<OdDbBlockTableRecord>(reference.blockTableRecord());
  if (!block || belongsToReference(*block)) return false;
  const int before = copies.length();
  const OdGeMatrix3d toWorld = matrix * reference.blockTransform();
  bool all = true;
  forEachInBlock(reference.blockTableRecord(), [&](const OdDbEntity& entity) {
    const auto* definition = castTo<OdDbAttributeDefinition>(&entity);
    if (entity.visibility() == OdDb::kInvisible || (definition && !definition->isConstant())) return;
    const auto* text = castTo<RText>(&entity);
    // The content of a text file must not become part of the drawing.
    if (text && !text->isStringExpression()) return void(all = false);
    all &= unevenCopies(entity, toWorld, copies, depth + 1);
  });
  for (int i = before; i < copies.length(); ++i) inherit(reference, *copies[i]);
  for (const OdDbAttribute* attribute : reference.attributes()) {
    // without the block reference an attribute becomes plain text
    if (!attribute->isInvisible()) all &= unevenCopies(OdDbText(*attribute), matrix, copies, depth + 1);
  }
  return all;
}

// Appends the transformed entity, or its pieces if the class can't represent the result. Returns false if a part can't
// be converted.
bool unevenCopies(const OdDbEntity& entity, const OdGeMatrix3d& matrix, OdDbEntityArray& copies, int depth) {
  constexpr int mostPieces = 200000;  // limit; nested arrays may have millions of pieces and aren't scaled
  if (copies.length() >= mostPieces) return false;
  std::unique_ptr<OdDbEntity> copy;
  entity.getTransformedCopy(matrix, copy);
  constexpr int deepest = 50;  // nested blocks
  if ((!copy || isBetterInPieces(entity, *copy, matrix)) && depth < deepest) {
    if (entity.isA() == OdDbBlockReference::desc()) {
      return unevenContents(static_cast<const OdDbBlockReference&>(entity), matrix, copies, depth);
    }
    OdDbEntityArray pieces;
    if (entity.explode(pieces) == eOk) {
      bool all = true;
      for (const auto& piece : pieces) all &= unevenCopies(*piece, matrix, copies, depth + 1);
      return all;
    }
  }
  if (!copy) return false;
  copies.append(std::move(copy));
  return true;
}

}  // namespace

bool canBeMapped(OdDbObjectId id) {
  const auto entity = open<OdDbEntity>(id);
  return entity && (isCurved(*entity) || castTo<OdDbPoint>(entity.get()) || castTo<OdDbLine>(entity.get()));
}

bool mapObjects(const OdDbObjectIdArray& ids, const FrameMapping& mapping) {
  // Points and lines are projected onto the UCS XY plane through the WCS origin.
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(ucsNormalVector()), toWorld = toPlane.inverse();
  const auto mapped = [&](const OdGePoint3d& p) { return toWorld * OdGePoint3d(mapping((toPlane * p).convert2d())); };
  bool all = true;
  for (OdDbObjectId id : ids) {
    auto entity = open<OdDbEntity>(id, OdDb::kForWrite);
    if (!entity) continue;
    if (auto* point = castTo<OdDbPoint>(entity.get())) {
      point->setPosition(mapped(point->position()));
    } else if (auto* line = castTo<OdDbLine>(entity.get())) {
      const OdGePoint3d start = mapped(line->startPoint()), end = mapped(line->endPoint());
      line->setStartPoint(start);
      line->setEndPoint(end);
    } else if (isCurved(*entity)) {
      auto image = imageOf(*castTo<OdDbCurve>(entity.get()), mapping);
      if (image) entity->handOverTo(std::move(image));
    } else {
      all = false;
    }
  }
  return all;
}

int scaleUnevenly(const OdDbObjectIdArray& ids, const OdGeMatrix3d& matrix) {
  int failures = 0, apart = 0;
  OdDbObjectIdArray replaced;
  for (OdDbObjectId id : ids) {
    auto entity = open<OdDbEntity>(id, OdDb::kForWrite);
    if (!entity) continue;
    if (castTo<OdDbViewport>(entity.get())) {
      entity->transformBy(matrix);
      continue;
    }
    OdDbEntityArray copies;
    if (!unevenCopies(*entity, matrix, copies)) {
      ++failures;
      continue;
    }
    if (copies.length() == 1 && copies[0]->isA() == entity->isA()) {
      if (entity->transformBy(matrix) != eOk) ++failures;
      continue;
    }
    if (castTo<OdDbBlockReference>(entity.get())) {
      ++apart;
      query<OdDbAnnotativeObjectPE>(entity.get())->setAnnotative(entity.get(), false);  // as its pieces are
    }
    // A single result replaces the old object and takes over its handle, reactors etc.
    if (copies.length() == 1) {
      if (entity->handOverTo(std::move(copies[0])) != eObjectToBeDeleted) ++failures;
      continue;
    }
    for (auto& copy : copies) addBeside(*entity, std::move(copy));
    if (entity->erase() == eOk) replaced.append(id);
  }
  if (apart)
    kvutPrintf(Text{0, L"\nBlocks and tables exploded because they cannot be scaled non-uniformly: %d"}, apart);
  lmdbSetCommandEraseEntity(replaced);
  return failures;
}
