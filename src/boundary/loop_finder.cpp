#include "boundary/loop_finder.h"

#include "annotation/hatch.h"
#include "blocks/attribute.h"
#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "blocks/layer_visibility.h"
#include "blocks/minsert_block.h"
#include "boundary/loop_geometry.h"
#include "core/variables.h"
#include "database/styles/layer_record.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/input.h"
#include "entities/ellipse.h"
#include "entities/line.h"
#include "entities/mtext.h"
#include "entities/polyline3d.h"
#include "entities/solid.h"
#include "entities/spline.h"
#include "entities/viewport.h"
#include "geometry/composite3d.h"
#include "geometry/flat_curve.h"
#include "geometry/tolerances.h"
#include "images/raster_image.h"
#include "solids/region.h"

namespace {

struct EscapeKey final : OdGeHatchInterrupt {
  bool isInterrupted(int) override { return kvedUsrBrk(); }
} escapeKey;

// Maximum slope of lines that are accepted as inexact drawing. Zoomed-in views accept less. No roof is that flat.
constexpr double steepestLine = 0.01;

// Looks classes up by name, since some may not be registered.
bool isAny(const OdRxClass* type, std::initializer_list<const wchar_t*> names) {
  return std::any_of(names.begin(), names.end(), [&](const wchar_t* name) {
    const OdRxClass* known = OdRxClass::find(name);
    return known && type->isDerivedFrom(known);
  });
}

bool isLayerShown(const OdDbEntity& entity) {
  auto layer = open<OdDbLayerTableRecord>(entity.layerId());
  return !layer || !(layer->isOff() || layer->isFrozen() || layer->isHidden());
}

OdDbEntityArray piecesOf(const OdDbEntity& entity) {
  OdDbEntityArray pieces;
  entity.explode(pieces);
  return pieces;
}

bool isRound(const OdGeCurve3d& curve) {
  return curve.type() == OdGeType::circArc || curve.type() == OdGeType::ellipArc;
}

// Whether the curve is parallel to the plane, within a slope.
bool isLevel(const OdGeVector3d& normal, const OdGeCurve3d& curve, double slope = 1e-6) {
  OdGePoint3dArray points;
  curve.addSpanningPoints(points);
  double height = 0, size = 0;
  for (const OdGePoint3d& p : points) {
    const OdGeVector3d offset = p - points.first();
    height = std::max(height, std::abs(offset.dotProduct(normal)));
    size = std::max(size, offset.length());
  }
  return height <= slope * size;
}

// Inclined ellipses and non-planar splines are projected onto the plane.
bool showsWhenTilted(const OdDbCurve& curve, const OdGeCurve3d& shape) {
  OdGePlane plane;
  return castTo<OdDbEllipse>(&curve) || (castTo<OdDbSpline>(&curve) && !shape.isPlanar(plane));
}

// Projects a curve along the Z axis. Skips closed curves seen edge-on, since they enclose nothing.
void flatten(const OdGeCurve3d& curve, OdArray<OdGeCurve2dPtr>& edges) {
  if (curve.type() == OdGeType::compositeCurve || curve.type() == OdGeType::polyline) {
    const auto& composite = static_cast<const OdGeCompositeCurve3d&>(curve);
    for (int i = 0; i < composite.numPieces(); ++i) flatten(composite.piece(i), edges);
    return;
  }
  OdGeCurve3dPtr seen;
  if (isRound(curve) && !isLevel(OdGeVector3d::kZAxis, curve)) {
    seen = curve.orthoProject(OdGePlane::kXYPlane);
    if (!seen || (!isRound(*seen) && curve.isClosed())) return;
  }
  if (OdGeCurve2dPtr edge = flatCurve(seen ? *seen : curve)) edges.append(std::move(edge));
}

}  // namespace

CKvBoundLoopBuilder::CKvBoundLoopBuilder(bool simpleText, bool planar)
    : simpleText_(simpleText), planar_(planar), interrupt_(&escapeKey) {
  for (const wchar_t* name : {L"AcDbHatch", L"AcDbPoint", L"AcDbShape", L"AcDbLeader", L"AcDbHelix", L"AcDbTable",
                              planar ? L"AcDbSolid" : L"AcDbBody", planar ? L"AcDbTrace" : L"AcDb3dSolid"}) {
    if (const OdRxClass* type = OdRxClass::find(name)) excluded_.push_back(type);
  }
}
CKvBoundLoopBuilder::~CKvBoundLoopBuilder() = default;

