#include "editor/grid_and_ucs_icon.h"

#include <cmath>

#include "core/variables.h"
#include "database/styles/shown_view.h"
#include "editor/active_viewport.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/current_ucs.h"
#include "editor/point_prompt.h"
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

// The part of a plane that is visible on the screen, in plane coordinates.
OdGeExtents2d visibleArea(const OdGsView& view, const OdGeMatrix3d& plane) {
  const OdGeMatrix3d fromEye = view.viewingMatrix().inverse(), toPlane = plane.inverse();
  const OdGeVector3d sight = toPlane * (view.position() - view.target());
  const OdGePoint3d eye = toPlane * view.position();
  OdGeExtents2d area;
  if (std::abs(sight.z) < 0.01 * sight.length()) return area;  // seen edge-on
  const double right = view.width() / 2.0 * view.pixelSize(), up = view.height() / 2.0 * view.pixelSize();
  for (const double x : {-right, right})
    for (const double y : {-up, up}) {
      const OdGePoint3d corner = toPlane * (fromEye * OdGePoint3d(x, y, 0));
      if (!view.isPerspective()) {
        area.addPoint((corner - sight * (corner.z / sight.z)).convert2d());
        continue;
      }
      // A tilted plane is visible up to the horizon; limit the distance.
      constexpr double farthest = 8;
      const OdGeVector3d ray = corner - eye;
      const double distance = ray.z == 0 ? farthest : -eye.z / ray.z;
      area.addPoint((eye + ray * (distance > 0 ? std::min(distance, farthest) : farthest)).convert2d());
    }
  return area;
}

enum GridFlags { kBeyondLimits = 1, kAdaptive = 2, kSubdivides = 4 };
// Clips a line segment to a rectangle, ignoring Z. Returns false if nothing is left.
bool clip(OdGePoint3d& from, OdGePoint3d& to, const OdGePoint2d& low, const OdGePoint2d& high) {
  const OdGeVector3d offset = to - from;
  double begin = 0, end = 1;
  const auto keep = [&](double start, double step, double least, double most) {
    const double rounding = 1e-9 * (1 + std::abs(start));  // tolerance, so that lines on the border are drawn
    if (std::abs(step) < rounding) return start >= least - rounding && start <= most + rounding;
    const double a = (least - start) / step, b = (most - start) / step;
    begin = std::max(begin, std::min(a, b));
    end = std::min(end, std::max(a, b));
    return begin <= end;
  };
  if (!keep(from.x, offset.x, low.x, high.x) || !keep(from.y, offset.y, low.y, high.y)) return false;
  to = from + offset * end;
  from += offset * begin;
  return true;
}

// Greys that remain less prominent than the drawing.
constexpr OdCmEntityColor majorColor(80, 80, 80), dotColor(130, 130, 130);
// Denser grids are drawn fainter.
OdCmEntityColor minorColor(double pixelsApart) {
  const auto grey = uint8_t(std::clamp(12 + 1.6 * pixelsApart, 24.0, 45.0));
  return {grey, grey, grey};
}

