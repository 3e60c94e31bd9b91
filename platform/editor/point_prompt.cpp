#include "editor/point_prompt.h"

#include "core/units.h"
#include "core/variables.h"
#include "editor/command_run.h"
#include "editor/coordinates.h"
#include "editor/input.h"
#include "editor/object_snap.h"
#include "editor/typed_point.h"

PointRules rulesOf(const Prompt& prompt, const OdGePoint3d* base) {
  PointRules rules;
  rules.base = base;
  rules.snaps = !prompt.has(kNoObjectSnap);
  rules.limits = !prompt.has(kNoLimits);
  rules.orthoInZ = !prompt.has(kNoOrthoInZ);
  rules.distances = !prompt.has(kAnyText);
  return rules;
}

OdGePoint3d alongAxes(const OdGePoint3d& base, const OdGePoint3d& point) {
  const double turn = realVariable(L"SNAPANG");
  const OdGeVector3d x(std::cos(turn), std::sin(turn), 0), y(-x.y, x.x, 0), offset = point - base;
  const double along = offset.dotProduct(x), across = offset.dotProduct(y);
  if (std::abs(offset.z) > std::abs(along) && std::abs(offset.z) > std::abs(across)) return {base.x, base.y, point.z};
  return std::abs(along) >= std::abs(across) ? base + x * along : base + y * across;
}

OdGePoint3d pointToward(const EditorSession& session, const OdGePoint3d& base, double distance) {
  OdGePoint3d cursor = session.cursor;
  if (shortVariable(L"ORTHOMODE")) cursor = alongAxes(base, cursor);
  const OdGeVector3d direction = cursor - base;
  return base + (direction.isZeroLength() ? OdGeVector3d::kXAxis : direction.normal()) * distance;
}

static OdGePoint3d onGrid(const OdGePoint3d& point) {
  OdGePoint2d spacing, base;
  if (!shortVariable(L"SNAPMODE") || lmutads::getVar(L"SNAPUNIT", spacing) != RTNORM || spacing.x <= 0 ||
      spacing.y <= 0) {
    return point;
  }
  lmutads::getVar(L"SNAPBASE", base);
  OdGeVector2d offset = point.convert2d() - base;
  const double turn = realVariable(L"SNAPANG");
  offset.rotateBy(-turn);
  offset = {std::round(offset.x / spacing.x) * spacing.x, std::round(offset.y / spacing.y) * spacing.y};
  return OdGePoint3d(base + offset.rotateBy(turn), point.z);
}

static bool withinLimits(const OdGePoint3d& point) {
  OdGePoint2d low, high;
  if (!shortVariable(L"LIMCHECK")) return true;
  lmutads::getVar(L"LIMMIN", low), lmutads::getVar(L"LIMMAX", high);
  return point.x >= low.x && point.y >= low.y && point.x <= high.x && point.y <= high.y;
}

PointAnswer readPoint(Prompt& prompt, const PointRules& rules, OdGePoint3d& point) {
  EditorSession& session = prompt.session();
  const Answer& answer = prompt.answer();
  const OdGePoint3d from = rules.base ? *rules.base : session.lastPoint;
  OdGePoint3d found = answer.point;
  session.snap = {};
  if (answer.isText()) {
    if (const int modes = snapModes(answer.text)) {
      session.snapOverride = modes;
      prompt.showOnce(modes < 0 ? L"" : L" of ");
      return PointAnswer::kAskAgain;
    }
    double distance;
    if (!pointFromText(answer.text, from, found)) {
      if (!rules.distances || !rules.base || !distanceFromText(answer.text, distance)) return PointAnswer::kNoPoint;
      found = pointToward(session, *rules.base, distance);
    }
  } else if (!answer.isPoint()) {
    return PointAnswer::kNoPoint;
  }
  const int override = std::exchange(session.snapOverride, 0);
  const int modes = override ? override : answer.isPoint() && rules.snaps ? runningSnaps() : 0;
  if (modes > 0 && snapNear(session, kvdbUcs2Wcs(found), modes, session.snap)) {
    found = kvdbWcs2Ucs(session.snap.point);
  } else if (override > 0) {
    showPrompt(L"\nNo such point of an object there.");
    return PointAnswer::kAskAgain;
  } else if (answer.isPoint()) {
    found = onGrid(found);
    if (rules.base && rules.ortho && shortVariable(L"ORTHOMODE")) found = alongAxes(*rules.base, found);
  }
  if (rules.limits && !withinLimits(found)) {
    showPrompt(L"\nThe point lies outside the limits.");
    return PointAnswer::kAskAgain;
  }
  point = found;
  session.cursor = found;
  return PointAnswer::kPoint;
}

void tellInputEnded(EditorSession& session, HostStatus status, const OdGePoint3d& ucsPoint, const OdString& typed) {
  const OdGePoint3d point = kvdbUcs2Wcs(ucsPoint);
  session.inputReactors.notify([&](KvEdInputContextReactor& r) { r.endGetPoint(status, point, typed); });
}