void CKvBoundLoopBuilder::prepare(const OdGeVector3d& normal) {
  createHatchBuilder();
  setPlaneNormal(normal);
  edgeCount_ = 0;
  isWhole_ = true;
}
void CKvBoundLoopBuilder::createHatchBuilder() { setHatchBuilder(realVariable(L"HPGAPTOL"), 1 / pixelsPerUnit()); }
void CKvBoundLoopBuilder::setHatchBuilder(double gapTolerance, double pixelSize) {
  texts_.clear();
  hatchBuilder_ = std::make_unique<OdGeHatchBuilder>(planar_, gapTolerance, pixelSize);
  lineSlope_ = std::clamp(pixelSize / 5, 1e-6, steepestLine);
}
void CKvBoundLoopBuilder::reset() {
  hatchBuilder_.reset();
  texts_.clear();
  edgeCount_ = 0;
}
void CKvBoundLoopBuilder::setPlaneNormal(const OdGeVector3d& normal) {
  normal_ = normal.normal();
  toPlane_ = OdGeMatrix3d::worldToPlane(normal_);
  isTurned_ = !(normal_ == OdGeVector3d::kZAxis);
}

void CKvBoundLoopBuilder::setBoundarySet(const OdDbObjectIdArray& ids) {
  usesBoundarySet_ = !ids.isEmpty();
  if (usesBoundarySet_) boundarySet_ = ids;
}
bool CKvBoundLoopBuilder::boundarySetHasNonText() const {
  return usesBoundarySet_ && std::any_of(boundarySet_.begin(), boundarySet_.end(), [](OdDbObjectId id) {
           const OdRxClass* type = id.objectClass();
           return type && !isAny(type, {L"AcDbText", L"AcDbMText", L"AcDbDimension", L"AcDbSubDMesh", L"AcDbSurface",
                                        L"AcDbTrace", L"AcDbFcf"});
         });
}

// ---- Converting objects to edges ----

bool CKvBoundLoopBuilder::isExcluded(const OdRxClass* type) const {
  return !type || std::any_of(excluded_.begin(), excluded_.end(),
                              [&](const OdRxClass* excluded) { return type->isDerivedFrom(excluded); });
}

bool CKvBoundLoopBuilder::addObjects(const OdDbObjectIdArray& ids, bool interactive) {
  for (int i = 0; i < ids.length(); ++i) {
    if (!isExcluded(ids[i].objectClass())) {
      if (auto entity = open<OdDbEntity>(ids[i])) addEntity(*entity, ids[i]);
    }
    const bool isAsked = i % 100 == 0 || i + 1 == ids.length();
    if (interactive && interrupt_ && isAsked && interrupt_->isInterrupted(i)) return false;
  }
  return true;
}

void CKvBoundLoopBuilder::addEntity(const OdDbEntity& entity, OdDbObjectId tag, const OdGeMatrix3d* transform) {
  if (isExcluded(entity.isA())) return;
  if (auto* curve = castTo<OdDbCurve>(&entity)) return addCurve(*curve, tag, transform);
  if (auto* reference = castTo<OdDbBlockReference>(&entity); reference && !castTo<OdDbMInsertBlock>(&entity)) {
    return addContents(*reference, tag, transform);
  }
  if (transform) {
    std::unique_ptr<OdDbEntity> moved;
    if (entity.getTransformedCopy(*transform, moved) || !moved) return addPieces(entity, tag, transform);
    return addEntity(*moved, tag);
  }
  if (addText(entity, tag)) return;
  if (auto* viewport = castTo<OdDbViewport>(&entity)) {
    if (!viewport->isPaperSpaceViewport() && !viewport->isNonRectClipOn()) addFrame(entity, tag);
  } else if (auto* wipeout = castTo<OdDbWipeout>(&entity)) {
    if (wipeout->frame() || isInBoundarySet(tag)) addFrame(entity, tag);
  } else if (isAny(entity.isA(), {L"AcDbFace", L"AcDbRasterImage", L"AcDbOle2Frame"})) {
    addFrame(entity, tag);
  } else if (auto* region = castTo<OdDbRegion>(&entity)) {
    addRegion(*region, tag);
  } else {
    addPieces(entity, tag, nullptr);
  }
}

void CKvBoundLoopBuilder::addPieces(const OdDbEntity& entity, OdDbObjectId tag, const OdGeMatrix3d* transform) {
  for (const auto& piece : piecesOf(entity)) {
    const bool isShown = piece->visibility() == OdDb::kVisible && (!planar_ || isLayerShown(*piece));
    if (isShown) addEntity(*piece, tag, transform);
  }
}

