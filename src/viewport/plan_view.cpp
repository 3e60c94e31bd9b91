#include "viewport/plan_view.h"

#include "core/variables.h"
#include "database/database.h"
#include "editor/active_viewport.h"
#include "editor/current_ucs.h"
#include "editor/document.h"
#include "editor/views.h"
#include "entities/spatial_index.h"

OdGePoint2d fitExtentsToView(const OdGeMatrix3d& worldToView, OdGePoint2d window, double margin, const OdGePoint3d& min,
                             const OdGePoint3d& max) {
  OdGePoint2d low(1e300, 1e300), high(-1e300, -1e300);
  for (int i = 0; i < 8; ++i) {
    const OdGePoint3d corner =
        worldToView * OdGePoint3d(i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z);
    low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
    high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
  }
  const OdGeVector2d box = high - low;
  const double across = box.x / window.x, up = box.y / window.y;
  if (across <= 0 && up <= 0) return {1, window.y / window.x};
  if (up > across) {
    const double width = box.y * window.x / window.y + up * margin;
    return {width, width * window.y / window.x};
  }
  const double height = box.x * window.y / window.x + (up < 1e-6 ? across : up) * margin;
  return {height * window.x / window.y, height};
}

void zoomPlanForSpace(const OdGeMatrix3d& coordinateSystem) {
  withActiveViewport(OdDb::kForWrite,
                     [&](auto& viewport) { viewport.setView(planOf(viewport.view(), coordinateSystem)); });
  ViewState view = currentView();
  const OdGeVector3d zAxis = coordinateSystem.column(2);
  const OdGeMatrix3d toView = OdGeMatrix3d::worldToPlane(zAxis) * OdGeMatrix3d::rotation(view.twist, zAxis);

  OdGePoint2d window = screenSize();
  double margin = 5;
  if (auto viewport = lmutads::openCurViewPort(OdDb::kForRead)) {
    window = {viewport->width(), viewport->height()};
    margin = 0.5;
  }
  const OdGeExtents3d all = seenExtentsOf(curDatabase()->currentSpaceId(), kvedGetCurViewportObjectId(), toView);
  if (!all.isValid()) return;  // the drawing is empty: keep the zoom
  if (!all.minPoint.convert2d().isEqualTo(all.maxPoint.convert2d())) {
    const OdGePoint2d size = fitExtentsToView({}, window, margin, all.minPoint, all.maxPoint);
    view.width = size.x;
    view.height = size.y;
  }
  view.center = all.center().convert2d() - (toView * view.target).convert2d().asVector();
  setCurrentView(view);
}

void planViewCurrentUcs() { zoomPlanForSpace(kvedGetCurrentUCS()); }
void planViewWorld() { zoomPlanForSpace(OdGeMatrix3d::kIdentity); }

void planViewOfUcsRecord(const OdDbUCSTableRecord* record) {
  if (!record) return planViewCurrentUcs();
  zoomPlanForSpace(OdGeMatrix3d::coordSystem(record->origin(), record->xAxis(), record->yAxis(),
                                             record->xAxis().crossProduct(record->yAxis())));
}
