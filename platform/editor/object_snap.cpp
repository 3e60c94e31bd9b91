#include "editor/object_snap.h"

#include "annotation/dimension.h"
#include "annotation/dimension_association.h"
#include "annotation/hatch.h"
#include "blocks/block_contents.h"
#include "blocks/layer_visibility.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/picking.h"
#include "editor/point_tracking.h"
#include "editor/views.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/faces_in_front.h"
#include "entities/intersect.h"
#include "entities/mline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/segmented_curve.h"
#include "entities/snap_region.h"
#include "geometry/curve3d.h"
#include "geometry/plane.h"
#include "graphics/view.h"

namespace {

constexpr ObjectSnap snaps[] = {
    {kEndSnap, L"endpoint", {22117, L"Endpoint"}, L"&Endpoint", Snap::kEnd},
    {2, L"midpoint", {22118, L"Midpoint"}, L"&Midpoint", Snap::kMiddle},
    {4, L"center", {22119, L"Center"}, L"&Center", Snap::kCenter},
    {8, L"node", {22120, L"Node"}, L"N&ode", Snap::kNode},
    {kQuadrantSnap, L"quadrant", {22121, L"Quadrant"}, L"&Quadrant", Snap::kQuadrant},
    {kIntersectionSnap, L"intersection", {22122, L"Intersection"}, L"&Intersection", Snap::kIntersection},
    {64, L"insertion", {22123, L"Insertion"}, L"In&sertion", Snap::kInsertion},
    {128, L"perpendicular", {22124, L"Perpendicular"}, L"&Perpendicular", Snap::kPerpendicular},
    {kTangentSnap, L"tangent", {22125, L"Tangent"}, L"&Tangent", Snap::kTangent},
    {512, L"nearest", {22126, L"Nearest"}, L"Nea&rest", Snap::kNearest},
    {kQuickSnap, L"quick", {22127, L"Quick"}},
    {kApparentSnap, L"app", {22128, L"Apparent intersection"}, L"&Apparent intersection", Snap::kApparent},
    {kExtensionSnap, L"extension", {22129, L"Extension"}, L"E&xtension"},
    {kParallelSnap, L"parallel", {22130, L"Parallel"}, L"Para&llel"},
    {1 << 22, L"gcenter", {0, L"Geometric center"}, L"&Geometric center", Snap::kGeometricCenter},
};

// Mode for OdDbEntity::getOsnapPoints. Objects provide intersections with themselves only.
OdDb::OsnapMode pointsFor(Snap snap) {
  const bool isCrossing = snap == Snap::kIntersection || snap == Snap::kApparent;
  return isCrossing ? OdDb::kSnapIntersection : OdDb::OsnapMode(snap);
}

bool isShortFor(std::wstring_view word, std::wstring_view name) {
  if (word.starts_with(L'_')) word.remove_prefix(1);
  return word.size() >= 3 && equalNoCase(word, name.substr(0, word.size()));
}

int modeNamed(std::wstring_view word) {
  if (isShortFor(word, L"none")) return -1;
  if (isShortFor(word, L"appint") || isShortFor(word, L"apparent")) return kApparentSnap;
  const ObjectSnap* snap = objectSnapNamed(word);
  return snap ? snap->mode : 0;
}

// Points at a given distance from the ends, and points that divide a curve into equal parts. Considers each segment
// near the cursor, also of multilines, unsmoothed polylines and objects in blocks.
OdGePoint3dArray pointsAlong(const SelectedObject& object, int modes) {
  OdGePoint3dArray points;
  const bool isInBlock = object.path.length() > 1;
  const auto entity = open<OdDbEntity>(isInBlock ? object.path.last() : object.id);
  const auto* curve = castTo<OdDbCurve>(entity.get());
  if (!curve && !castTo<OdDbMline>(entity.get())) return points;
  const auto* flat = castTo<OdDb2dPolyline>(entity.get());
  const auto* spatial = castTo<OdDb3dPolyline>(entity.get());
  const bool isSmooth =
      (flat && flat->polyType() != OdDb::k2dSimplePoly) || (spatial && spatial->polyType() != OdDb::k3dSimplePoly);
  OdArray<OdGeCurve3dPtr> segments;
  {
    const SnapsOnlyIn there(object.transform);
    if (isSmooth)
      segments.append(curve->getGeCurve());
    else
      entity->addBoundaries(segments, false);
  }
  const double distance = realVariable(L"OSDISTANCE");
  const int parts = shortVariable(L"OSDIVIDE");
  for (OdGeCurve3dPtr& segment : segments) {
    if (segment && isInBlock) segment = segment->transformed(object.transform);
    const double length = segment && offersSnaps(*segment) ? segment->length() : 0;
    if (length <= 0) continue;
    const auto add = [&](double along) {
      points.append(segment->evalPoint(segment->paramAtLength(segment->getInterval().lowerBound(), along)));
    };
    if (modes & kDistanceSnap && distance <= length) {
      add(distance);
      add(length - distance);
    }
    for (int i = 1; modes & kDivisionSnap && i < parts; ++i) add(length * i / parts);
  }
  return points;
}

// For circles and arcs parallel to the UCS plane, quadrant points are on the UCS axes rotated by SNAPANG. Returns false
// for other objects, which provide their own.
bool quadrantsOnAxes(const OdDbEntity& entity, OdGePoint3dArray& points) {
  const auto* circle = castTo<OdDbCircle>(&entity);
  const auto* arc = castTo<OdDbArc>(&entity);
  const OdGeVector3d up = ucsNormalVector();
  if ((!circle && !arc) || !entity.normal().isParallelTo(up)) return false;
  const OdGePoint3d center = circle ? circle->center() : arc->center();
  OdGeVector3d arm = ucsXDir().rotateBy(realVariable(L"SNAPANG"), up) * (circle ? circle->radius() : arc->radius());
  for (int i = 0; i < 4; ++i, arm.rotateBy(OdaPI2, up)) {
    double param;
    if (circle || arc->getParamAtPoint(center + arm, param) == eOk) points.append(center + arm);
  }
  return true;
}

// Vertices where two segments of a polyline meet.
OdGePoint3dArray cornersOf(const SelectedObject& object, const OdGePoint3d& cursor) {
  OdGePoint3dArray corners;
  const auto entity = open<OdDbEntity>(object.path.isEmpty() ? object.id : object.path.last());
  const auto* polyline = dynamic_cast<const SegmentedCurve*>(entity.get());
  OdGePoint3d start, end;
  if (!polyline || polyline->getStartPoint(start) != eOk || polyline->getEndPoint(end) != eOk) return corners;
  const OdGeMatrix3d& toWorld = object.transform;
  const SnapsOnlyIn there(toWorld);
  const OdGePoint3d picked = toWorld.inverse() * cursor;
  polyline->getOsnapPoints(OdDb::kSnapEnd, 0, picked, picked, {}, corners);
  const auto isFree = [&](const OdGePoint3d& point) { return point.isEqualTo(start) || point.isEqualTo(end); };
  if (!start.isEqualTo(end)) std::erase_if(corners, isFree);
  std::erase_if(corners, [](const OdGePoint3d& point) { return !offersSnaps({&point, 1}); });
  for (OdGePoint3d& corner : corners) corner.transformBy(toWorld);
  return corners;
}

bool isStraightAt(const OdDbEntity& entity, const OdGePoint3d& point) {
  const auto side = sideAt(entity, point);
  const auto* curve = castTo<OdDbCurve>(side ? side.get() : &entity);
  const auto shape = curve ? curve->getGeCurve() : nullptr;
  return shape && shape->isLinear();
}

// Collects candidates and keeps the one closest to the cursor on the screen. Of points behind one another it keeps the
// one in front; of points at the same place, one that dimensions can be associated with. Definite points take
// precedence over those of dimensions, whose extension lines start right beside the measured points, and over arbitrary
// points on an object, one of which is always closer than its end.
class Nearest {
 public:
  Nearest(const OdGePoint3d& cursor, double reach, OsnapPointRef& found)
      : toDisplay_(currentView().perspective ? OdGeMatrix3d::worldToPlane(directionToViewer(cursor))
                                             : lmutads::getCurViewWcs2DcsMatrix()),
        sight_(ViewPrism::all(currentGsView())),
        cursor_(shown(cursor)),
        reach_(reach),
        found_(found) {}