void CKvBoundLoopBuilder::addContents(const OdDbBlockReference& reference, OdDbObjectId tag,
                                      const OdGeMatrix3d* transform) {
  const NestedWalk walk;
  const LayerVisibility seen(reference);
  const OdGeMatrix3d inWorld = transform ? *transform * reference.blockTransform() : reference.blockTransform();
  ViewPrism window;
  if (window_) {
    window = *window_;
    window.toView = window.toView * inWorld;
  }
  const auto add = [&](const OdDbEntity& entity) {
    if (isFull() || !walk.goesOn() || entity.visibility() != OdDb::kVisible || castTo<OdDbAttributeDefinition>(&entity))
      return;
    if (!planar_ || seesHiddenLayers_ || LayerVisibility::show(entity)) addEntity(entity, tag, &inWorld);
  };
  forEachInBlock(reference.blockTableRecord(), add, window_ ? &window : nullptr);
  if (walk.isTooLong()) isWhole_ = false;
  const int shownAttributes = shortVariable(L"ATTMODE");  // 0: none, 1: the visible ones, 2: all
  if (shownAttributes == 0) return;
  for (const OdDbAttribute* attribute : reference.attributes()) {
    if ((shownAttributes == 2 || !attribute->isInvisible()) && LayerVisibility::show(*attribute)) {
      addEntity(*attribute, tag, transform);
    }
  }
}

// Adds the loops of a region as they are, without joining them to other edges.
void CKvBoundLoopBuilder::addRegion(const OdDbRegion& region, OdDbObjectId tag) {
  if (planar_ && !region.normal().isParallelTo(normal_, directionTolerance)) return;
  for (const OdDbRegion::Loop& loop : region.loops()) {
    OdArray<OdGeCurve3dPtr> edges;
    for (const OdDbRegion::Edge& edge : loop) edges.append(edge->copy());
    addShape(OdGeCompositeCurve3d(std::move(edges)), tag);
  }
}

void CKvBoundLoopBuilder::addCurve(const OdDbCurve& curve, OdDbObjectId tag, const OdGeMatrix3d* transform) {
  OdGeCurve3dPtr shape = curve.getGeCurve();
  if (shape && transform) shape = shape->transformed(*transform);
  if (!shape) return;
  if (!planar_) {
    if (shape->getInterval().isBounded()) addShape(*shape, tag);
  } else if (isLevel(normal_, *shape, castTo<OdDbLine>(&curve) ? lineSlope_ : 1e-6) || showsWhenTilted(curve, *shape)) {
    addShape(*shape, tag);
  } else if (OdGePlane plane; castTo<OdDb3dPolyline>(&curve) && !shape->isPlanar(plane)) {
    const auto& segments = static_cast<const OdGeCompositeCurve3d&>(*shape);
    for (int i = 0; i < segments.numPieces(); ++i)
      if (isLevel(normal_, segments.piece(i))) addShape(segments.piece(i), tag);
  }
}
// The frame of what has no curves of its own.
void CKvBoundLoopBuilder::addFrame(const OdDbEntity& entity, OdDbObjectId tag) {
  OdArray<OdGeCurve3dPtr> sides;
  const auto* picture = castTo<OdDbRasterImage>(&entity);  // hatches avoid images even if their frame is switched off
  if (picture)
    picture->addFrame(sides);
  else
    entity.addBoundaries(sides, false);
  if (sides.isEmpty()) return;
  const OdGeCompositeCurve3d frame(std::move(sides));
  if (!planar_ || isLevel(normal_, frame)) addShape(frame, tag);
}

OdArray<OdGeCurve2dPtr> CKvBoundLoopBuilder::flattened(const OdGeCurve3d& shape) const {
  OdArray<OdGeCurve2dPtr> edges;
  if (const OdGeCurve3dPtr turned = isTurned_ ? shape.transformed(toPlane_) : nullptr) {
    flatten(*turned, edges);
  } else if (!isTurned_) {  // shapes without length can't be transformed
    flatten(shape, edges);
  }
  return edges;
}
void CKvBoundLoopBuilder::addShape(const OdGeCurve3d& shape, OdDbObjectId tag) {
  hatchBuilder_->addChain(flattened(shape), tag);
  ++edgeCount_;
}

// ---- Texts ----

bool CKvBoundLoopBuilder::addText(const OdDbEntity& entity, OdDbObjectId tag) {
  if (auto* attribute = castTo<OdDbAttribute>(&entity)) {
    if (auto lines = attribute->getMTextAttribute()) {
      addMText(*lines, tag);
    } else {
      // Copies it as a plain text, without the attribute's tag.
      keepTextBox(std::make_unique<OdDbText>(*attribute), tag);
    }
  } else if (auto* text = castTo<OdDbMText>(&entity)) {
    addMText(*text, tag);
  } else if (isAny(entity.isA(), {L"AcDbText", L"AcDbSolid", L"AcDbTrace", L"AcDbFcf"})) {
    keepTextBox(cloneOf(entity), tag);
  } else if (isAny(entity.isA(), {L"AcDbArcAlignedText", L"AcDbDimension"})) {
    for (const auto& piece : piecesOf(entity)) {
      if (castTo<OdDbText>(piece.get()) || castTo<OdDbMText>(piece.get())) addText(*piece, tag);
    }
  } else {
    return false;
  }
  return true;
}

