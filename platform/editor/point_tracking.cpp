#include "editor/point_tracking.h"

#include "core/units.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/object_snap.h"
#include "editor/picking.h"
#include "editor/session.h"
#include "editor/views.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/ray.h"
#include "entities/segmented_curve.h"
#include "entities/xline.h"
#include "windows/message_loop.h"

static double reach() { return shortVariable(L"APERTURE") / pixelsPerUnit(); }

static OdGeVector2d directionOf(double angle) { return {std::cos(angle), std::sin(angle)}; }

static bool isClose(const OdGePoint3d& ucs, const OdGePoint3d& other, double pixels) {
  return kvedPixelIsClosed(kvdbUcs2Wcs(ucs), kvdbUcs2Wcs(other), int(pixels));
}

// Heights -------------------------------------------------------------------------------------------------------------

bool isSeenFromAbove() { return !currentView().perspective && isUcsNormal(lmutads::getCurViewDirection()); }

// Moves the cursor point along the line of sight to the height of another point. If the UCS plane is seen edge-on, the
// cursor itself determines the height.
static OdGePoint3d atHeight(const OdGePoint3d& rawCursor, const OdGePoint3d& other) {
  if (rawCursor.z == other.z) return rawCursor;
  const OdGeVector3d sight = kvdbWcs2Ucs(directionToViewer(kvdbUcs2Wcs(rawCursor)));
  return std::abs(sight.z) < 1e-6 ? rawCursor : rawCursor + sight * ((other.z - rawCursor.z) / sight.z);
}

// In an edge-on view of the UCS plane, moves the cursor point to the same depth as the base.
static OdGePoint3d atDepthOf(const OdGePoint3d& base, const OdGePoint3d& rawCursor) {
  const OdGeVector3d sight = kvdbWcs2Ucs(directionToViewer(kvdbUcs2Wcs(rawCursor)));
  return std::abs(sight.z) < 1e-6 ? rawCursor + sight * (base - rawCursor).dotProduct(sight) : rawCursor;
}

// Axes ----------------------------------------------------------------------------------------------------------------

SnapAxes::SnapAxes() {
  // In degrees, for the left, top and right isometric planes.
  static constexpr double isometric[][2] = {{90, 150}, {30, 150}, {30, 90}};
  const bool leans = shortVariable(L"SNAPSTYL") == 1;
  const auto& plane = isometric[shortVariable(L"SNAPISOPAIR")];
  const double turn = realVariable(L"SNAPANG"), degree = OdaPI / 180;
  x = directionOf(turn + (leans ? plane[0] * degree : 0));
  y = directionOf(turn + (leans ? plane[1] : 90) * degree);
}

OdGeVector2d SnapAxes::parts(const OdGeVector2d& vector) const {
  const double area = x.crossProduct(y);
  return {vector.crossProduct(y) / area, x.crossProduct(vector) / area};
}

bool isOrthoOn() { return bool(shortVariable(L"ORTHOMODE")) != (GetKeyState(VK_SHIFT) < 0); }

OdGePoint3d alongAxes(const OdGePoint3d& base, const OdGePoint3d& point, bool alsoInZ) {
  const SnapAxes axes;
  const OdGeVector3d offset = point - base;
  OdGeVector2d parts = axes.parts(offset.convert2d());
  const double along = std::max(std::abs(parts.x), std::abs(parts.y));
  // Heights aren't visible in a plan view.
  const bool upward = std::abs(offset.z) > along && !(along > 0 && isSeenFromAbove());
  if (alsoInZ && upward) return {base.x, base.y, point.z};
  (std::abs(parts.x) >= std::abs(parts.y) ? parts.y : parts.x) = 0;
  return OdGePoint3d(base.convert2d() + axes.vector(parts), base.z);
}

