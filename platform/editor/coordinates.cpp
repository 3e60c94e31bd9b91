/*
 * Converts points and vectors between world, user, entity and display coordinates, and between
 * world points and pixels. World coordinates are the hub: conversions between two other systems
 * multiply a matrix into WCS by one out of it. The UCS functions take their matrix from
 * kvedGetCurrentUCS, so inWorldCoordinates switches them together. Display and pixel results hold
 * only for the view that is current during the call.
 */
#include "editor/coordinates.h"

#include "core/at_start.h"
#include "core/variables.h"
#include "database/current_ucs.h"
#include "database/entity_lists.h"
#include "editor/views.h"
#include "editor/world_coordinates.h"
#include "entities/entity.h"
#include "geometry/plane.h"
#include "geometry/screen_axes.h"
#include "geometry/tolerances.h"

namespace {

// Matrix from one of the three systems, or from the ECS of an entity or a normal, to WCS.
bool systemToWorld(const OdResBuf& system, OdGeMatrix3d& toWorld) {
  if (system.type == RTENAME) {
    auto entity = open<OdDbEntity>(idOf(system));
    if (!entity) return false;
    toWorld = OdGeMatrix3d::planeToWorld(entity->normal());
    return true;
  }
  if (system.type == RT3DPOINT || system.type == RTPOINT) {
    // The point is read as a normal, not as a position: it selects the ECS that belongs to this
    // direction.
    toWorld = OdGeMatrix3d::planeToWorld(system.point().asVector());
    return true;
  }
  switch (system.integer(-1)) {
    case kWcs:
      toWorld = {};
      return true;
    case kUcs:
      toWorld = kvedGetCurrentUCS();
      return true;
    case kDcs:
      // The view function gives WCS to DCS, so it is inverted for the direction needed here.
      toWorld = lmutads::getCurViewWcs2DcsMatrix().inverse();
      return true;
    default:
      return false;
  }
}

// The right factor applies first: UCS to WCS, then WCS to the ECS of the normal.
OdGeMatrix3d ucsToPlane(const OdGeVector3d& normal) { return OdGeMatrix3d::worldToPlane(normal) * kvedGetCurrentUCS(); }

const AtStart connected([] {
  // Also gives 1 while inWorldCoordinates is set, because the matrix is the identity then.
  computeVariable(L"WORLDUCS", [] { return OdResBuf(RTSHORT, kvedGetCurrentUCS() == OdGeMatrix3d::kIdentity); });
});

}  // namespace

// Ignores inWorldCoordinates, unlike kvedGetCurrentUCS. Without a database, the result is the
// identity.
OdGeMatrix3d kvdbUcsMatrix(const OdDbDatabase* database) { return database ? currentUcs(*database) : OdGeMatrix3d(); }
bool inWorldCoordinates = false;
OdGeMatrix3d kvedGetCurrentUCS() { return inWorldCoordinates ? OdGeMatrix3d() : kvdbUcsMatrix(workingDatabase()); }

// The columns of the matrix are the UCS axes, expressed in WCS.
OdGeVector3d ucsXDir() { return kvedGetCurrentUCS().column(0); }
OdGeVector3d ucsYDir() { return kvedGetCurrentUCS().column(1); }
OdGeVector3d ucsNormalVector() { return kvedGetCurrentUCS().column(2); }
bool isUcsNormal(const OdGeVector3d& direction) {
  return direction.isParallelTo(ucsNormalVector(), directionTolerance);
}
bool isTiltedInUcs(const OdDbEntity& entity) {
  OdGePlane plane;
  OdDb::Planarity planarity = OdDb::kNonPlanar;
  // Entities that have no single plane of their own, such as those reported as linear or
  // non-planar, don't count as tilted, nor do those whose plane can't be determined.
  return entity.getPlane(plane, planarity) == eOk && planarity == OdDb::kPlanar && !isUcsNormal(plane.normal());
}