// Adds a box for each line, so that hatches fill the space beside short lines.
void CKvBoundLoopBuilder::addMText(const OdDbMText& text, OdDbObjectId tag) {
  OdDbEntityArray lines;
  if (!simpleText_) lines = piecesOf(text);
  lines.erase(
      std::remove_if(lines.begin(), lines.end(), [](const auto& line) { return !castTo<OdDbText>(line.get()); }),
      lines.end());
  if (lines.length() < 2) return keepTextBox(cloneOf(text), tag);
  for (auto& line : lines) keepTextBox(std::move(line), tag);
}

void CKvBoundLoopBuilder::keepTextBox(std::unique_ptr<OdDbEntity> text, OdDbObjectId tag) {
  if (text) texts_.push_back(std::make_unique<KeptTextBox>(tag, std::move(text)));
}

// ---- Converting edges to loops ----

HostStatus CKvBoundLoopBuilder::evaluateHatch(bool interactive) {
  if (listener_ && !listener_->confirmLargeSelection(edgeCount_) && interactive) return RTCAN;
  return evaluateEdges(interactive);
}
HostStatus CKvBoundLoopBuilder::evaluateEdges(bool interactive) {
  if (!hatchBuilder_) return RTERROR;
  if (interactive) hatchBuilder_->setInterruptCallback(interrupt_);
  if (hatchBuilder_->evaluateHatch()) return RTNORM;
  return hatchBuilder_->isBadHatch() ? RTCAN : RTERROR;
}

std::unique_ptr<HatchLoopInfo> recordOf(OdGeHatchLoop loop) {
  OdArray<int> types;
  edgeTypesOfCurves(loop.edges, types);
  auto info = std::make_unique<HatchLoopInfo>(loopTypeFromBuilderType(loop.level), std::move(loop.edges), types);
  for (OdDbObjectId tag : loop.tags) {
    if (!info->boundaryIds.contains(tag)) info->boundaryIds.append(tag);
  }
  info->isClosed = loop.closed;
  info->widestGap = loop.widestGap;
  return info;
}

void CKvBoundLoopBuilder::getLoops(HatchLoopList& loops) const {
  for (OdGeHatchLoop& loop : hatchBuilder_->getLoops()) loops.push_back(recordOf(std::move(loop)));
}

OdGeLocation CKvBoundLoopBuilder::getLoopsAtPoint(OdGePoint2d point, HatchLoopList& loops) const {
  OdArray<OdGeHatchLoop> found;
  const OdGeLocation where = hatchBuilder_->getLoops(point, found);
  for (OdGeHatchLoop& loop : found) loops.push_back(recordOf(std::move(loop)));
  return where;
}

bool CKvBoundLoopBuilder::appendTextBoxLoops(HatchLoopList& loops) {
  for (auto& text : texts_) {
    const OdDbObjectId id = text->id;
    loops.push_back(std::make_unique<HatchLoopInfo>(OdDbHatch::kTextbox, std::move(text)));
    loops.back()->boundaryIds.append(id);
  }
  texts_.clear();
  return !loops.empty();
}

bool CKvBoundLoopBuilder::getAllLoops(HatchLoopList& loops) {
  getLoops(loops);
  return appendTextBoxLoops(loops);
}

static OdGeExtents2d extentsOf(const OdGeHatchBuilder& builder) {
  OdGeExtents2d box;
  builder.getGeoExtents(box.minPoint, box.maxPoint);
  return box;
}

constexpr double frameDistance = 100;

void CKvBoundLoopBuilder::addExtentsFrame() {
  const OdGeExtents2d box = extentsOf(*hatchBuilder_);
  if (!box.isValid()) return;
  const OdGePoint2d low = box.minPoint - OdGeVector2d(frameDistance, frameDistance);
  const OdGePoint2d high = box.maxPoint + OdGeVector2d(frameDistance, frameDistance);
  hatchBuilder_->addPolyline({{low.x, high.y}, high, {high.x, low.y}, low, {low.x, high.y}}, {});
}

bool CKvBoundLoopBuilder::getOuterLoops(HatchLoopList& loops) const {
  const OdGePoint2d corner = extentsOf(*hatchBuilder_).minPoint;
  HatchLoopList found;
  getLoopsAtPoint(corner + OdGeVector2d(frameDistance / 2, frameDistance / 2), found);
  for (size_t i = 1; i < found.size(); ++i) loops.push_back(std::move(found[i]));  // skip the frame
  return found.size() > 1;
}