  // Subsequent objects and points are those shown by this viewport of the sheet.
  void lookThrough(const ViewportObjects* viewport) { viewport_ = viewport; }
  bool isThroughViewport() const { return viewport_ != nullptr; }

  // If set, collects all candidates by distance.
  std::multimap<double, OsnapPointRef>* all = nullptr;

  void offer(Snap snap, OdGePoint3d point, std::initializer_list<const SelectedObject*> objects,
             bool isAnywhere = false) {
    if (viewport_) point.transformBy(viewport_->toLayout);
    const double step = 1e-6 * reach_;  // invisibly small
    double distance = std::round(shown(point).distanceTo(cursor_) / step) * step;
    // At the same place, prefer an endpoint over an intersection: it is more useful as a reference.
    if (snap == Snap::kIntersection || snap == Snap::kApparent) distance += step;
    Rank& rank = ranks_[isAnywhere ? 2 : std::ranges::any_of(objects, isInDimension) ? 1 : 0];
    if (distance > rank.best && !all) return;
    rank.best = std::min(distance, rank.best);
    OsnapPointRef offered;
    offered.snap = snap;
    offered.point = point;
    offered.isThroughViewport = viewport_;
    for (const SelectedObject* object : objects) {
      offered.paths.append(object->path.isEmpty() ? OdDbObjectIdArray{object->id} : object->path);
      offered.markers.append(object->marker);
      offered.transforms.append(object->transform);
      if (!viewport_) continue;
      offered.paths.last().insertAt(0, viewport_->viewport);
      offered.transforms.last() = viewport_->toLayout * offered.transforms.last();
    }
    rank.offered.emplace_back(distance, std::move(offered));
  }
  // Call after all candidates were offered. Returns whether there is a result.
  bool decide() {
    double behind = 0;
    const auto fitness = [&](const auto& offered) {
      return std::pair((toDisplay_ * offered.second.point).z,
                       std::ranges::all_of(offered.second.paths, isAssociablePath));
    };
    for (Rank& rank : ranks_) {
      std::ranges::stable_sort(rank.offered, std::greater(), fitness);
      for (auto& [distance, offered] : rank.offered) take(distance + behind, std::move(offered));
      if (rank.best <= reach_) behind += reach_;
    }
    return best_ < 1e300;
  }
  OdGePoint2d shown(const OdGePoint3d& point) const {
    return (sight_.perspective.distance > 0 ? sight_.seen(point) : toDisplay_ * point).convert2d();
  }
  const OdGeMatrix3d& toDisplay() const { return toDisplay_; }