OdGePoint3d onGrid(const OdGePoint3d& point) {
  const bool polar = shortVariable(L"SNAPTYPE") == 1;
  OdGePoint2d spacing = pointVariable(L"SNAPUNIT").convert2d();
  if (!shortVariable(L"SNAPMODE") || polar || spacing.x <= 0 || spacing.y <= 0) return point;
  const OdGePoint2d base = pointVariable(L"SNAPBASE").convert2d();
  if (shortVariable(L"SNAPSTYL") == 1) spacing.x = spacing.y;  // isometric snap uses the same spacing in all directions
  const SnapAxes axes;
  const OdGeVector2d parts = axes.parts(point.convert2d() - base);
  const OdGeVector2d steps(std::round(parts.x / spacing.x) * spacing.x, std::round(parts.y / spacing.y) * spacing.y);
  return OdGePoint3d(base + axes.vector(steps), point.z);
}

// Alignment paths -----------------------------------------------------------------------------------------------------

OdGePoint2d AlignmentPath::nearest(const OdGePoint2d& point) const {
  const OdGePoint2d start = from.convert2d();
  const OdGeVector2d offset = point - start;
  if (radius > 0) return offset.isZeroLength() ? start + direction * radius : start + offset.normal() * radius;
  const double along = offset.dotProduct(direction);
  return start + direction * (isTwoSided ? along : std::max(along, 0.0));
}

// Like nearest(), rounded to the polar snap distance (POLARDIST).
static OdGePoint2d steppedAlong(const AlignmentPath& path, const OdGePoint2d& point) {
  const OdGePoint2d found = path.nearest(point), start = path.from.convert2d();
  const double step = realVariable(L"POLARDIST");
  if (path.radius > 0 || step <= 0 || !shortVariable(L"SNAPMODE") || shortVariable(L"SNAPTYPE") != 1) return found;
  return start + path.direction * (std::round((found - start).dotProduct(path.direction) / step) * step);
}

OdArray<OdGePoint2d> AlignmentPath::crossings(const AlignmentPath& other) const {
  OdArray<OdGePoint2d> points;
  const OdGePoint2d start = from.convert2d(), otherStart = other.from.convert2d();
  if (radius > 0 && other.radius > 0) return points;
  if (radius > 0) return other.crossings(*this);
  if (other.radius > 0) {
    const OdGeVector2d offset = otherStart - start;
    const double middle = offset.dotProduct(direction), beside = offset.crossProduct(direction);
    const double half = other.radius * other.radius - beside * beside;
    if (half < 0) return points;
    for (double along : {middle - std::sqrt(half), middle + std::sqrt(half)}) points.append(start + direction * along);
    return points;
  }
  const double turn = direction.crossProduct(other.direction);
  constexpr double leastTurn = 0.01;  // nearly parallel paths would intersect too far away
  if (std::abs(turn) > leastTurn)
    points.append(start + direction * ((otherStart - start).crossProduct(other.direction) / turn));
  return points;
}

void storeLastSegment(const OdGePoint3d& end, const OdGeVector3d& direction) {
  session().lastSegmentEnd = end;
  session().lastDirection = direction;
}

static double directionOfLastSegment(const OdGePoint3d& from) {
  const OdGeVector2d last = kvdbWcs2Ucs(session().lastDirection).convert2d();
  const bool goesOn = !last.isZeroLength() && session().lastSegmentEnd.isEqualTo(kvdbUcs2Wcs(from));
  return goesOn ? std::atan2(last.y, last.x) : realVariable(L"LASTANGLE");
}

// Directions of polar tracking from a point: multiples of POLARANG and additional angles.
static std::vector<double> polarAngles(const OdGePoint3d& from) {
  enum Mode { kFromLastSegment = 1, kAdditional = 4 };
  const int mode = shortVariable(L"POLARMODE");
  const double start = mode & kFromLastSegment ? directionOfLastSegment(from) : realVariable(L"ANGBASE");
  const double step = std::abs(realVariable(L"POLARANG"));
  std::vector<double> angles;
  for (int i = 0; step > 1e-3 && i * step < Oda2PI - 1e-9; ++i) angles.push_back(start + i * step);
  const OdString more = mode & kAdditional ? textVariable(L"POLARADDANG") : OdString();
  for (size_t at = 0; at < more.size();) {
    const size_t end = std::min(more.find(L';', at), more.size());
    double angle;
    if (kvdbRawAngToF(more.mid(int(at), int(end - at)), kDegrees, angle) == RTNORM) angles.push_back(start + angle);
    at = end + 1;
  }
  return angles;
}

