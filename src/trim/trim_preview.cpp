#include "trim/trim_preview.h"

#include "annotation/hatch.h"
#include "blocks/block_reference.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/picking.h"
#include "editor/views.h"
#include "graphics/draw.h"
#include "graphics/transient_graphics.h"
#include "graphics/view.h"
#include "trim/extension.h"
#include "trim/trim_command.h"
#include "windows/message_loop.h"

namespace {

constexpr int most = 1000;  // maximum number of edges, including objects in blocks, to keep the preview fast
constexpr auto silent = [](const Text&) {};

// Counts nested objects, but stops at the maximum.
int objectsIn(OdDbObjectId block, int counted) {
  auto record = open<OdDbBlockTableRecord>(block);
  if (!record) return counted;
  for (OdDbObjectId id : record->newIterator()) {
    if (++counted > most) return counted;
    auto inner = open<OdDbBlockReference>(id);
    if (inner) counted = objectsIn(inner->blockTableRecord(), counted);
  }
  return counted;
}

bool isTooMuch(const OdDbObjectIdArray& edges) {
  if (edges.length() > most) return true;
  int counted = 0;
  for (OdDbObjectId id : edges) {
    auto reference = open<OdDbBlockReference>(id);
    if (reference && (counted = objectsIn(reference->blockTableRecord(), counted)) > most) return true;
  }
  return false;
}

// If the object is perpendicular to the projection plane, it appears as a line, which has no useful intersections.
bool standsUpright(const OdDbEntity& entity, const OdGeVector3d& normal) {
  OdGePlane plane;
  OdDb::Planarity planarity;
  return entity.getPlane(plane, planarity) == eOk && planarity == OdDb::kPlanar &&
         std::abs(plane.normal().dotProduct(normal)) < OdGeContext::gTol.equalVector();
}

}  // namespace

WindowCorners::WindowCorners() { kvDocManagerPtr()->curDocument()->addInputContextReactor(this); }
WindowCorners::~WindowCorners() { kvDocManagerPtr()->curDocument()->removeInputContextReactor(this); }
void WindowCorners::endGetPoint(HostStatus status, const OdGePoint3d& point, const OdString&) {
  isHalfOpen_ = status == RTNORM && !isHalfOpen_;
  if (status == RTNORM) {
    points_[0] = points_[1];
    points_[1] = kvdbWcs2Ucs(point);
  }
}

bool COperationMarker::subWorldDraw(OdGiWorldDraw* draw) const {
  constexpr int white = 7, red = 1;
  const OdGsView view = currentGsView();
  const OdGeMatrix3d toWorld = view.viewingMatrix().inverse();
  const OdGeVector3d right = toWorld.column(0) * view.pixelSize(), up = toWorld.column(1) * view.pixelSize();
  const auto at = [&](double x, double y) { return position_ + right * (10 + x) + up * (y - 10); };
  const auto stroke = [&](std::initializer_list<OdGePoint3d> points) {
    draw->geometry().polyline({points.begin(), points.size()});
  };
  draw->subEntityTraits().setColor(kind_ == kTrim ? red : white);
  if (kind_ == kTrim) {
    stroke({at(3, 3), at(-3, -3)});
    stroke({at(-3, 3), at(3, -3)});
  } else if (kind_ == kLocked) {
    stroke({at(1, 7), at(1, 9), at(2, 10), at(4, 10), at(5, 9), at(5, 6)});
    draw->subEntityTraits().setFillType(kOdGiFillAlways);
    const OdGePoint3d body[] = {at(0, 0), at(0, 6), at(6, 6), at(6, 0)};
    draw->geometry().polygon(body);
  } else if (kind_ == kNothing) {
    draw->geometry().circle(at(0, 0), 4 * view.pixelSize(), right.crossProduct(up).normal());
    const double side = 4 * std::sqrt(0.5);
    stroke({at(-side, side), at(side, -side)});
  }
  return true;
}

CTrimExtendPreview::~CTrimExtendPreview() { clear(); }

void CTrimExtendPreview::clear() {
  for (const auto& drawable : shown_) kvDocManagerPtr()->curDocument()->transients().remove(drawable.get());
  shown_.clear();
}

void CTrimExtendPreview::add(std::unique_ptr<const OdGiDrawable> drawable, int mode) {
  kvDocManagerPtr()->curDocument()->transients().add(drawable.get(), mode, currentGsView());
  shown_.push_back(std::move(drawable));
}

bool CTrimExtendPreview::preview(const SelectedObject* under, const OdGePoint3d& cursor) {
  clear();
  SelectionSet objects;
  if (under) {
    objects.add(*under);
  } else if (corners_.isHalfOpen() && !command_.drawsFence()) {
    objects = objectsBy(SelectBy::kCrossing, {corners_.second(), kvdbWcs2Ucs(cursor)});
  }
  if (objects.isEmpty() || objects.length() > most) return false;
  COperationMarker::Kind kind = COperationMarker::kNothing;
  for (const SelectedObject& object : objects) {
    if (const auto shown = show(object)) kind = shown;
  }
  add(std::make_unique<COperationMarker>(kind, cursor), TransientGraphics::kAsIs);
  return true;
}

COperationMarker::Kind CTrimExtendPreview::show(const SelectedObject& object) {
  if (lmutads::isObjLocked(object.id)) return COperationMarker::kLocked;
  const EdgeRules rules = command_.rules();
  const bool trims = trims_ != (GetKeyState(VK_SHIFT) < 0);
  auto entity = open<OdDbEntity>(object.id);
  if (!entity) return COperationMarker::kNothing;
  if (isTooMuch(command_.edges().near(*entity, !trims, rules))) return COperationMarker::kUnknown;
  if (command_.projection() == EdgeRules::kUcs && standsUpright(*entity, rules.plane->normal())) {
    return COperationMarker::kNothing;
  }
  if (trims) {
    const auto record = planTrim(object, command_.edges(), rules, silent);
    if (!record) return COperationMarker::kNothing;
    TrimPicture picture;
    showTrim(*record, picture);
    for (auto& piece : picture.removed) add(std::move(piece), TransientGraphics::kRemoved);
    for (auto& piece : picture.changed) add(std::move(piece), TransientGraphics::kAsIs);
    return COperationMarker::kTrim;
  }
  const auto record = planExtension(object, command_.edges(), rules, silent);
  if (!record) return COperationMarker::kNothing;
  auto longer = cloneOf(*entity);
  extendEnds(*longer, *record);
  add(std::move(longer), TransientGraphics::kExtended);
  return COperationMarker::kExtend;
}
