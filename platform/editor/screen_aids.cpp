#include "editor/screen_aids.h"

#include <cmath>

#include "core/variables.h"
#include "editor/active_viewport.h"
#include "editor/coordinates.h"
#include "editor/ucs_icon.h"
#include "editor/views.h"
#include "graphics/draw.h"
#include "graphics/view.h"

namespace {

std::optional<ViewportValues> currentSettings() {
  std::optional<ViewportValues> settings;
  withActiveViewport(OdDb::kForRead, [&](const auto& viewport) { settings = viewport.settings(); });
  return settings;
}

// The part of a plane that the screen shows, in the coordinates of the plane.
OdGeExtents2d visibleArea(const OdGsView& view, const OdGeMatrix3d& plane) {
  const OdGeMatrix3d fromEye = view.viewingMatrix().inverse(), toPlane = plane.inverse();
  const OdGeVector3d sight = toPlane * (view.position() - view.target());
  OdGeExtents2d area;
  if (std::abs(sight.z) < 0.01 * sight.length()) return area;  // seen from its edge
  const double right = view.width() / 2.0 * view.pixelSize(), up = view.height() / 2.0 * view.pixelSize();
  for (const double x : {-right, right})
    for (const double y : {-up, up}) {
      const OdGePoint3d corner = toPlane * (fromEye * OdGePoint3d(x, y, 0));
      area.addPoint((corner - sight * (corner.z / sight.z)).convert2d());
    }
  return area;
}

enum GridFlags { kBeyondLimits = 1, kAdaptive = 2, kSubdivides = 4 };
// Greys that stay behind what is drawn.
constexpr OdCmEntityColor minorColor(45, 45, 45), majorColor(80, 80, 80);

// The distance of lines that are neither too dense nor too far apart on the screen. 0: too dense.
double lineDistance(double spacing, double pixel, const ViewportValues& settings) {
  constexpr double densest = 8, widest = 160;  // pixels
  const int major = std::max(settings.gridMajor, 2);
  if (!(spacing > 0)) return 0;
  if (settings.gridFlags & kAdaptive) {
    while (spacing < densest * pixel) spacing *= major;
    while (settings.gridFlags & kSubdivides && spacing > widest * pixel) spacing /= major;
  }
  return spacing < densest * pixel ? 0 : spacing;
}

}  // namespace

bool ScreenGrid::subWorldDraw(OdGiWorldDraw* draw) const {
  const std::optional<ViewportValues> settings = currentSettings();
  if (!settings || !settings->gridOn) return true;
  const OdGePoint3d base(settings->snapBase);
  const OdGeMatrix3d grid = kvedGetCurrentUCS() * OdGeMatrix3d::translation(base.asVector()) *
                            OdGeMatrix3d::rotation(settings->snapAngle, OdGeVector3d::kZAxis);
  OdGeExtents2d area = visibleArea(view_, grid);
  if (!area.isValid()) return true;
  if (!(settings->gridFlags & kBeyondLimits)) {
    OdGePoint2d min, max;
    lmutads::getVar(L"LIMMIN", min), lmutads::getVar(L"LIMMAX", max);
    const double left = min.x - base.x, low = min.y - base.y, right = max.x - base.x, high = max.y - base.y;
    area.minPoint = {std::max(area.minPoint.x, left), std::max(area.minPoint.y, low)};
    area.maxPoint = {std::min(area.maxPoint.x, right), std::min(area.maxPoint.y, high)};
    if (area.minPoint.x >= area.maxPoint.x || area.minPoint.y >= area.maxPoint.y) return true;
  }

  const double pixel = view_.pixelSize();
  const double across = lineDistance(settings->gridSpacing.x, pixel, *settings),
               along = lineDistance(settings->gridSpacing.y, pixel, *settings);
  const int major = std::max(settings->gridMajor, 1);
  const auto line = [&](bool isMajor, const OdGePoint2d& from, const OdGePoint2d& to) {
    const OdGePoint3d ends[] = {grid * OdGePoint3d(from), grid * OdGePoint3d(to)};
    draw->subEntityTraits().setTrueColor(isMajor ? majorColor : minorColor);
    draw->geometry().polyline(ends);
  };
  for (const bool isMajor : {false, true}) {  // the brighter ones lie on top
    for (double i = std::ceil(area.minPoint.x / across); across > 0 && i * across <= area.maxPoint.x; ++i)
      if ((std::fmod(i, major) == 0) == isMajor)
        line(isMajor, {i * across, area.minPoint.y}, {i * across, area.maxPoint.y});
    for (double i = std::ceil(area.minPoint.y / along); along > 0 && i * along <= area.maxPoint.y; ++i)
      if ((std::fmod(i, major) == 0) == isMajor)
        line(isMajor, {area.minPoint.x, i * along}, {area.maxPoint.x, i * along});
  }
  return true;
}