static std::vector<AlignmentPath> raysFrom(const OdGePoint3d& point, AlignmentPath::Kind kind) {
  std::vector<AlignmentPath> rays;
  for (double angle : polarAngles(point)) rays.push_back({kind, point, directionOf(angle)});
  return rays;
}

// Alignment paths from the marks.
static std::vector<AlignmentPath> pathsFromMarks(const PointQuestion& question, const std::optional<UcsPoint>& base) {
  enum { kAllPolarAngles = 2 };  // bit of POLARMODE
  std::vector<AlignmentPath> paths;
  for (const PointQuestion::Mark& mark : question.marks) {
    const OdGePoint3d from = kvdbWcs2Ucs(mark.point);
    const size_t first = paths.size();
    paths.insert(paths.end(), mark.extensions.begin(), mark.extensions.end());
    if (mark.isTracked && shortVariable(L"POLARMODE") & kAllPolarAngles) {
      const std::vector<AlignmentPath> rays = raysFrom(from, AlignmentPath::kTracking);
      paths.insert(paths.end(), rays.begin(), rays.end());
    } else if (mark.isTracked) {
      const SnapAxes axes;
      for (const OdGeVector2d& axis : {axes.x, axes.y})
        paths.push_back({AlignmentPath::kTracking, from, axis, 0, true});
    }
    for (size_t i = first; i < paths.size(); ++i) paths[i].mark = mark.snap;
  }
  for (const OdGeVector3d& parallel : question.parallels) {
    const OdGeVector2d direction = kvdbWcs2Ucs(parallel).convert2d();
    if (base && !direction.isZeroLength())
      paths.push_back({AlignmentPath::kParallel, *base, direction.normal(), 0, true});
  }
  return paths;
}

// Applies the dynamic input fields already filled in; the cursor determines the rest.
static OdGePoint3d withFields(const PointQuestion::Fields& fields, const std::optional<UcsPoint>& from,
                              OdGePoint3d point) {
  if (fields.x) point.x = *fields.x;
  if (fields.y) point.y = *fields.y;
  if (!from || !(fields.length || fields.angle)) return point;
  const OdGePoint3d base = *from;
  const OdGeVector2d offset = (point - base).convert2d();
  const OdGeVector2d direction = fields.angle            ? directionOf(*fields.angle)
                                 : offset.isZeroLength() ? OdGeVector2d(1, 0)
                                                         : offset.normal();
  const double length = fields.length ? *fields.length : offset.length();
  return {base.x + direction.x * length, base.y + direction.y * length, base.z};
}

// A path is at the height of its start point, so in a 3D view the cursor is projected to that height.
static OdGePoint3d inPlaneOf(const AlignmentPath& path, const OdGePoint3d& rawCursor) {
  return atHeight(rawCursor, path.from);
}
static bool isFromMark(const AlignmentPath& path) {
  return path.kind == AlignmentPath::kTracking || path.kind == AlignmentPath::kExtension;
}