// Adjusts the grid spacing to the zoom. Returns 0 if the lines would be too dense.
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
  const SnapAxes axes;
  const OdGeMatrix3d grid =
      kvedGetCurrentUCS() * OdGeMatrix3d::coordSystem(OdGePoint3d(settings->snapBase),
                                                      OdGeVector3d(axes.x.x, axes.x.y, 0),
                                                      OdGeVector3d(axes.y.x, axes.y.y, 0), OdGeVector3d::kZAxis);
  const OdGeExtents2d area = visibleArea(view_, grid);
  if (!area.isValid()) return true;
  OdGePoint2d low(-1e300, -1e300), high(1e300, 1e300);
  if (!(settings->gridFlags & kBeyondLimits)) {
    low = pointVariable(L"LIMMIN").convert2d();
    high = pointVariable(L"LIMMAX").convert2d();
  }

  OdGePoint2d spacing = settings->gridSpacing;
  if (spacing.x <= 0) spacing.x = settings->snapSpacing.x;
  if (spacing.y <= 0) spacing.y = settings->isometricSnap ? settings->snapSpacing.y / 2 : settings->snapSpacing.y;
  // Along the isometric axes; the distance between rows is half of that.
  if (settings->isometricSnap) spacing.x = spacing.y = 2 * spacing.y;
  const double pixel = view_.pixelSize();
  // Pixel size measured across the grid lines; lines look closer together in an oblique view.
  const OdGeMatrix3d toEye = view_.viewingMatrix() * grid;
  const OdGeVector2d x = (toEye * OdGeVector3d::kXAxis).convert2d(), y = (toEye * OdGeVector3d::kYAxis).convert2d();
  const double cell = std::abs(x.crossProduct(y));
  const double pixelAcross = pixel * y.length() / cell, pixelAlong = pixel * x.length() / cell;
  const double across = lineDistance(spacing.x, pixelAcross, *settings);
  const double along = lineDistance(spacing.y, pixelAlong, *settings);
  const double pixelsApart = std::max(across > 0 ? across / pixelAcross : 0, along > 0 ? along / pixelAlong : 0);
  const int major = settings->gridMajor;  // every n-th line is a major one; 1: no major lines
  const auto line = [&](const OdCmEntityColor& color, const OdGePoint2d& from, const OdGePoint2d& to) {
    OdGePoint3d ends[] = {grid * OdGePoint3d(from), grid * OdGePoint3d(to)};
    if (!clip(ends[0], ends[1], low, high)) return;
    draw->subEntityTraits().setTrueColor(color);
    draw->geometry().polyline(ends);
  };
  // Calls `call` with the position of each grid line in a range and whether it is a major line.
  const auto forEach = [major](double from, double to, double step, const auto& call) {
    const double first = std::ceil(from / step);
    constexpr double farthest = 1e15;  // steps: beyond this, adding a step doesn't change a double any more
    if (!(step > 0) || !(std::max(std::abs(first), std::abs(to / step)) < farthest)) return;
    for (double i = first; i * step <= to; ++i) call(i * step, major > 1 && std::fmod(i, major) == 0);
  };

  enum DottedIn { kModel = 1, kSheet = 4 };
  if (shortVariable(L"GRIDSTYLE") & (lmutads::isModelSpace() ? kModel : kSheet)) {
    if (across <= 0 || along <= 0) return true;
    forEach(area.minPoint.x, area.maxPoint.x, across, [&](double x, bool) {
      forEach(area.minPoint.y, area.maxPoint.y, along, [&](double y, bool) { line(dotColor, {x, y}, {x + pixel, y}); });
    });
    return true;
  }
  for (const bool brighter : {false, true}) {  // draw major lines on top
    const OdCmEntityColor color = brighter ? majorColor : minorColor(pixelsApart);
    forEach(area.minPoint.x, area.maxPoint.x, across, [&](double x, bool isMajor) {
      if (isMajor == brighter) line(color, {x, area.minPoint.y}, {x, area.maxPoint.y});
    });
    forEach(area.minPoint.y, area.maxPoint.y, along, [&](double y, bool isMajor) {
      if (isMajor == brighter) line(color, {area.minPoint.x, y}, {area.maxPoint.x, y});
    });
  }
  return true;
}

// UCS icon ------------------------------------------------------------------------------------------------------------

namespace {

constexpr double arm = 40, margin = 14, letter = 5;  // pixels, at the default size
// Default size in percent; viewport size in pixels below which the icon shrinks.
constexpr double usualSize = 12, usualRoom = 240;
constexpr int axisColors[] = {10, 82, 150}, worldColor = 40;

// Strokes of the letters X, Y, Z, W; coordinates from -1 to 1.
const std::vector<std::vector<OdGePoint2d>>& strokesOf(wchar_t name) {
  static const std::vector<std::vector<OdGePoint2d>> x = {{{-1, -1}, {1, 1}}, {{-1, 1}, {1, -1}}},
                                                     y = {{{-1, 1}, {0, 0}, {1, 1}}, {{0, 0}, {0, -1}}},
                                                     z = {{{-1, 1}, {1, 1}, {-1, -1}, {1, -1}}},
                                                     w = {{{-1, 1}, {-0.5, -1}, {0, 0.5}, {0.5, -1}, {1, 1}}};
  return name == L'X' ? x : name == L'Y' ? y : name == L'Z' ? z : w;
}

// A depth between the clipping planes of the view, so that the icon is visible.
double visibleDepth(const ViewPrism& sight, double room) {
  if (sight.farthest < 0 && sight.nearest > 0) return 0;
  if (sight.farthest <= -1e300) return sight.nearest - room;
  return sight.nearest >= 1e300 ? sight.farthest + room : (sight.farthest + sight.nearest) / 2;
}

}  // namespace

UcsIcon::UcsIcon(const OdGsView& view)
    : view_(view), system_(kvedGetCurrentUCS()), isOfLayout_(isPaperSpaceViewport(kvedGetCurViewportObjectId())) {
  settings_.iconOn = false;
  if (const auto settings = currentSettings()) settings_ = *settings;
}
UcsIcon::UcsIcon(const OdGsView& view, const OdDbViewportTableRecord& tile)
    : view_(view),
      settings_(tile.settings()),
      system_(settings_.ucsPerViewport ? ucsOf(tile.view()) : kvedGetCurrentUCS()) {}

