#include "editor/picking.h"

#include <deque>

#include "blocks/block_reference.h"
#include "core/user_break.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/layout.h"
#include "database/styles/shown_view.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/session.h"
#include "editor/views.h"
#include "entities/hit.h"
#include "entities/line.h"
#include "entities/picture.h"
#include "entities/spatial_index.h"
#include "entities/viewport.h"
#include "geometry/curve3d.h"
#include "geometry/plane.h"
#include "geometry/polygon.h"
#include "graphics/draw.h"

static const PreferredObjects::Test* isWanted = nullptr;

PreferredObjects::PreferredObjects(Test wanted)
    : isWanted_(std::move(wanted)), outer_(std::exchange(isWanted, &isWanted_)) {}
PreferredObjects::PreferredObjects(const OdRxClass* type)
    : PreferredObjects([type](OdDbObjectId id) { return id.objectClass()->isDerivedFrom(type); }) {}
PreferredObjects::~PreferredObjects() { isWanted = outer_; }

static bool picturesWithin = false;

PicturesPickedWithin::PicturesPickedWithin(bool on) : outer_(std::exchange(picturesWithin, on)) {}
PicturesPickedWithin::~PicturesPickedWithin() { picturesWithin = outer_; }

int (*chooseObject)(const OdArray<SelectedObject>&) = nullptr;

namespace {

struct Found {
  OdDbObjectId id;
  Hit hit;
};

// Clip region of the current model viewport, if the mouse is used.
std::optional<ViewPrism> frameInReach(const OdGsView& view) {
  const auto viewport = open<OdDbViewport>(session().isPointing ? kvedGetCurViewportObjectId() : OdDbObjectId());
  if (!viewport || viewport->isPaperSpaceViewport() || !(viewport->height() > 0)) return {};
  const double scale = view.fieldHeight() / viewport->height();
  ViewPrism frame = ViewPrism::all(view);
  frame.polygon.clear();
  for (const OdGePoint2d p : outlineOf(*viewport, view.pixelSize() / scale / 2))
    frame.polygon.push_back(OdGePoint2d::kOrigin + (p - viewport->centerPoint().convert2d()) * scale);
  return frame;
}

OdDbObjectIdArray candidatesIn(const OdGsView& view, const ViewPrism& region, OdDbObjectId space) {
  OdDbObjectIdArray candidates = drawOrder(space, region);
  visitSymbols(space, view, region, [&](OdDbObjectId id) {
    candidates.append(id);
    return true;
  });
  return candidates;
}

// All hits in a region, in draw order. Only the necessary data is stored, since there may be a million.
struct Met {
  OdDbObjectId id;
  int marker;
  OdGePoint3d point;
};
std::deque<Met> hitsIn(const OdGsView& view, const ViewPrism& region, bool crossing) {
  std::deque<Met> met;  // deque: elements aren't moved when it grows
  const auto frame = frameInReach(view);
  // For a window selection, some part of the object must be visible in the viewport. In perspective views the clip
  // boundary can't be applied, so this test is used too.
  const bool mustShow = frame && (!crossing || view.isPerspective());
  OdGiClipBoundary clip;
  if (frame && !mustShow) {
    clip.points = frame->polygon;
    clip.toClipSpace = frame->toView;
  }
  const auto note = [&](OdDbObjectId id, Hit&& at) {
    Hit shown;
    if (!mustShow || hit(open<OdDbEntity>(id).get(), view, *frame, true, shown))
      met.push_back({id, at.marker, at.point});
  };
  eachHitIn(lmutads::getCurrentSpaceId(), view, region, crossing, note, clip.points.empty() ? nullptr : &clip);
  if (isEscTyped()) met.clear();  // an incomplete result would be mistaken for the complete one
  return met;
}

// Objects that touch a box around a point, sorted by distance; at equal distance, the topmost or, with faces, the one
// in front.
std::vector<Found> hitsAround(const OdGsView& view, const ViewPrism& box,
                              OdDbObjectId space = lmutads::getCurrentSpaceId()) {
  std::vector<Found> found;
  eachPicked(
      candidatesIn(view, box, space), view, box,
      [&](OdDbObjectId id, Hit&& at) {
        found.push_back({id, std::move(at)});
      },
      picturesWithin);
  std::reverse(found.begin(), found.end());
  std::ranges::stable_sort(found, {}, [&](const Found& one) {
    // Round, since smaller differences don't matter.
    const double distance = std::round(one.hit.distance / (1e-3 * view.pixelSize()));
    return std::pair(distance, view.faces ? -std::round(one.hit.depth / view.pixelSize()) : 0);
  });
  return found;
}

// Adds the picked edge, or else the picked face. Curves are selected as a whole.
void addPart(SelectedObject& object, int what) {
  auto entity = open<OdDbEntity>(object.id);
  if (castTo<OdDbCurve>(entity.get())) return;
  const OdGeMatrix3d toDisplay = lmutads::getCurViewWcs2DcsMatrix();
  for (OdDb::SubentType type : {OdDb::kEdgeSubentType, OdDb::kFaceSubentType}) {
    OdArray<OdDbFullSubentPath> paths;
    entity->getSubentPathsAtGsMarker(type, int(object.marker), object.point, toDisplay, paths);
    if (paths.isEmpty() && !(what & kAnyEdges)) continue;
    object.parts.append({type, object.marker, object.point});
    object.by = SelectedBy::kSubentity;
    return;
  }
}

SelectedObject pickedObject(const Found& found, const OdGePoint3d& point, int what) {
  SelectedObject object;
  object.id = found.id;
  object.by = SelectedBy::kPick;
  object.marker = found.hit.marker;
  object.point = point;
  object.direction = directionToViewer(point);
  if (what & kInnermostParts && found.hit.path.length() > 1) {
    object.path = found.hit.path;
    object.transform = found.hit.toWorld;
  }
  if (what & kFacesAndEdges) addPart(object, what);
  return object;
}

}  // namespace