static TrackedPoint trackInSpace(const EditorSession& session, const PointRules& rules, const OdGePoint3d& rawCursor) {
  const PointQuestion* question = session.question;
  TrackedPoint tracked{rules.base && rules.isLevel ? atHeight(rawCursor, *rules.base) : rawCursor, {}};
  if (question && question->angle && rules.base) {
    const AlignmentPath held{AlignmentPath::kHeld, *rules.base, directionOf(*question->angle), 0, true};
    const OdGePoint3d seen = inPlaneOf(held, rawCursor);
    return {OdGePoint3d(held.nearest(seen.convert2d()), seen.z), {held}};
  }
  const bool isAligned = rules.base && rules.ortho, isOnAxes = isAligned && isOrthoOn();
  if (isOnAxes) tracked.point = alongAxes(*rules.base, atHeight(rawCursor, *rules.base), rules.orthoInZ);
  const auto seenFrom = [at = isOnAxes ? tracked.point : rawCursor](const AlignmentPath& path) {
    return inPlaneOf(path, at).convert2d();
  };
  const auto beside = [&](const AlignmentPath& path) {
    return path.nearest(seenFrom(path)).distanceTo(seenFrom(path));
  };
  const double near = reach();

  std::vector<AlignmentPath> paths;  // paths near the cursor
  if (question && rules.snaps) paths = pathsFromMarks(*question, rules.base);
  std::erase_if(paths, [&](const AlignmentPath& path) { return beside(path) >= near; });
  enum { kPolarTracking = 8 };  // bit of AUTOSNAP
  if (isAligned && !isOnAxes && shortVariable(L"AUTOSNAP") & kPolarTracking) {
    for (const AlignmentPath& ray : raysFrom(*rules.base, AlignmentPath::kPolar))
      if ((seenFrom(ray) - ray.from.convert2d()).dotProduct(ray.direction) > 0 && beside(ray) < near)
        paths.push_back(ray);
  }
  const OdGeVector2d offset = isOnAxes ? (tracked.point - *rules.base).convert2d() : OdGeVector2d();
  if (isOnAxes && !paths.empty() && !offset.isZeroLength())
    paths.push_back({AlignmentPath::kAxis, *rules.base, offset.normal(), 0, true});

  double best = 1.5 * near;
  std::optional<TrackedPoint> crossing;
  for (size_t i = 0; i < paths.size(); ++i)
    for (size_t j = 0; j < i; ++j) {
      if (isOnAxes && paths[i].kind != AlignmentPath::kAxis) continue;
      // Polar rays intersect only at their common start.
      if (paths[i].kind == AlignmentPath::kPolar && paths[j].kind == AlignmentPath::kPolar) continue;
      for (const OdGePoint2d& point : paths[i].crossings(paths[j])) {
        // The path that starts at the base, if there is one.
        const AlignmentPath& level = isFromMark(paths[i]) ? paths[j] : paths[i];
        const double distance = point.distanceTo(seenFrom(level));
        if (distance < best) {
          best = distance;
          crossing = TrackedPoint{{point.x, point.y, inPlaneOf(level, rawCursor).z}, {paths[j], paths[i]}};
        }
      }
    }
  if (crossing) return *crossing;
  if (paths.empty() || isOnAxes) return tracked;
  const AlignmentPath& path = *std::ranges::min_element(paths, {}, beside);
  return {OdGePoint3d(steppedAlong(path, seenFrom(path)), inPlaneOf(path, rawCursor).z), {path}};
}

TrackedPoint trackAlongPaths(const EditorSession& session, const PointRules& rules, const OdGePoint3d& rawCursor) {
  if (!rules.base) return trackInSpace(session, rules, rawCursor);
  const OdGePoint3d base = *rules.base;
  TrackedPoint tracked = trackInSpace(session, rules, atDepthOf(base, rawCursor));
  // Marks give the position in plan view, but no height.
  if (!tracked.paths.empty() && isSeenFromAbove()) tracked.point.z = base.z;
  return tracked;
}

static std::unique_ptr<OdDbCurve> curveAlong(const AlignmentPath& path) {
  const OdGePoint3d from = kvdbUcs2Wcs(path.from);
  const OdGeVector3d direction = kvdbUcs2Wcs(OdGeVector3d(path.direction.x, path.direction.y, 0));
  if (path.radius > 0) return std::make_unique<OdDbCircle>(from, ucsNormalVector(), path.radius);
  if (path.isTwoSided) return std::make_unique<OdDbXline>(from, direction);
  return std::make_unique<OdDbRay>(from, direction);
}

