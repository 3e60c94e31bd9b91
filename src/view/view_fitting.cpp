#include "view/view_fitting.h"

#include "core/variables.h"
#include "editor/active_viewport.h"
#include "editor/command_stack.h"
#include "editor/coordinates.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/views.h"
#include "windows/resources.h"

namespace {

constexpr Text invalid{26639, L"*无效*"}, isLocked{49046, L"命令无法在视图锁定的视口中使用。"};
constexpr double marginPixels = 6;

}  // namespace

bool refusesLockedView() {
  const auto viewport = lmutads::openCurViewPort(OdDb::kForRead);
  if (!viewport || !viewport->isLocked() || viewport->isSheet()) return false;
  kvutPrintf(L"\n%s", OdString(isLocked));
  return true;
}

OdGePoint2d inDisplay(const OdGePoint3d& ucs) { return lmutads::kvdbUcs2Dcs(ucs).convert2d(); }

HostStatus setViewHeightAt(double height, OdGePoint2d center, Margin margin) {
  if (!(height > 0) || !std::isfinite(height)) return RTREJ;
  const bool onSheet = !kvedGetCurViewportObjectId().isNull();
  if (onSheet || margin == Margin::kSmall) height *= 1 + marginPixels / screenSize().y;
  ViewState view = currentView();
  const double aspect = currentAspect();
  view.height = height;
  view.width = height * aspect;
  view.center = center;
  return setCurrentView(view);
}

HostStatus zoomToWindow(OdGePoint2d corner, OdGePoint2d other, Margin margin) {
  if (corner == other) {
    kvutPrintf(L"%s", OdString(invalid));
    if (lmutads::isCalledLispOrArx()) kvedTerminalLsp();
    return RTREJ;
  }
  const OdGeVector2d size = other - corner;
  return setViewHeightAt(std::max(std::abs(size.y), std::abs(size.x) / currentAspect()), lerp(corner, other, 0.5),
                         margin);
}

HostStatus zoomToBox(const OdGeExtents3d& box) {
  if (!box.isValid()) return RTREJ;
  OdGeExtents3d seen = box;
  seen.transformBy(lmutads::getCurViewWcs2DcsMatrix());
  const OdGePoint2d low = seen.minPoint.convert2d(), high = seen.maxPoint.convert2d();
  // A single point comes into the middle.
  return low == high ? setViewHeightAt(currentView().height, low) : zoomToWindow(low, high, Margin::kSmall);
}

OdGeExtents3d drawingLimits() {
  OdGePoint2d min, max;
  lmutads::getVar(L"LIMMIN", min);
  lmutads::getVar(L"LIMMAX", max);
  return {OdGePoint3d(min), OdGePoint3d(max)};
}

HostStatus zoomExtents() {
  OdGeExtents3d box;
  lmutads::getVar(L"EXTMIN", box.minPoint);
  lmutads::getVar(L"EXTMAX", box.maxPoint);
  return zoomToBox(box.isValid() ? box : drawingLimits());
}

void zoomExtentsQuietly() {
  const TemporaryVariable quiet(L"CMDECHO", 0);
  kvedCommand(L"_.ZOOM", L"_E");
}