 private:
  static bool isInDimension(const SelectedObject* object) {
    const auto isDimension = [](OdDbObjectId id) { return id.objectClass()->isDerivedFrom(OdDbDimension::desc()); };
    return isDimension(object->id) || std::ranges::any_of(object->path, isDimension);
  }
  void take(double distance, OsnapPointRef&& offered) {
    if (all) all->emplace(distance, offered);
    if (distance < best_) {
      best_ = distance;
      found_ = std::move(offered);
    }
  }

  OdGeMatrix3d toDisplay_;
  ViewPrism sight_;
  OdGePoint2d cursor_;
  double reach_;
  OsnapPointRef& found_;
  const ViewportObjects* viewport_ = nullptr;
  double best_ = 1e300;
  struct Rank {
    double best = 1e300;
    std::vector<std::pair<double, OsnapPointRef>> offered;
  } ranks_[3];
};

}  // namespace

std::span<const ObjectSnap> objectSnaps() { return snaps; }

const ObjectSnap* objectSnapNamed(std::wstring_view word) {
  const auto* snap = std::ranges::find_if(snaps, [&](const ObjectSnap& one) { return isShortFor(word, one.word); });
  return snap == std::end(snaps) ? nullptr : snap;
}

int snapModes(std::wstring_view text) {
  int modes = 0;
  for (size_t start = 0; start <= text.size();) {
    const size_t end = std::min(text.find(L',', start), text.size());
    const int mode = modeNamed(text.substr(start, end - start));
    if (mode <= 0) return mode;
    modes |= mode;
    start = end + 1;
  }
  return modes;
}

int chosenSnaps() {
  const int modes = shortVariable(L"OSMODE");
  return modes & kQuickSnap ? (modes & ~kQuickSnap) | shortVariable(L"OSMODE2") << 20 : modes;
}

void chooseSnaps(int modes) {
  const int more = modes >> 20;
  lmutads::setVar(L"OSMODE2", more);
  lmutads::setVar(L"OSMODE", more ? (modes - (more << 20)) | kQuickSnap : modes);
}

int runningSnaps() {
  const int modes = chosenSnaps();
  if (modes & kSuspendedSnaps) return 0;
  return session().deferred == Deferred::kRefusedTangent ? modes & ~kTangentSnap : modes;
}

int suspendedSnaps() { return shortVariable(L"OSMODE") | kSuspendedSnaps; }