// Intersection near the cursor of the current path with another path or an object.
static std::optional<OdGePoint3d> meetingAt(const EditorSession& session, const PointRules& rules,
                                            const OdGePoint3d& rawCursor) {
  TrackedPoint tracked = trackAlongPaths(session, rules, rawCursor);
  if (tracked.paths.size() > 1) return tracked.point;
  const OdGeVector2d offset = rules.base ? (tracked.point - *rules.base).convert2d() : OdGeVector2d();
  if (tracked.paths.empty() && rules.ortho && isOrthoOn() && !offset.isZeroLength())
    tracked.paths = {{AlignmentPath::kAxis, *rules.base, offset.normal()}};
  if (tracked.paths.empty()) return {};
  const OdGePoint2d from = tracked.paths[0].from.convert2d(), at = tracked.point.convert2d();
  std::optional<OdGePoint2d> nearest;
  for (const OdGePoint3d& crossing : crossingsNear(session, kvdbUcs2Wcs(rawCursor), *curveAlong(tracked.paths[0]))) {
    const OdGePoint2d point = kvdbWcs2Ucs(crossing).convert2d();
    if (!point.isEqualTo(from) && (!nearest || point.distanceTo(at) < nearest->distanceTo(at))) nearest = point;
  }
  return nearest ? std::optional(OdGePoint3d(*nearest, tracked.point.z)) : std::nullopt;
}

OdGePoint3d underCursor(const EditorSession& session, const PointRules& rules) {
  const OdGePoint3d cursor = session.cursor;
  const PointQuestion* question = session.question;
  if (question && question->fields.any()) {
    const PointQuestion::Fields& fields = question->fields;
    const bool isLevel = rules.base && !session.rawCursor && (rules.isLevel || fields.length || fields.angle);
    return withFields(fields, rules.base, isLevel ? atHeight(cursor, *rules.base) : cursor);
  }
  return session.rawCursor ? cursor : trackAlongPaths(session, rules, cursor).point;
}

static int modesNow(const EditorSession& session, const PointRules& rules) {
  return session.snapOverride ? std::max(session.snapOverride, 0) : rules.snaps ? runningSnaps() : 0;
}

// Direction for a typed distance. A snap point away from the cursor, e.g. the midpoint of the line that the cursor
// follows, doesn't change the path from a mark.
static TrackedPoint trackForDistance(const EditorSession& session, const PointRules& rules) {
  // A snap at the base point itself gives no direction; use the cursor position instead.
  const bool isAtBase = rules.base && OdGePoint3d(*rules.base).isEqualTo(session.cursor);
  if (!session.rawCursor || isAtBase)
    return trackAlongPaths(session, rules, session.rawCursorUcs().value_or(session.cursor));
  const TrackedPoint snapped{session.cursor, {}};
  const OdGePoint3d rawCursor = *session.rawCursor;
  OsnapPointRef snap;
  const bool isOnPath = snapAtCursor(session, rawCursor, modesNow(session, rules), snap) && snap.paths.isEmpty();
  if (rules.base && !isOnPath && isClose(rawCursor, session.cursor, shortVariable(L"APERTURE"))) return snapped;
  const TrackedPoint tracked = trackAlongPaths(session, rules, rawCursor);
  const bool isMarked = tracked.paths.size() == 1 && tracked.paths[0].kind != AlignmentPath::kPolar;
  return isMarked ? tracked : snapped;
}

std::optional<OdGePoint3d> pointToward(const EditorSession& session, PointRules rules, double distance) {
  rules.ortho = rules.orthoInZ = rules.isLevel = true;
  const TrackedPoint tracked = trackForDistance(session, rules);
  if (tracked.paths.size() == 1 && tracked.paths[0].kind != AlignmentPath::kPolar) {
    const AlignmentPath& path = tracked.paths[0];
    const OdGeVector2d offset = (tracked.point - path.from).convert2d();
    OdGeVector2d direction = path.direction;
    const bool isBehind = path.isTwoSided && offset.dotProduct(direction) < 0;
    const bool isClockwise = path.radius > 0 && direction.crossProduct(offset) < 0;
    if (path.radius > 0) direction.rotateBy((isClockwise ? -distance : distance) / path.radius);
    const OdGeVector2d to = direction * (path.radius > 0 ? path.radius : isBehind ? -distance : distance);
    return OdGePoint3d(path.from.x + to.x, path.from.y + to.y, tracked.point.z);
  }
  if (!rules.base) return {};
  // In ortho mode the cursor alone determines the direction, regardless of snap points.
  const bool isOnAxes = session.rawCursor && isOrthoOn();
  const OdGePoint3d base = *rules.base;
  const OdGePoint3d to =
      isOnAxes ? alongAxes(base, atHeight(atDepthOf(base, *session.rawCursor), base), true) : tracked.point;
  OdGeVector3d direction = to - base;
  if (!direction.convert2d().isZeroLength() && isSeenFromAbove()) direction.z = 0;
  return base + (direction.isZeroLength() ? OdGeVector3d::kXAxis : direction.normal()) * distance;
}

