#include "viewport/viewport_maker.h"

#include "app/command_services.h"
#include "database/block_record.h"
#include "database/layout.h"
#include "database/styles/view_records.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/new_entity.h"
#include "editor/session.h"
#include "entities/viewport.h"
#include "viewport/viewport_settings.h"

static void applyView(OdDbViewport& viewport, const OdDbAbstractViewTableRecord& view) {
  copyVportRecordToViewport(viewport, view);
  OdDb::OrthographicView orthographic;
  if (view.isUcsOrthographic(orthographic)) viewport.setUcs(orthographic);
  if (!view.ucsName().isNull()) viewport.setUcs(view.ucsName());
}

// If the source view shows the whole model, so does the new viewport. Otherwise it shows the same part, as large as
// possible. This keeps the view stable when viewports are created one after the other.
static void fitView(OdDbViewport& viewport, const OdDbViewport::View& shown) {
  const OdGeVector2d half(shown.width / 2, shown.height / 2);
  const OdGeExtents3d model = viewport.modelExtents();
  const OdGePoint2d low = shown.center - half, high = shown.center + half;
  const bool showsAll = model.isValid() && !shown.perspective && model.minPoint.x >= low.x &&
                        model.minPoint.y >= low.y && model.maxPoint.x <= high.x && model.maxPoint.y <= high.y;
  if (showsAll) return viewport.showWholeModel();
  const double aspect = viewport.width() / viewport.height();
  OdDbViewport::View view = viewport.view();
  view.center = shown.center;
  view.height = std::min(shown.width, shown.height) / std::min(aspect, 1.0);
  view.width = view.height * aspect;
  viewport.setView(view);
}

OdDbObjectId CKvUtility::createViewport(const OdGePoint3d& center, double width, double height,
                                        const OdDbAbstractViewTableRecord* view) const {
  const OdDbObjectId id = appendToBlock(newEntity<OdDbViewport>());
  auto viewport = open<OdDbViewport>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (!viewport) return id;
  viewport->setWidth(width);
  viewport->setHeight(height);
  viewport->setCenterPoint(center);
  if (view) {
    applyView(*viewport, *view);
    fitView(*viewport, view->view());
  } else if (const auto source = open<OdDbViewport>(context_); source) {
    if (copyViewportViewData(*viewport, *source) == RTNORM) fitView(*viewport, source->view());
  }
  viewport->setOn();
  viewport->setStandardScale(OdDb::kScaleToFit);
  session().lastViewports[curDatabase()->currentLayoutId()] = id;  // MSPACE activates this viewport next
  return id;
}

HostStatus CKvUtility::collectViewportClipEntities(OdDbObjectIdArray& outlines) const {
  const OdDbDatabase* database = curDatabase();
  if (!database || database->tilemode()) return RTERROR;
  const auto layout = open<OdDbLayout>(database->currentLayoutId());
  if (!layout) return RTERROR;
  outlines.clear();
  for (OdDbObjectId id : layout->getViewportArray()) {
    const auto viewport = open<OdDbViewport>(id);
    if (viewport && viewport->isNonRectClipOn()) outlines.append(viewport->nonRectClipEntityId());
  }
  return RTNORM;
}

OdDbObjectId CKvUtility::appendToBlock(std::unique_ptr<OdDbEntity> entity, const OdString& block,
                                       OdDbDatabase* database) const {
  if (block.empty()) return appendEntityToCurrentSpace(std::move(entity), database);
  if (!database) database = curDatabase();
  auto record =
      open<OdDbBlockTableRecord>(database ? database->getBlockTable()->getAt(block) : OdDbObjectId(), OdDb::kForWrite);
  if (!record || !entity) return {};
  const auto added = record->appendOdDbEntity(std::move(entity));
  return added ? added->objectId() : OdDbObjectId();
}

void CKvUtility::cornersToSize(const OdGePoint3d& a, const OdGePoint3d& b, double& width, double& height,
                               OdGePoint3d& center) {
  width = std::abs(b.x - a.x);
  height = std::abs(b.y - a.y);
  center = lerp(a, b, 0.5);
}

OdGeMatrix3d CKvUtility::viewPlaneMatrix(double angle) {
  if (!lmutads::isModelSpace()) return {};
  const OdGeVector3d direction = lmutads::getCurViewDirection();
  return OdGeMatrix3d::worldToPlane(direction) * OdGeMatrix3d::rotation(angle, direction);
}

OdGePoint3d CKvUtility::transformPoint(const OdGePoint3d& point) {
  const OdGePoint3d inView = viewPlaneMatrix() * point;
  return {inView.x, inView.y, 0};
}
