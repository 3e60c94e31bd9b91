/*
 * Cuts lines and areas to nested clips and to bounding boxes. cutWithin builds a clip and narrows
 * its room by that of the innermost clip around it, which already accounts for those further out;
 * piecesOf then splits a line at the loops. linesWithin and areasWithin cut to a plain box
 * instead, widened by a margin.
 */
#include "graphics/cut.h"

#include "geometry/clip_boundary.h"
#include "geometry/polygon.h"

static OdGeExtents2d boxAround(std::span<const OdGePoint2d> points) {
  OdGeExtents2d box;
  for (const OdGePoint2d& p : points) box.addPoint(p);
  return box;
}

static OdGePoint2dArray outlineOf(const OdGeExtents2d& box, double margin) {
  const OdGeVector2d more(margin, margin);
  const OdGePoint2d low = box.minPoint - more, high = box.maxPoint + more;
  return {low, {high.x, low.y}, high, {low.x, high.y}};
}

// Loops combine by the even-odd rule: a point inside two nested loops is in a hole.
bool Cut::shows(const OdGePoint2d& point) const {
  const bool isIn = std::ranges::count_if(loops, [&](const auto& loop) { return isInside(loop, point); }) % 2;
  return isIn != isInverted;
}

std::vector<OdGePoint2dArray> Cut::piecesOf(std::span<const OdGePoint2d> line) const {
  std::vector<OdGePoint2dArray> pieces;
  bool goesOn = false;
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    const SegmentParts inside = partsInside(loops, line[i], line[i + 1]);
    double seenTo = 0;
    for (const auto& [from, to] : isInverted ? complementOf(inside) : inside) {
      // A part that starts at 0 continues the last piece if the segment before was seen to its
      // end. Parts 0 to 0.5 and 0.7 to 1, followed by a whole segment, thus give two pieces, and
      // the second one runs on around the corner.
      if (from > 0 || !goesOn) pieces.push_back({lerp(line[i], line[i + 1], from)});
      pieces.back().push_back(lerp(line[i], line[i + 1], to));
      seenTo = to;
    }
    goesOn = seenTo == 1;
  }
  if (line.size() == 1 && shows(line[0])) pieces.push_back({line[0]});
  return pieces;
}

Cut cutWithin(Cuts around, std::span<const OdGePoint2dArray> loops, bool isInverted) {
  Cut cut{{loops.begin(), loops.end()}, isInverted};
  if (!isInverted)
    for (const OdGePoint2dArray& loop : loops) cut.room.addExt(boxAround(loop));
  if (around.empty()) return cut;
  const auto& [low, high] = around.back().room;
  // What lies outside the loops has no bounds of its own, so the room stays that of the clip
  // around it.
  if (isInverted) {
    cut.room = {low, high};
    return cut;
  }
  const auto& [from, to] = cut.room;
  // If the two boxes don't meet, a minimum ends up above its maximum.
  cut.room = {{std::max(from.x, low.x), std::max(from.y, low.y)}, {std::min(to.x, high.x), std::min(to.y, high.y)}};
  return cut;
}

bool isLevelBox(std::span<const OdGePoint2dArray> loops) {
  if (loops.size() != 1 || loops[0].size() != 4) return false;
  const OdGePoint2dArray& p = loops[0];
  const auto same = [](double a, double b) { return std::abs(a - b) < 1e-3; };
  // The first side may be upright or level, hence two cases. A rotated rectangle fits neither.
  return (same(p[0].x, p[1].x) && same(p[1].y, p[2].y) && same(p[2].x, p[3].x) && same(p[3].y, p[0].y)) ||
         (same(p[0].y, p[1].y) && same(p[1].x, p[2].x) && same(p[2].y, p[3].y) && same(p[3].x, p[0].x));
}

bool holds(const OdGeExtents2d& room, std::span<const OdGePoint2d> points, double margin) {
  const auto& [low, high] = room;
  return std::ranges::all_of(points, [&](const OdGePoint2d& p) {
    return p.x >= low.x - margin && p.y >= low.y - margin && p.x <= high.x + margin && p.y <= high.y + margin;
  });
}

std::vector<OdGePoint2dArray> linesWithin(const OdGeExtents2d& room, std::span<const OdGePoint2d> line, double margin) {
  if (!room.isValid()) return {};
  // The temporary clip leaves its own room unset, as piecesOf only reads the loops.
  return Cut{{outlineOf(room, margin)}}.piecesOf(line);
}

std::vector<OdGePoint2dArray> areasWithin(const OdGeExtents2d& room, std::span<const OdGePoint2dArray> loops,
                                          double margin) {
  std::vector<OdGePoint2dArray> parts;
  if (!room.isValid()) return parts;
  const OdGeClipBoundary2d box(outlineOf(room, margin));
  for (const OdGePoint2dArray& loop : loops)
    if (OdGePoint2dArray part; box.clipPolyline(loop, part) == eOk && !part.empty()) parts.push_back(std::move(part));
  return parts;
}