// Marks ---------------------------------------------------------------------------------------------------------------

bool snapAtCursor(const EditorSession& session, const OdGePoint3d& ucs, int modes, OsnapPointRef& found) {
  PointQuestion* question = session.question;
  const int aperture = shortVariable(L"APERTURE");
  if (question && question->chosen && isClose(ucs, question->chosen->rawCursor, aperture)) {
    found = question->chosen->snap;
    return true;
  }
  const bool isFound = snapNear(session, kvdbUcs2Wcs(ucs), modes, found);
  if (!question) return isFound;
  bool isThere = isFound && found.snap != Snap::kNearest && isClose(ucs, kvdbWcs2Ucs(found.point), aperture);
  const auto isAtCursor = [&](const PointQuestion::Center& center) {
    return (modes & center.modes) == center.modes && isClose(ucs, kvdbWcs2Ucs(center.snap.point), aperture);
  };
  const auto center = std::ranges::find_if(question->centers, isAtCursor);
  if (!isThere && center != question->centers.end()) {
    found = center->snap;
    isThere = true;
  }
  const auto distance = [rawCursor = lmtfWorld2Screen(kvdbUcs2Wcs(ucs))](const OdGePoint3d& point) {
    return lmtfWorld2Screen(point).distanceTo(rawCursor);
  };
  const auto met = modes & kIntersectionSnap ? meetingAt(session, question->rules(), ucs) : std::nullopt;
  constexpr double samePlace = 1e-6;  // pixels: if both are at the same place, prefer the point of the object
  if (met && (!isThere || distance(kvdbUcs2Wcs(*met)) < distance(found.point) - samePlace)) {
    found = {};
    found.snap = Snap::kIntersection;
    found.point = kvdbUcs2Wcs(*met);
    return true;
  }
  if (isThere) return true;
  const auto isKnown = [&](const PointQuestion::Center& center) { return center.snap.point.isEqualTo(found.point); };
  constexpr size_t most = 50;
  const bool isCenter = isFound && (found.snap == Snap::kCenter || found.snap == Snap::kGeometricCenter);
  if (isCenter && question->centers.size() < most && std::ranges::none_of(question->centers, isKnown))
    question->centers.push_back({found, modes});
  return isFound;
}

bool chooseNextSnap(EditorSession& session, const OdGePoint3d& rawCursor, int step) {
  PointQuestion* question = session.question;
  const int modes = question ? modesNow(session, question->rules()) : 0;
  if (!modes) return false;
  std::vector<OsnapPointRef> all = snapsNear(session, kvdbUcs2Wcs(rawCursor), modes);
  OsnapPointRef now;
  if (!snapAtCursor(session, rawCursor, modes, now)) return false;
  auto at = std::ranges::find(all, now.point, &OsnapPointRef::point);
  if (at == all.end()) at = all.insert(all.begin(), now);  // e.g. an intersection of alignment paths
  if (all.size() < 2) return false;
  const int place = int(at - all.begin()), count = int(all.size());
  question->chosen = {all[size_t((place + step + count) % count)], rawCursor};
  return true;
}