std::unique_ptr<OdDbCurve> edgeBeside(const OdDbEntity& entity, const OdGePoint3d& point,
                                      const OdGeVector3d& direction) {
  OdArray<std::unique_ptr<OdGeCurve3d>> edges;
  entity.addBoundaries(edges, false);
  std::unique_ptr<OdDbCurve> nearest;
  double reach = (shortVariable(L"PICKBOX") + 1) / pixelsPerUnit();
  for (const auto& edge : edges) {
    std::unique_ptr<OdDbCurve> curve = OdDbCurve::fromGeCurve(*edge);
    OdGePoint3d on;
    if (!curve || curve->getClosestPointTo(point, direction, on) != eOk) continue;
    const double distance = (on - point).crossProduct(direction.normal()).length();
    if (distance < reach) {
      reach = distance;
      nearest = std::move(curve);
    }
  }
  return nearest;
}

void addCrossings(const OdDbEntity& entity, const OdGePoint3d& from, const OdGePoint3d& to,
                  OdArray<OdGePoint3d>& points) {
  const OdDbLine segment(from, to);
  const OdGePlane screen(from, directionToViewer(lerp(from, to, 0.5)));
  const OdGsView view = currentGsView();
  if (!view.isPerspective()) {
    entity.intersectWith(&segment, OdDb::kOnBothOperands, screen, points);
    return;
  }
  // Intersections as seen on the screen are in the plane through the eye and the line, between its end points.
  const ViewPrism sight = ViewPrism::all(view);
  const OdGePoint2d start = sight.seen(from).convert2d();
  const OdGeVector2d along = sight.seen(to).convert2d() - start;
  OdArray<OdGePoint3d> found;
  entity.intersectWith(&segment, OdDb::kExtendArg, screen, found);
  for (const OdGePoint3d& point : found) {
    if ((sight.toView * point).z >= sight.perspective.distance) continue;  // behind the camera
    const double part = (sight.seen(point).convert2d() - start).dotProduct(along) / along.lengthSqrd();
    if (part >= 0 && part <= 1) points.append(point);
  }
}