static void keepSnappable(const EditorSession& session, OdArray<SelectedObject>& objects) {
  std::erase_if(objects, [](const auto& object) { return object.id.objectClass()->isDerivedFrom(OdDbHatch::desc()); });
  session.monitors.notify([&](KvEdInputPointMonitor& monitor) {
    std::erase_if(objects, [&](const auto& object) { return monitor.excludeFromOsnapCalculation(object.id); });
  });
  constexpr int most = 100;  // if there are too many objects, only the nearest are considered
  if (objects.length() > most) objects.resize(most);
}

// In opaque visual styles, points hidden by faces are ignored.
static SnapsOnlyIn::IsHidden hiddenIn(const OdGsView& view, const ViewPrism& around) {
  const bool isOpaque = view.faces && view.faces->alpha == 255 && !view.faces->hiddenEdges;
  if (!isOpaque || view.faces->edgesOnTop) return {};
  return [&, faces = std::make_shared<std::optional<FacesInFront>>()](const OdGePoint3d& p) {
    if (!*faces) faces->emplace(lmutads::getCurrentSpaceId(), view, around);
    return (*faces)->hide(p);
  };
}

static std::vector<OdArray<OdGeCurve3dPtr>> curvesToCross(const OdArray<SelectedObject>& objects) {
  std::vector<OdArray<OdGeCurve3dPtr>> curves(objects.size());
  for (size_t i = 0; i < objects.size(); ++i)
    if (const auto entity = open<OdDbEntity>(objects[i].id)) entity->addBoundaries(curves[i], false);
  keepToCross(curves);
  return curves;
}

// Offers intersections, or apparent intersections on the screen, between objects.
static void offerMeetings(const OdArray<SelectedObject>& objects, const OdGePoint3d& cursor, bool isApparent,
                          Nearest& nearest) {
  const auto curves = curvesToCross(objects);
  const OdGePlane screen(cursor, directionToViewer(cursor));
  for (size_t i = 0; i < curves.size(); ++i) {
    for (size_t k = 0; k < i; ++k) {
      OdGePoint3dArray points;
      addMeetings(curves[i], curves[k], isApparent ? &screen : nullptr, points);
      for (const OdGePoint3d& p : points) {
        if (offersSnaps({&p, 1}))
          nearest.offer(isApparent ? Snap::kApparent : Snap::kIntersection, p, {&objects[i], &objects[k]});
      }
    }
  }
}

// Returns false if large blocks were evaluated only partly.
static bool offerSnaps(const EditorSession& session, OdArray<SelectedObject> candidates, const OdGePoint3d& point,
                       const OdGePoint3d& last, int modes, const ViewPrism& aperture, Nearest& nearest,
                       const SnapsOnlyIn::IsHidden& isHidden = {}) {
  const OnlyContentsIn nearThePoint(&aperture);  // a block may contain a complete floor plan
  const SnapsOnlyIn underTheCursor(aperture, isHidden);
  keepSnappable(session, candidates);
  for (const SelectedObject& object : candidates) {
    auto entity = open<OdDbEntity>(object.id);
    if (!entity) continue;
    for (const auto& snap : snaps) {
      if (!(modes & snap.mode) || snap.snap == Snap::kNone) continue;
      // Deferred snap: use the picked point for now.
      const bool deferred = isDeferred(session.deferred, snap.snap);
      // A line can't be tangent to another line.
      const bool forLine = session.deferred == Deferred::kPerpendicularOrTangent;
      if (deferred && forLine && snap.snap == Snap::kTangent && isStraightAt(*entity, point)) continue;
      OdGePoint3dArray points;
      const bool isOwn = snap.mode == kQuadrantSnap && !nearest.isThroughViewport() && quadrantsOnAxes(*entity, points);
      const OdDb::OsnapMode mode = deferred ? OdDb::kSnapNearest : pointsFor(snap.snap);
      if (!isOwn) entity->getOsnapPoints(mode, 0, point, last, nearest.toDisplay(), points);
      const bool isAnywhere = deferred || snap.snap == Snap::kNearest;
      for (const OdGePoint3d& p : points)
        if (mode != OdDb::kSnapIntersection || offersSnaps({&p, 1})) nearest.offer(snap.snap, p, {&object}, isAnywhere);
    }
    if (modes & (kDistanceSnap | kDivisionSnap)) {
      for (const OdGePoint3d& p : pointsAlong(object, modes)) nearest.offer(Snap::kNearest, p, {&object});
    }
    if (!(modes & (kIntersectionSnap | kApparentSnap))) continue;
    for (const OdGePoint3d& corner : cornersOf(object, point))
      // Offered as an endpoint, so that associative objects can find it again.
      nearest.offer(Snap::kEnd, corner, {&object});
  }
  if (modes & (kIntersectionSnap | kApparentSnap) && candidates.size() > 1)
    offerMeetings(candidates, point, modes & kApparentSnap, nearest);
  return SnapsOnlyIn::goesOn(0);
}

