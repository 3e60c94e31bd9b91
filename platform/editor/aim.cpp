#include "editor/aim.h"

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
static OdGePoint3d atHeight(const OdGePoint3d& hand, const OdGePoint3d& other) {
  if (hand.z == other.z) return hand;
  const OdGeVector3d sight = kvdbWcs2Ucs(directionToViewer(kvdbUcs2Wcs(hand)));
  return std::abs(sight.z) < 1e-6 ? hand : hand + sight * ((other.z - hand.z) / sight.z);
}

// In an edge-on view of the UCS plane, moves the cursor point to the same depth as the base.
static OdGePoint3d asFarAs(const OdGePoint3d& base, const OdGePoint3d& hand) {
  const OdGeVector3d sight = kvdbWcs2Ucs(directionToViewer(kvdbUcs2Wcs(hand)));
  return std::abs(sight.z) < 1e-6 ? hand + sight * (base - hand).dotProduct(sight) : hand;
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

OdGeVector2d SnapAxes::parts(const OdGeVector2d& way) const {
  const double area = x.crossProduct(y);
  return {way.crossProduct(y) / area, x.crossProduct(way) / area};
}

bool keepsToAxes() { return bool(shortVariable(L"ORTHOMODE")) != (GetKeyState(VK_SHIFT) < 0); }

OdGePoint3d alongAxes(const OdGePoint3d& base, const OdGePoint3d& point, bool alsoInZ) {
  const SnapAxes axes;
  const OdGeVector3d offset = point - base;
  OdGeVector2d parts = axes.parts(offset.convert2d());
  const double along = std::max(std::abs(parts.x), std::abs(parts.y));
  // Heights aren't visible in a plan view.
  const bool upward = std::abs(offset.z) > along && !(along > 0 && isSeenFromAbove());
  if (alsoInZ && upward) return {base.x, base.y, point.z};
  (std::abs(parts.x) >= std::abs(parts.y) ? parts.y : parts.x) = 0;
  return OdGePoint3d(base.convert2d() + axes.way(parts), base.z);
}

OdGePoint3d onGrid(const OdGePoint3d& point) {
  OdGePoint2d spacing, base;
  const bool polar = shortVariable(L"SNAPTYPE") == 1;
  if (!shortVariable(L"SNAPMODE") || polar || lmutads::getVar(L"SNAPUNIT", spacing) != RTNORM || spacing.x <= 0 ||
      spacing.y <= 0) {
    return point;
  }
  lmutads::getVar(L"SNAPBASE", base);
  if (shortVariable(L"SNAPSTYL") == 1) spacing.x = spacing.y;  // isometric snap uses the same spacing in all directions
  const SnapAxes axes;
  const OdGeVector2d parts = axes.parts(point.convert2d() - base);
  const OdGeVector2d steps(std::round(parts.x / spacing.x) * spacing.x, std::round(parts.y / spacing.y) * spacing.y);
  return OdGePoint3d(base + axes.way(steps), point.z);
}

// Alignment paths -----------------------------------------------------------------------------------------------------

OdGePoint2d Way::nearest(const OdGePoint2d& point) const {
  const OdGePoint2d start = from.convert2d();
  const OdGeVector2d offset = point - start;
  if (radius > 0) return offset.isZeroLength() ? start + direction * radius : start + offset.normal() * radius;
  const double along = offset.dotProduct(direction);
  return start + direction * (isTwoSided ? along : std::max(along, 0.0));
}

// Like nearest(), rounded to the polar snap distance (POLARDIST).
static OdGePoint2d steppedAlong(const Way& way, const OdGePoint2d& point) {
  const OdGePoint2d found = way.nearest(point), start = way.from.convert2d();
  const double step = realVariable(L"POLARDIST");
  if (way.radius > 0 || step <= 0 || !shortVariable(L"SNAPMODE") || shortVariable(L"SNAPTYPE") != 1) return found;
  return start + way.direction * (std::round((found - start).dotProduct(way.direction) / step) * step);
}

OdArray<OdGePoint2d> Way::crossings(const Way& other) const {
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

void noteLastWay(const OdGePoint3d& end, const OdGeVector3d& direction) {
  session().lastWayEnd = end, session().lastWay = direction;
}

static double directionOfLastSegment(const OdGePoint3d& from) {
  const OdGeVector2d way = kvdbWcs2Ucs(session().lastWay).convert2d();
  const bool goesOn = !way.isZeroLength() && session().lastWayEnd.isEqualTo(kvdbUcs2Wcs(from));
  return goesOn ? std::atan2(way.y, way.x) : realVariable(L"LASTANGLE");
}

// Directions of polar tracking from a point: multiples of POLARANG and additional angles.
static std::vector<double> polarAngles(const OdGePoint3d& from) {
  enum Mode { kFromLastSegment = 1, kAdditional = 4 };
  const int mode = shortVariable(L"POLARMODE");
  const double start = mode & kFromLastSegment ? directionOfLastSegment(from) : realVariable(L"ANGBASE");
  const double step = std::abs(realVariable(L"POLARANG"));
  std::vector<double> angles;
  for (int i = 0; step > 1e-3 && i * step < Oda2PI - 1e-9; ++i) angles.push_back(start + i * step);
  OdString more;
  if (mode & kAdditional) lmutads::getVar(L"POLARADDANG", more);
  for (size_t at = 0; at < more.size();) {
    const size_t end = std::min(more.find(L';', at), more.size());
    double angle;
    if (kvdbRawAngToF(more.mid(int(at), int(end - at)), kDegrees, angle) == RTNORM) angles.push_back(start + angle);
    at = end + 1;
  }
  return angles;
}

static std::vector<Way> raysFrom(const OdGePoint3d& point, Way::Kind kind) {
  std::vector<Way> rays;
  for (double angle : polarAngles(point)) rays.push_back({kind, point, directionOf(angle)});
  return rays;
}

// Alignment paths from the marks.
static std::vector<Way> markedWays(const PointQuestion& question, const std::optional<UcsPoint>& base) {
  enum { kAllPolarAngles = 2 };  // bit of POLARMODE
  std::vector<Way> ways;
  for (const PointQuestion::Mark& mark : question.marks) {
    const OdGePoint3d from = kvdbWcs2Ucs(mark.point);
    const size_t first = ways.size();
    ways.insert(ways.end(), mark.extensions.begin(), mark.extensions.end());
    if (mark.isTracked && shortVariable(L"POLARMODE") & kAllPolarAngles) {
      const std::vector<Way> rays = raysFrom(from, Way::kTracking);
      ways.insert(ways.end(), rays.begin(), rays.end());
    } else if (mark.isTracked) {
      const SnapAxes axes;
      for (const OdGeVector2d& axis : {axes.x, axes.y}) ways.push_back({Way::kTracking, from, axis, 0, true});
    }
    for (size_t i = first; i < ways.size(); ++i) ways[i].mark = mark.snap;
  }
  for (const OdGeVector3d& parallel : question.parallels) {
    const OdGeVector2d direction = kvdbWcs2Ucs(parallel).convert2d();
    if (base && !direction.isZeroLength()) ways.push_back({Way::kParallel, *base, direction.normal(), 0, true});
  }
  return ways;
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
static OdGePoint3d inPlaneOf(const Way& way, const OdGePoint3d& hand) { return atHeight(hand, way.from); }
static bool isFromMark(const Way& way) { return way.kind == Way::kTracking || way.kind == Way::kExtension; }

static Aim aimInSpace(const EditorSession& session, const PointRules& rules, const OdGePoint3d& hand) {
  const PointQuestion* question = session.question;
  Aim aim{rules.base && rules.isLevel ? atHeight(hand, *rules.base) : hand, {}};
  if (question && question->angle && rules.base) {
    const Way held{Way::kHeld, *rules.base, directionOf(*question->angle), 0, true};
    const OdGePoint3d seen = inPlaneOf(held, hand);
    return {OdGePoint3d(held.nearest(seen.convert2d()), seen.z), {held}};
  }
  const bool isAligned = rules.base && rules.ortho, isOnAxes = isAligned && keepsToAxes();
  if (isOnAxes) aim.point = alongAxes(*rules.base, atHeight(hand, *rules.base), rules.orthoInZ);
  const auto seenFrom = [at = isOnAxes ? aim.point : hand](const Way& way) { return inPlaneOf(way, at).convert2d(); };
  const auto beside = [&](const Way& way) { return way.nearest(seenFrom(way)).distanceTo(seenFrom(way)); };
  const double near = reach();

  std::vector<Way> ways;  // paths near the cursor
  if (question && rules.snaps) ways = markedWays(*question, rules.base);
  std::erase_if(ways, [&](const Way& way) { return beside(way) >= near; });
  enum { kPolarTracking = 8 };  // bit of AUTOSNAP
  if (isAligned && !isOnAxes && shortVariable(L"AUTOSNAP") & kPolarTracking) {
    for (const Way& ray : raysFrom(*rules.base, Way::kPolar))
      if ((seenFrom(ray) - ray.from.convert2d()).dotProduct(ray.direction) > 0 && beside(ray) < near)
        ways.push_back(ray);
  }
  const OdGeVector2d offset = isOnAxes ? (aim.point - *rules.base).convert2d() : OdGeVector2d();
  if (isOnAxes && !ways.empty() && !offset.isZeroLength())
    ways.push_back({Way::kAxis, *rules.base, offset.normal(), 0, true});

  double best = 1.5 * near;
  std::optional<Aim> crossing;
  for (size_t i = 0; i < ways.size(); ++i)
    for (size_t j = 0; j < i; ++j) {
      if (isOnAxes && ways[i].kind != Way::kAxis) continue;
      // Polar rays intersect only at their common start.
      if (ways[i].kind == Way::kPolar && ways[j].kind == Way::kPolar) continue;
      for (const OdGePoint2d& point : ways[i].crossings(ways[j])) {
        // The path that starts at the base, if there is one.
        const Way& level = isFromMark(ways[i]) ? ways[j] : ways[i];
        const double distance = point.distanceTo(seenFrom(level));
        if (distance < best)
          best = distance, crossing = Aim{{point.x, point.y, inPlaneOf(level, hand).z}, {ways[j], ways[i]}};
      }
    }
  if (crossing) return *crossing;
  if (ways.empty() || isOnAxes) return aim;
  const Way& way = *std::ranges::min_element(ways, {}, beside);
  return {OdGePoint3d(steppedAlong(way, seenFrom(way)), inPlaneOf(way, hand).z), {way}};
}

Aim aimAlongWays(const EditorSession& session, const PointRules& rules, const OdGePoint3d& hand) {
  if (!rules.base) return aimInSpace(session, rules, hand);
  const OdGePoint3d base = *rules.base;
  Aim aim = aimInSpace(session, rules, asFarAs(base, hand));
  // Marks give the position in plan view, but no height.
  if (!aim.ways.empty() && isSeenFromAbove()) aim.point.z = base.z;
  return aim;
}

static std::unique_ptr<OdDbCurve> curveAlong(const Way& way) {
  const OdGePoint3d from = kvdbUcs2Wcs(way.from);
  const OdGeVector3d direction = kvdbUcs2Wcs(OdGeVector3d(way.direction.x, way.direction.y, 0));
  if (way.radius > 0) return std::make_unique<OdDbCircle>(from, ucsNormalVector(), way.radius);
  if (way.isTwoSided) return std::make_unique<OdDbXline>(from, direction);
  return std::make_unique<OdDbRay>(from, direction);
}

// Intersection near the cursor of the current path with another path or an object.
static std::optional<OdGePoint3d> meetingAt(const EditorSession& session, const PointRules& rules,
                                            const OdGePoint3d& hand) {
  Aim aim = aimAlongWays(session, rules, hand);
  if (aim.ways.size() > 1) return aim.point;
  const OdGeVector2d offset = rules.base ? (aim.point - *rules.base).convert2d() : OdGeVector2d();
  if (aim.ways.empty() && rules.ortho && keepsToAxes() && !offset.isZeroLength())
    aim.ways = {{Way::kAxis, *rules.base, offset.normal()}};
  if (aim.ways.empty()) return {};
  const OdGePoint2d from = aim.ways[0].from.convert2d(), at = aim.point.convert2d();
  std::optional<OdGePoint2d> nearest;
  for (const OdGePoint3d& crossing : crossingsNear(session, kvdbUcs2Wcs(hand), *curveAlong(aim.ways[0]))) {
    const OdGePoint2d point = kvdbWcs2Ucs(crossing).convert2d();
    if (!point.isEqualTo(from) && (!nearest || point.distanceTo(at) < nearest->distanceTo(at))) nearest = point;
  }
  return nearest ? std::optional(OdGePoint3d(*nearest, aim.point.z)) : std::nullopt;
}

OdGePoint3d underCursor(const EditorSession& session, const PointRules& rules) {
  const OdGePoint3d cursor = session.cursor;
  const PointQuestion* question = session.question;
  if (question && question->fields.any()) {
    const PointQuestion::Fields& fields = question->fields;
    const bool isLevel = rules.base && !session.hand && (rules.isLevel || fields.length || fields.angle);
    return withFields(fields, rules.base, isLevel ? atHeight(cursor, *rules.base) : cursor);
  }
  return session.hand ? cursor : aimAlongWays(session, rules, cursor).point;
}

static int modesNow(const EditorSession& session, const PointRules& rules) {
  return session.snapOverride ? std::max(session.snapOverride, 0) : rules.snaps ? runningSnaps() : 0;
}

// Direction for a typed distance. A snap point away from the cursor, e.g. the midpoint of the line that the cursor
// follows, doesn't change the path from a mark.
static Aim aimForDistance(const EditorSession& session, const PointRules& rules) {
  // A snap at the base point itself gives no direction; use the cursor position instead.
  const bool tellsNoWay = rules.base && OdGePoint3d(*rules.base).isEqualTo(session.cursor);
  if (!session.hand || tellsNoWay) return aimAlongWays(session, rules, session.handThere().value_or(session.cursor));
  const Aim snapped{session.cursor, {}};
  const OdGePoint3d hand = *session.hand;
  OsnapPointRef snap;
  const bool isOnWay = snapAtHand(session, hand, modesNow(session, rules), snap) && snap.paths.isEmpty();
  if (rules.base && !isOnWay && isClose(hand, session.cursor, shortVariable(L"APERTURE"))) return snapped;
  const Aim aim = aimAlongWays(session, rules, hand);
  const bool isMarked = aim.ways.size() == 1 && aim.ways[0].kind != Way::kPolar;
  return isMarked ? aim : snapped;
}

std::optional<OdGePoint3d> pointToward(const EditorSession& session, PointRules rules, double distance) {
  rules.ortho = rules.orthoInZ = rules.isLevel = true;
  const Aim aim = aimForDistance(session, rules);
  if (aim.ways.size() == 1 && aim.ways[0].kind != Way::kPolar) {
    const Way& way = aim.ways[0];
    const OdGeVector2d offset = (aim.point - way.from).convert2d();
    OdGeVector2d direction = way.direction;
    const bool isBehind = way.isTwoSided && offset.dotProduct(direction) < 0;
    const bool isClockwise = way.radius > 0 && direction.crossProduct(offset) < 0;
    if (way.radius > 0) direction.rotateBy((isClockwise ? -distance : distance) / way.radius);
    const OdGeVector2d to = direction * (way.radius > 0 ? way.radius : isBehind ? -distance : distance);
    return OdGePoint3d(way.from.x + to.x, way.from.y + to.y, aim.point.z);
  }
  if (!rules.base) return {};
  // In ortho mode the cursor alone determines the direction, regardless of snap points.
  const bool isOnAxes = session.hand && keepsToAxes();
  const OdGePoint3d base = *rules.base;
  const OdGePoint3d to = isOnAxes ? alongAxes(base, atHeight(asFarAs(base, *session.hand), base), true) : aim.point;
  OdGeVector3d direction = to - base;
  if (!direction.convert2d().isZeroLength() && isSeenFromAbove()) direction.z = 0;
  return base + (direction.isZeroLength() ? OdGeVector3d::kXAxis : direction.normal()) * distance;
}

// Marks ---------------------------------------------------------------------------------------------------------------

bool snapAtHand(const EditorSession& session, const OdGePoint3d& ucs, int modes, OsnapPointRef& found) {
  PointQuestion* question = session.question;
  const int aperture = shortVariable(L"APERTURE");
  if (question && question->chosen && isClose(ucs, question->chosen->hand, aperture))
    return found = question->chosen->snap, true;
  const bool isFound = snapNear(session, kvdbUcs2Wcs(ucs), modes, found);
  if (!question) return isFound;
  bool isThere = isFound && found.snap != Snap::kNearest && isClose(ucs, kvdbWcs2Ucs(found.point), aperture);
  const auto isAtHand = [&](const PointQuestion::Center& center) {
    return (modes & center.modes) == center.modes && isClose(ucs, kvdbWcs2Ucs(center.snap.point), aperture);
  };
  const auto center = std::ranges::find_if(question->centers, isAtHand);
  if (!isThere && center != question->centers.end()) found = center->snap, isThere = true;
  const auto distance = [hand = lmtfWorld2Screen(kvdbUcs2Wcs(ucs))](const OdGePoint3d& point) {
    return lmtfWorld2Screen(point).distanceTo(hand);
  };
  const auto met = modes & kIntersectionSnap ? meetingAt(session, question->rules(), ucs) : std::nullopt;
  constexpr double samePlace = 1e-6;  // pixels: if both are at the same place, prefer the point of the object
  if (met && (!isThere || distance(kvdbUcs2Wcs(*met)) < distance(found.point) - samePlace)) {
    found = {};
    found.snap = Snap::kIntersection, found.point = kvdbUcs2Wcs(*met);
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

bool chooseNextSnap(EditorSession& session, const OdGePoint3d& hand, int step) {
  PointQuestion* question = session.question;
  const int modes = question ? modesNow(session, question->rules()) : 0;
  if (!modes) return false;
  std::vector<OsnapPointRef> all = snapsNear(session, kvdbUcs2Wcs(hand), modes);
  OsnapPointRef now;
  if (!snapAtHand(session, hand, modes, now)) return false;
  auto at = std::ranges::find(all, now.point, &OsnapPointRef::point);
  if (at == all.end()) at = all.insert(all.begin(), now);  // e.g. an intersection of alignment paths
  if (all.size() < 2) return false;
  const int place = int(at - all.begin()), count = int(all.size());
  question->chosen = {all[size_t((place + step + count) % count)], hand};
  return true;
}

// Extensions of the line or arc that ends at this point; two if segments meet there.
static std::vector<Way> extensionsAt(const OsnapPointRef& snap) {
  std::vector<Way> ways;
  const auto entity = snap.paths.isEmpty() ? nullptr : entityOf(snap);
  const auto* curve = castTo<OdDbCurve>(entity.get());
  double start, end, param;
  const bool isPlain = castTo<OdDbLine>(curve) || castTo<OdDbArc>(curve) || castTo<SegmentedCurve>(curve);
  if (!isPlain || curve->getStartParam(start) != eOk || curve->getEndParam(end) != eOk ||
      curve->getParamAtPoint(snap.point, param) != eOk) {
    return ways;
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
      ways.push_back({Way::kExtension, points[0], -b.normal()});
      continue;
    }
    const OdGeVector2d toCenter = (c.perpVector() * -b.lengthSqrd() + b.perpVector() * c.lengthSqrd()) / turn;
    const OdGePoint2d center = a + toCenter;
    ways.push_back({Way::kExtension, {center.x, center.y, points[0].z}, -toCenter.normal(), toCenter.length()});
  }
  return ways;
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

void restAt(EditorSession& session, const OdGePoint3d& hand) {
  PointQuestion* question = session.question;
  if (!question || session.opensWindow) return;
  const PointRules rules = question->rules();
  const int modes = modesNow(session, rules);
  enum { kTracksSnaps = 16 };  // bit of AUTOSNAP
  const bool tracks = shortVariable(L"AUTOSNAP") & kTracksSnaps, extends = modes & kExtensionSnap;
  constexpr double closeBy = 15;  // pixels: ignore snap points farther from the cursor, and intersections of paths
  OsnapPointRef found;
  if ((tracks || extends) && snapAtHand(session, hand, modes | (extends ? kEndSnap : 0), found) &&
      !found.paths.isEmpty() && isClose(hand, kvdbWcs2Ucs(found.point), closeBy)) {
    const size_t before = question->marks.size();
    std::erase_if(question->marks, [&](const auto& mark) { return mark.point.isEqualTo(found.place()); });
    if (question->marks.size() < before) return;
    const std::vector<Way> extensions = extends ? extensionsAt(found) : std::vector<Way>();
    if (tracks || !extensions.empty()) addMark(*question, {found.place(), found.snap, extensions, tracks});
    return;
  }
  const auto line = modes & kParallelSnap && rules.base ? lineAt(kvdbUcs2Wcs(hand)) : std::nullopt;
  if (line) question->parallels = {*line};
}

void markPoint(EditorSession& session, const OdGePoint3d& ucs) {
  if (session.question) addMark(*session.question, {kvdbUcs2Wcs(ucs)});
}