bool isInActiveViewport(const OdGePoint3d& wcs) {
  const auto frame = frameInReach(currentGsView());
  return !frame || isInside(frame->polygon, frame->seen(wcs).convert2d());
}

OdArray<SelectedObject> objectsNear(const OdGePoint3d& wcs, double pixels) {
  if (!isInActiveViewport(wcs)) return {};
  const OdGsView view = currentGsView();
  OdArray<SelectedObject> objects;
  for (const Found& found : hitsAround(view, ViewPrism::aperture(view, wcs, pixels))) {
    objects.append(pickedObject(found, wcs, kInnermostParts));
  }
  return objects;
}

static struct {
  size_t by = 0;
  OdGePoint3d at;  // WCS
} turned;

bool isNextObjectChosen(const OdGePoint3d& point) {
  if (turned.by && !kvedPixelIsClosed(kvdbUcs2Wcs(point), turned.at, shortVariable(L"PICKBOX"))) turned.by = 0;
  return turned.by > 0;
}

bool chooseNextObject(const OdGePoint3d& point) {
  const size_t count = size_t(objectsAt(point, kEverythingInBox).length());
  if (count < 2) return false;
  turned = {(isNextObjectChosen(point) ? turned.by : 0) % count + 1, kvdbUcs2Wcs(point)};
  return true;
}

OdArray<SelectedObject> objectsAt(const OdGePoint3d& point, int what) {
  OdArray<SelectedObject> objects;
  const OdGePoint3d wcs = kvdbUcs2Wcs(point);
  if (!isInActiveViewport(wcs)) return objects;
  OdGsView view = currentGsView();
  // Wireframes hide nothing, but their faces can be picked.
  if (what & kFacesOfWires && !view.faces) view.faces.emplace().alpha = 0;
  const ViewPrism box = ViewPrism::aperture(view, wcs, shortVariable(L"PICKBOX"));
  if (what & kEverythingInBox) {
    for (const Found& found : hitsAround(view, box)) objects.append(pickedObject(found, wcs, what));
    return objects;
  }
  if (isNextObjectChosen(point)) {
    const std::vector<Found> all = hitsAround(view, box);
    if (!all.empty()) return {pickedObject(all[turned.by % all.size()], wcs, what)};
  }
  if (isWanted) {
    for (const Found& found : hitsAround(view, box))
      if ((*isWanted)(found.id)) return {pickedObject(found, wcs, what)};
  }
  Found found;
  found.id = entityAt(lmutads::getCurrentSpaceId(), view, box, found.hit, {}, picturesWithin);
  if (found.id) objects.append(pickedObject(found, wcs, what));
  return objects;
}

// Calls `visit` for each viewport of the current sheet that shows the model at this point (sheet coordinates).
static void forEachViewportAt(const OdGePoint3d& onSheet,
                              const std::function<bool(const OdDbViewport&, const OdGsView&)>& visit) {
  OdDbDatabase* database = workingDatabase();
  if (!database || lmutads::isModelSpace()) return;
  auto layout = open<OdDbLayout>(database->currentLayoutId());
  for (OdDbObjectId id : layout ? layout->getViewportArray() : OdDbObjectIdArray()) {
    auto viewport = open<OdDbViewport>(id);
    const OdGeVector3d offset = onSheet - viewport->centerPoint();
    if (viewport->isPaperSpaceViewport() || !viewport->isOn() || std::abs(offset.x) > viewport->width() / 2 ||
        std::abs(offset.y) > viewport->height() / 2) {
      continue;
    }
    if (viewport->isNonRectClipOn() && !isInside(outlineOf(*viewport, 0.5 / pixelsPerUnit()), onSheet.convert2d()))
      continue;
    OdGsView view = shownView(viewport->view(), int(viewport->width() * pixelsPerUnit()),
                              int(viewport->height() * pixelsPerUnit()));
    view.setViewportId(id);
    if (!visit(*viewport, view)) return;
  }
}