// Extensions of the line or arc that ends at this point; two if segments meet there.
static std::vector<AlignmentPath> extensionsAt(const OsnapPointRef& snap) {
  std::vector<AlignmentPath> paths;
  const auto entity = snap.paths.isEmpty() ? nullptr : entityOf(snap);
  const auto* curve = castTo<OdDbCurve>(entity.get());
  double start, end, param;
  const bool isPlain = castTo<OdDbLine>(curve) || castTo<OdDbArc>(curve) || castTo<SegmentedCurve>(curve);
  if (!isPlain || curve->getStartParam(start) != eOk || curve->getEndParam(end) != eOk ||
      curve->getParamAtPoint(snap.point, param) != eOk) {
    return paths;
  }
  const double step = (castTo<SegmentedCurve>(curve) ? 1 : end - start) / 4;
  for (const double side : {-step, step}) {
    OdGePoint3d points[3];
    if (param + 2 * side < start - 1e-9 || param + 2 * side > end + 1e-9) continue;
    for (int i = 0; i < 3; ++i) {
      curve->getPointAtParam(param + i * side, points[i]);
      if (snap.isThroughViewport) points[i].z = 0;
      points[i] = kvdbWcs2Ucs(points[i]);
    }
    const OdGePoint2d a = points[0].convert2d();
    const OdGeVector2d b = points[1].convert2d() - a, c = points[2].convert2d() - a;
    const double turn = 2 * b.crossProduct(c);
    if (b.isZeroLength()) continue;
    if (std::abs(turn) < 1e-6 * c.lengthSqrd()) {
      paths.push_back({AlignmentPath::kExtension, points[0], -b.normal()});
      continue;
    }
    const OdGeVector2d toCenter = (c.perpVector() * -b.lengthSqrd() + b.perpVector() * c.lengthSqrd()) / turn;
    const OdGePoint2d center = a + toCenter;
    paths.push_back(
        {AlignmentPath::kExtension, {center.x, center.y, points[0].z}, -toCenter.normal(), toCenter.length()});
  }
  return paths;
}

// Direction of the line under the cursor.
static std::optional<OdGeVector3d> lineAt(const OdGePoint3d& point) {
  for (const SelectedObject& object : objectsNear(point, shortVariable(L"APERTURE"))) {
    OsnapPointRef there;
    there.paths.append(object.path.isEmpty() ? OdDbObjectIdArray{object.id} : object.path);
    there.transforms.append(object.transform);
    const auto entity = entityOf(there);
    const auto* curve = castTo<OdDbCurve>(entity.get());
    OdGePoint3d closest;
    OdGeVector3d direction, bend;
    double param;
    if (curve && curve->getClosestPointTo(point, closest) == eOk && curve->getParamAtPoint(closest, param) == eOk &&
        curve->getFirstDeriv(param, direction) == eOk && curve->getSecondDeriv(param, bend) == eOk &&
        bend.length() < 1e-9 * direction.length()) {
      return direction;
    }
  }
  return {};
}

static void addMark(PointQuestion& question, PointQuestion::Mark mark) {
  constexpr size_t most = 7;
  if (question.marks.size() == most) question.marks.erase(question.marks.begin());
  question.marks.push_back(std::move(mark));
}

void mouseRestedAt(EditorSession& session, const OdGePoint3d& rawCursor) {
  PointQuestion* question = session.question;
  if (!question || session.opensWindow) return;
  const PointRules rules = question->rules();
  const int modes = modesNow(session, rules);
  enum { kTracksSnaps = 16 };  // bit of AUTOSNAP
  const bool tracks = shortVariable(L"AUTOSNAP") & kTracksSnaps, extends = modes & kExtensionSnap;
  constexpr double closeBy = 15;  // pixels: ignore snap points farther from the cursor, and intersections of paths
  OsnapPointRef found;
  if ((tracks || extends) && snapAtCursor(session, rawCursor, modes | (extends ? kEndSnap : 0), found) &&
      !found.paths.isEmpty() && isClose(rawCursor, kvdbWcs2Ucs(found.point), closeBy)) {
    const size_t before = question->marks.size();
    std::erase_if(question->marks, [&](const auto& mark) { return mark.point.isEqualTo(found.place()); });
    if (question->marks.size() < before) return;
    const std::vector<AlignmentPath> extensions = extends ? extensionsAt(found) : std::vector<AlignmentPath>();
    if (tracks || !extensions.empty()) addMark(*question, {found.place(), found.snap, extensions, tracks});
    return;
  }
  const auto line = modes & kParallelSnap && rules.base ? lineAt(kvdbUcs2Wcs(rawCursor)) : std::nullopt;
  if (line) question->parallels = {*line};
}

void markPoint(EditorSession& session, const OdGePoint3d& ucs) {
  if (session.question) addMark(*session.question, {kvdbUcs2Wcs(ucs)});
}
