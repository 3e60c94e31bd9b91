#include "tracking_marks.h"

#include "core/translation.h"
#include "core/units.h"
#include "dynamic_input.h"
#include "editor/coordinates.h"
#include "editor/object_snap.h"
#include "editor/point_tracking.h"
#include "editor/screen_picture.h"
#include "editor/session.h"
#include "screen_tip.h"
#include "windows/device_context.h"

static constexpr COLORREF color = RGB(48, 208, 48);  // same colour as the object snap markers

static CPoint onScreen(const OdGePoint3d& wcs) {
  constexpr double farthest = 30000;
  const OdGePoint2d at = lmtfWorld2Screen(wcs);
  const auto pixel = [&](double value) { return int(std::lround(std::clamp(value, -farthest, farthest))); };
  return currentTile().TopLeft() + CPoint{pixel(at.x), pixel(at.y)};
}

// Draws a tracking line from its start to the edge of the drawing, or a complete circle.
static void drawPath(CDC& dc, const AlignmentPath& path, const OdGePoint3d& to) {
  const auto at = [&](OdGeVector2d offset) {
    return onScreen(kvdbUcs2Wcs(OdGePoint3d(path.from.x + offset.x, path.from.y + offset.y, path.from.z)));
  };
  std::vector<CPoint> points;
  if (path.radius > 0) {
    constexpr int steps = 90;
    OdGeVector2d arm = path.direction * path.radius;
    for (int i = 0; i <= steps; ++i, arm.rotateBy(Oda2PI / steps)) points.push_back(at(arm));
  } else {
    const double pixel = 1 / pixelsPerUnit(), length = pixel * (currentTile().Width() + currentTile().Height());
    const OdGeVector2d offset = to.convert2d() - path.from.convert2d();
    const double side = offset.dotProduct(path.direction) < 0 ? -1 : 1;
    points = {at({}), at(path.direction * (side * (offset.length() + length)))};
  }
  dc.Polyline(points);
}

static OdString nameOf(const AlignmentPath& path) {
  static constexpr Text point{0, L"Point"}, extension{0, L"Extension"}, parallel{0, L"Parallel"},
      polar{52911, L"Polar"}, held{0, L"Angle"}, axis{0, L"Ortho"};
  if (path.kind == AlignmentPath::kTracking) {
    const auto snap = std::ranges::find(objectSnaps(), path.mark, &ObjectSnap::snap);
    return path.mark == Snap::kNone || snap == objectSnaps().end() ? point : snap->name;
  }
  return path.kind == AlignmentPath::kExtension  ? extension
         : path.kind == AlignmentPath::kParallel ? parallel
         : path.kind == AlignmentPath::kPolar    ? polar
         : path.kind == AlignmentPath::kHeld     ? held
                                                 : axis;
}

// Text such as "Endpoint: 12.5 < 90" or, where two tracking lines cross, "Endpoint < 0, Midpoint < 90".
static OdString describe(const TrackedPoint& tracked) {
  OdString text;
  for (const AlignmentPath& path : tracked.paths) {
    const OdGeVector2d offset = tracked.point.convert2d() - path.from.convert2d();
    text += (text.empty() ? L"" : L", ") + nameOf(path);
    if (tracked.paths.size() == 1 && path.radius == 0) text += L": " + kvdbRToS(offset.length());
    if (path.radius == 0) text += L" < " + kvdbAngToS(offset.angle());
  }
  return text;
}

void drawTracking(Pixels& screen, CPoint mouse, bool isSnapped) {
  const EditorSession& current = session();
  if (!current.question || current.opensWindow) return;
  CDC dc(screen);
  dc.SelectObject(CPen{PS_SOLID, 1, color});
  for (const PointQuestion::Mark& mark : current.question->marks) {
    constexpr int arm = 4;
    const CPoint at = onScreen(mark.point);
    dc.Polyline({{at.x - arm, at.y}, {at.x + arm + 1, at.y}});
    dc.Polyline({{at.x, at.y - arm}, {at.x, at.y + arm + 1}});
  }
  if (isSnapped || mouse.x < 0 || current.question->fields.any()) return;
  const TrackedPoint tracked = trackAlongPaths(current, current.question->rules(), current.cursor);
  if (tracked.paths.empty()) return;
  dc.SelectObject(CPen{PS_DOT, 1, color});
  for (const AlignmentPath& path : tracked.paths)
    if (path.kind != AlignmentPath::kAxis) drawPath(dc, path, tracked.point);
  const bool isPlain = tracked.paths.size() == 1 && tracked.paths[0].kind == AlignmentPath::kPolar;
  if (isPlain && DynamicInput::isOn()) return;  // dynamic input shows the same
  ScreenTip tip(screen, false);
  tip.add(describe(tracked));
  tip.showAt(mouse, DynamicInput::isOn());
}