// Points are moved by the UCS origin, vectors only turned: with an unrotated UCS at 10,0,0, the
// point 1,0,0 becomes 11,0,0, while the vector 1,0,0 stays the same.
OdGePoint3d kvdbUcs2Wcs(const OdGePoint3d& p) { return kvedGetCurrentUCS() * p; }
OdGeVector3d kvdbUcs2Wcs(const OdGeVector3d& v) { return kvedGetCurrentUCS() * v; }
OdGePoint3d kvdbWcs2Ucs(const OdGePoint3d& p) { return kvedGetCurrentUCS().inverse() * p; }
OdGeVector3d kvdbWcs2Ucs(const OdGeVector3d& v) { return kvedGetCurrentUCS().inverse() * v; }
OdGePoint3d kvdbWcs2Ecs(const OdGePoint3d& p, const OdGeVector3d& n) { return OdGeMatrix3d::worldToPlane(n) * p; }
OdGePoint3d kvdbEcs2Wcs(const OdGePoint3d& p, const OdGeVector3d& n) { return OdGeMatrix3d::planeToWorld(n) * p; }
OdGeVector3d kvdbWcs2Ecs(const OdGeVector3d& v, const OdGeVector3d& n) { return OdGeMatrix3d::worldToPlane(n) * v; }
OdGeVector3d kvdbEcs2Wcs(const OdGeVector3d& v, const OdGeVector3d& n) { return OdGeMatrix3d::planeToWorld(n) * v; }
OdGePoint3d kvdbUcs2Ecs(const OdGePoint3d& p, const OdGeVector3d& normal) { return ucsToPlane(normal) * p; }
OdGePoint3d kvdbEcs2Ucs(const OdGePoint3d& p, const OdGeVector3d& normal) { return ucsToPlane(normal).inverse() * p; }

HostStatus kvedTrans(const OdGePoint3d& p, const OdResBuf& from, const OdResBuf& to, bool isVector, OdGePoint3d& out) {
  OdGeMatrix3d source, target;
  // Both systems are resolved before `out` is written, so it keeps its value on RTERROR.
  if (!systemToWorld(from, source) || !systemToWorld(to, target)) return RTERROR;
  // Reads from right to left: from the source to WCS, then into the target.
  const OdGeMatrix3d matrix = target.inverse() * source;
  out = isVector ? (matrix * p.asVector()).asPoint() : matrix * p;
  return RTNORM;
}

namespace lmutads {

OdGeMatrix3d getCurViewWcs2DcsMatrix() {
  const ViewState view = currentView();
  // screenAxes leads from the display to WCS. Center and height of the view aren't part of this
  // matrix; the pixel functions apply them.
  return screenAxes(view.target, view.direction, view.twist).inverse();
}
OdGePoint3d kvdbWcs2Dcs(const OdGePoint3d& p) { return getCurViewWcs2DcsMatrix() * p; }
OdGePoint3d kvdbUcs2Dcs(const OdGePoint3d& p) { return kvdbWcs2Dcs(kvdbUcs2Wcs(p)); }
OdGeVector3d getCurViewDirection() { return currentView().direction.normal(); }
bool isWCSPntInScreen(const OdGePoint3d& wcs) {
  const OdGePoint2d pixel = lmtfWorld2Screen(wcs), size = screenSize();
  // Points exactly on the border count as inside. Depth isn't tested.
  return pixel.x >= 0 && pixel.y >= 0 && pixel.x <= size.x && pixel.y <= size.y;
}

}  // namespace lmutads

double pixelsPerUnit() {
  const double height = currentView().height;
  // With a view 100 units high on a screen of 800 pixels, a unit takes 8 pixels. The fallback of 1
  // avoids dividing by a zero height.
  return height > 0 ? screenSize().y / height : 1;
}
OdGePoint2d lmtfWorld2Screen(const OdGePoint3d& wcs) {
  const ViewState view = currentView();
  const OdGePoint2d size = screenSize();
  const OdGeVector2d offset = shownAt(wcs) - view.center;
  // Pixel y grows downwards, hence the minus. At 8 pixels per unit on a 1000 by 800 screen, an
  // offset of 10,5 from the view center gives pixel 580,360.
  return {size.x / 2 + offset.x * pixelsPerUnit(), size.y / 2 - offset.y * pixelsPerUnit()};
}
OdGePoint3d lmtfScreen2World(const OdGePoint2d& pixel) {
  const ViewState view = currentView();
  const OdGePoint2d size = screenSize();
  // A pixel has no depth, so the point is put at z = 0 in DCS. Converting a world point to a pixel
  // and back therefore loses its distance from that plane.
  const OdGePoint3d onScreen(view.center.x + (pixel.x - size.x / 2) / pixelsPerUnit(),
                             view.center.y - (pixel.y - size.y / 2) / pixelsPerUnit(), 0);
  return lmutads::getCurViewWcs2DcsMatrix().inverse() * onScreen;
}
bool kvedPixelIsClosed(const OdGePoint3d& a, const OdGePoint3d& b, int pixels) {
  // The distance is measured on the screen, so the result changes with the zoom: at 8 pixels per
  // unit, a limit of 8 accepts points shown one unit apart.
  return lmtfWorld2Screen(a).distanceTo(lmtfWorld2Screen(b)) <= pixels;
}