UcsIcon::UcsIcon(const OdGsView& layout, const OdDbViewport& viewport)
    : view_(shownView(viewport.view(), int(viewport.width() / layout.pixelSize()),
                      int(viewport.height() / layout.pixelSize()))),
      settings_(viewport.settings()),
      system_(ucsOf(viewport.view())),
      toLayout_(OdGeMatrix3d::translation(viewport.centerPoint().asVector()) *
                OdGeMatrix3d::scaling(viewport.customScale())) {}

bool UcsIcon::subWorldDraw(OdGiWorldDraw* draw) const {
  if (!settings_.iconOn) return true;
  const ViewPrism sight = ViewPrism::all(view_);
  const OdGeMatrix3d ucs = view_.viewingMatrix() * system_;
  const double pixel = view_.pixelSize();
  const double right = view_.width() / 2.0 * pixel - margin * pixel, up = view_.height() / 2.0 * pixel - margin * pixel;

  // The icon is at the UCS origin if it fits there completely, else in the lower left corner.
  const UcsIconSettings look = ucsIconSettings();
  const double room = std::min({1.0, view_.width() / usualRoom, view_.height() / usualRoom});
  const double length = arm * pixel * room * look.size / usualSize, reach = length + (2 * letter + 4) * pixel;
  OdGePoint3d corner{-right, -up, 0};
  OdGeExtents2d axesSeen;
  axesSeen.addPoint({});
  for (int i = 0; i < (look.is3d ? 3 : 2); ++i) axesSeen.addPoint(OdGePoint2d() + ucs.column(i).convert2d() * reach);
  corner -= OdGeVector3d(axesSeen.minPoint.x, axesSeen.minPoint.y, 0);
  OdGePoint3d at = sight.seen(system_.origin());
  const bool isBehind = view_.isPerspective() && (ucs * OdGePoint3d()).z >= view_.perspective().distance;
  at.z = 0;
  const double sides[] = {at.x + axesSeen.maxPoint.x - right, -(at.x + axesSeen.minPoint.x) - right,
                          at.y + axesSeen.maxPoint.y - up, -(at.y + axesSeen.minPoint.y) - up};
  const bool fits = std::ranges::all_of(sides, [&](double beyond) { return beyond <= margin / 2 * pixel; });
  if (!settings_.iconAtOrigin || isBehind || !fits) at = corner;

  const double depth = (sight.perspective * OdGePoint3d(0, 0, visibleDepth(sight, pixel))).z;
  const auto line = [&](std::vector<OdGePoint3d> points) {
    for (OdGePoint3d& point : points) point = toLayout_ ? *toLayout_ * point : sight.worldOf({point.x, point.y, depth});
    draw->geometry().polyline(points);
  };
  const auto write = [&](wchar_t name, const OdGePoint3d& place) {
    for (const auto& stroke : strokesOf(name)) {
      std::vector<OdGePoint3d> points;
      for (const OdGePoint2d& p : stroke) points.push_back(place + OdGeVector3d(p.x, p.y, 0) * (letter * pixel));
      line(std::move(points));
    }
  };
  const auto useColor = [&](int own) {
    draw->subEntityTraits().setColor(look.hasOneColor ? isOfLayout_ ? look.layoutColor : look.modelColor : own);
  };
  for (int i = 0; i < (look.is3d ? 3 : 2); ++i) {
    OdGeVector3d seen = ucs.column(i);
    seen.z = 0;
    if (seen.length() < 0.2) continue;  // the axis points at the viewer
    useColor(axisColors[i]);
    const OdGePoint3d end = at + seen * length;
    // Less than a pixel apart, so that there are no gaps between the lines.
    const OdGeVector3d aside = OdGeVector3d(-seen.y, seen.x, 0).normal() * (0.8 * pixel);
    for (int k = 0; k < (look.is3d ? look.lineWidth : 1); ++k) line({at + aside * k, end + aside * k});
    write(L"XYZ"[i], end + seen.normal() * ((letter + 4) * pixel));
  }
  if (!look.is3d && system_ == OdGeMatrix3d::kIdentity) {
    const OdGeVector3d between = (ucs.column(0) + ucs.column(1)) * (length / 2);
    useColor(worldColor);
    write(L'W', at + OdGeVector3d(between.x, between.y, 0));
  }
  return true;
}