// The icon ----------------------------------------------------------------------------------------------------------

namespace {

constexpr double arm = 40, margin = 14, letter = 5;  // pixels, at the usual size
constexpr double usualSize = 12;
constexpr int axisColors[] = {10, 82, 150};

// Strokes of the letters, from -1 to 1.
const std::vector<std::vector<OdGePoint2d>>& strokesOf(wchar_t axis) {
  static const std::vector<std::vector<OdGePoint2d>> x = {{{-1, -1}, {1, 1}}, {{-1, 1}, {1, -1}}},
                                                     y = {{{-1, 1}, {0, 0}, {1, 1}}, {{0, 0}, {0, -1}}},
                                                     z = {{{-1, 1}, {1, 1}, {-1, -1}, {1, -1}}};
  return axis == L'X' ? x : axis == L'Y' ? y : z;
}

}  // namespace

bool UcsIcon::subWorldDraw(OdGiWorldDraw* draw) const {
  const std::optional<ViewportValues> settings = currentSettings();
  if (!settings || !settings->iconOn || view_.isPerspective()) return true;
  const OdGeMatrix3d toEye = view_.viewingMatrix(), fromEye = toEye.inverse(), ucs = toEye * kvedGetCurrentUCS();
  const double pixel = view_.pixelSize();
  const double right = view_.width() / 2.0 * pixel - margin * pixel, up = view_.height() / 2.0 * pixel - margin * pixel;

  // At the origin where all of it fits there, else in the corner.
  const OdGePoint3d corner{-right, -up, 0};
  OdGePoint3d at = ucs * OdGePoint3d();
  at.z = 0;
  const UcsIconSettings look = ucsIconSettings();
  const double length = arm * pixel * look.size / usualSize;
  if (!settings->iconAtOrigin || std::abs(at.x) + length > right || std::abs(at.y) + length > up) at = corner;

  const auto line = [&](std::vector<OdGePoint3d> points) {
    for (OdGePoint3d& point : points) point = fromEye * point;
    draw->geometry().polyline(points);
  };
  const bool onSheet = isSheetViewport(kvedGetCurViewportObjectId());
  const std::pair<wchar_t, OdGeVector3d> axes[] = {
      {L'X', OdGeVector3d::kXAxis}, {L'Y', OdGeVector3d::kYAxis}, {L'Z', OdGeVector3d::kZAxis}};
  for (const auto& [name, axis] : axes) {
    OdGeVector3d seen = ucs * axis;
    seen.z = 0;
    const int number = name - L'X';
    if (seen.length() < 0.2 || (number == 2 && !look.is3d)) continue;  // it points at the viewer
    draw->subEntityTraits().setColor(look.hasOneColor ? onSheet ? look.sheetColor : look.modelColor
                                                      : axisColors[number]);
    const OdGePoint3d end = at + seen * length;
    const OdGeVector3d aside = OdGeVector3d(-seen.y, seen.x, 0).normal() * pixel;
    for (int i = 0; i < (look.is3d ? look.lineWidth : 1); ++i) line({at + aside * i, end + aside * i});
    const OdGePoint3d place = end + seen.normal() * ((letter + 4) * pixel);
    for (const auto& stroke : strokesOf(name)) {
      std::vector<OdGePoint3d> points;
      for (const OdGePoint2d& p : stroke) points.push_back(place + OdGeVector3d(p.x, p.y, 0) * (letter * pixel));
      line(std::move(points));
    }
  }
  return true;
}