OdArray<ViewportObjects> objectsNearInViewports(const OdGePoint3d& wcs, double pixels) {
  OdArray<ViewportObjects> all;
  forEachViewportAt(wcs, [&](const OdDbViewport& viewport, const OdGsView& view) {
    if (viewport.view().perspective) return true;  // a perspective view can't be mapped to the sheet with a matrix
    ViewportObjects shown{viewport.objectId(), viewport.modelToPaper(), {}};
    const OdGePoint3d inModel = shown.toLayout.inverse() * wcs;
    const OdDbObjectId model = viewport.database()->getModelSpaceId();
    for (const Found& found : hitsAround(view, ViewPrism::aperture(view, inModel, pixels), model)) {
      shown.objects.append(pickedObject(found, inModel, kInnermostParts));
    }
    if (!shown.objects.isEmpty()) all.append(std::move(shown));
    return true;
  });
  return all;
}

OdDbObjectId viewportAround(const OdGePoint3d& wcs) {
  OdDbObjectId id;
  forEachViewportAt(wcs, [&](const OdDbViewport& viewport, const OdGsView&) {
    id = viewport.objectId();
    return false;
  });
  return id;
}

OdDbObjectId viewportAt(const OdGePoint3d& point, SelectedObject& shown) {
  const OdGePoint3d onSheet = kvdbUcs2Wcs(point);
  OdDbObjectId id;
  forEachViewportAt(onSheet, [&](const OdDbViewport& viewport, const OdGsView& view) {
    const OdGePoint3d inModel = viewport.modelToPaper().inverse() * onSheet;
    Found found;
    found.id = entityAt(viewport.database()->getModelSpaceId(), view,
                        ViewPrism::aperture(view, inModel, shortVariable(L"PICKBOX")), found.hit, {}, picturesWithin);
    if (!found.id) return true;
    shown = pickedObject(found, found.hit.point, kInnermostParts);
    id = viewport.objectId();
    return false;
  });
  return id;
}

SelectionSet objectsBy(SelectBy method, const OdArray<OdGePoint3d>& points) {
  SelectionSet set;
  if (points.length() < 2) return set;
  OdArray<OdGePoint3d> world;
  for (const OdGePoint3d& point : points) world.append(kvdbUcs2Wcs(point));
  const OdGsView view = currentGsView();
  const bool window = method == SelectBy::kWindow || method == SelectBy::kCrossing;
  const bool fence = method == SelectBy::kFence;
  const bool inside = method == SelectBy::kWindow || method == SelectBy::kWindowPolygon;
  const ViewPrism region = window ? ViewPrism::window(view, world[0], world[1]) : ViewPrism::over(view, world, fence);
  const OdArray<OdGePoint3d> corners = window ? screenWindow(world[0], world[1]) : world;
  const auto hits = hitsIn(view, region, !inside);
  set.reserve(int(hits.size()));
  for (const Met& found : hits) {
    SelectedObject object;
    object.id = found.id;
    object.marker = found.marker;
    object.point = found.point;
    object.by = fence ? SelectedBy::kFence : inside ? SelectedBy::kWindow : SelectedBy::kCrossing;
    object.points = corners;
    set.add(std::move(object));
  }
  return set;
}

OdGePoint3d pointOn(OdDbObjectId id) {
  auto entity = open<OdDbEntity>(id);
  OdGePoint3dArray grips;
  if (entity) entity->getGripPoints(grips);
  return grips.isEmpty() ? OdGePoint3d() : kvdbWcs2Ucs(grips[0]);
}