OdGePoint3dArray crossingsNear(const EditorSession& session, const OdGePoint3d& point, const OdDbEntity& line) {
  const int aperture = shortVariable(L"APERTURE");
  const OdGsView view = currentGsView();
  const ViewPrism around = ViewPrism::aperture(view, point, aperture);
  OdGePoint3dArray crossings;
  const auto cross = [&](OdArray<SelectedObject> objects, const OdGeMatrix3d& toLayout,
                         const SnapsOnlyIn::IsHidden& isHidden = {}) {
    keepSnappable(session, objects);
    const ViewPrism region = around.within(toLayout);
    const OnlyContentsIn nearThePoint(&region);
    const SnapsOnlyIn underTheCursor(region, isHidden);
    const OdGeMatrix3d toModel = toLayout.inverse();
    const OdGePlane level(toModel * point, toModel * ucsNormalVector());
    const auto there = cloneOf(line);
    if (there->transformBy(toModel) != eOk) return;
    OdArray<OdGeCurve3dPtr> boundaries;
    there->addBoundaries(boundaries, false);
    for (const OdArray<OdGeCurve3dPtr>& curves : curvesToCross(objects)) {
      OdGePoint3dArray points;
      addMeetings(curves, boundaries, &level, points);
      for (const OdGePoint3d& p : points)
        if (offersSnaps({&p, 1})) crossings.append(toLayout * p);
    }
  };
  cross(objectsNear(point, aperture), {}, hiddenIn(view, around));
  for (const ViewportObjects& shown : objectsNearInViewports(point, aperture)) {
    const LayerVisibility::Through there(shown.viewport);
    cross(shown.objects, shown.toLayout);
  }
  return crossings;
}

static bool findSnaps(const EditorSession& session, const OdGePoint3d& point, int modes, OsnapPointRef& found,
                      OdDbObjectId picked, std::multimap<double, OsnapPointRef>* all) {
  int aperture = shortVariable(L"APERTURE");
  if (picked) aperture = std::max(aperture, int(shortVariable(L"PICKBOX")));
  const auto wanted = [&](OdArray<SelectedObject> objects) {
    if (picked) std::erase_if(objects, [&](const SelectedObject& object) { return object.id != picked; });
    return objects;
  };
  const PointRules rules = session.question ? session.question->rules() : PointRules();
  const OdGePoint3d last = kvdbUcs2Wcs(rules.base ? *rules.base : session.lastPoint);
  const OdGsView view = currentGsView();
  Nearest nearest(point, aperture * view.pixelSize(), found);
  nearest.all = all;
  const OdArray<SelectedObject> objects = wanted(objectsNear(point, aperture));
  const OdArray<ViewportObjects> inViewports = objectsNearInViewports(point, aperture);
  // If there are too many objects within the aperture, try again with a smaller one.
  bool isAll = false;
  for (double reach = aperture; !isAll && reach >= 0.5; reach /= 4) {
    const ViewPrism around = ViewPrism::aperture(view, point, reach);
    nearest.lookThrough(nullptr);
    isAll = offerSnaps(session, objects, point, last, modes, around, nearest, hiddenIn(view, around));
    for (const ViewportObjects& shown : inViewports) {
      const OdGeMatrix3d toModel = shown.toLayout.inverse();
      const LayerVisibility::Through there(shown.viewport);
      nearest.lookThrough(&shown);
      isAll &= offerSnaps(session, wanted(shown.objects), toModel * point, toModel * last, modes,
                          around.within(shown.toLayout), nearest);
    }
  }
  return nearest.decide();
}

bool snapNear(const EditorSession& session, const OdGePoint3d& point, int modes, OsnapPointRef& found,
              OdDbObjectId picked) {
  return findSnaps(session, point, modes, found, picked, nullptr);
}

std::vector<OsnapPointRef> snapsNear(const EditorSession& session, const OdGePoint3d& point, int modes) {
  OsnapPointRef last;
  std::multimap<double, OsnapPointRef> all;
  findSnaps(session, point, modes, last, {}, &all);
  std::vector<OsnapPointRef> places;
  for (auto& [distance, snap] : all) {
    if (std::ranges::none_of(places, [&](const auto& place) { return place.point.isEqualTo(snap.point); }))
      places.push_back(std::move(snap));
  }
  return places;
}
