#include "graphics/in_sight.h"

#include "core/memory_left.h"
#include "core/user_break.h"
#include "geometry/clip_boundary.h"

static constexpr size_t few = 32;    // corners, which are looked at faster one by one
static constexpr double unseen = 1;  // from the edge of a clip on, whatever the reader of a file makes of that

static OdGePoint2dArray cornersOf(const OdGeExtents2d& box) {
  const auto& [low, high] = box;
  return {low, {high.x, low.y}, high, {low.x, high.y}};
}

static OdGeExtents2d around(std::span<const OdGePoint2d> points, double reach) {
  OdGeExtents2d box;
  for (const OdGePoint2d& p : points) box.addPoint(p);
  const OdGeVector2d more(reach, reach);
  return {box.minPoint - more, box.maxPoint + more};
}

bool Cut::shows(const OdGePoint2d& point) const {
  const bool isIn = crowded ? crowded->hold(point)
                            : std::ranges::count_if(loops, [&](const auto& loop) { return isInside(loop, point); }) % 2;
  return isIn != isInverted;
}

std::optional<bool> Cut::shows(const OdGePoint2dArray& area) const {
  const SegmentParts whole{{0, 1}};
  for (size_t i = 0; i < area.size(); ++i)
    if (const auto seen = shownParts(area[i], area[(i + 1) % area.size()]); !seen.empty() && seen != whole)
      return std::nullopt;
  const auto liesWithin = [&](const OdGePoint2dArray& loop) { return !loop.empty() && isInside(area, loop[0]); };
  if (std::ranges::any_of(loops, liesWithin)) return std::nullopt;
  return shows(area[0]);
}

SegmentParts Cut::shownParts(const OdGePoint2d& from, const OdGePoint2d& to) const {
  const SegmentParts inside = crowded ? crowded->partsInside(from, to) : partsInside(loops, from, to);
  return isInverted ? othersThan(inside) : inside;
}

std::vector<OdGePoint2dArray> Cut::piecesOf(std::span<const OdGePoint2d> line) const {
  std::vector<OdGePoint2dArray> pieces;
  bool goesOn = false;
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    double seenTo = 0;
    for (const auto& [from, to] : shownParts(line[i], line[i + 1])) {
      if (from > 0 || !goesOn) pieces.push_back({lerp(line[i], line[i + 1], from)});
      pieces.back().push_back(lerp(line[i], line[i + 1], to));
      seenTo = to;
    }
    goesOn = seenTo == 1;
  }
  if (line.size() == 1 && shows(line[0])) pieces.push_back({line[0]});
  return pieces;
}

bool isLevelBox(std::span<const OdGePoint2dArray> loops) {
  if (loops.size() != 1 || loops[0].size() != 4) return false;
  const OdGePoint2dArray& p = loops[0];
  const auto same = [](double a, double b) { return std::abs(a - b) < 1e-3; };
  return (same(p[0].x, p[1].x) && same(p[1].y, p[2].y) && same(p[2].x, p[3].x) && same(p[3].y, p[0].y)) ||
         (same(p[0].y, p[1].y) && same(p[1].x, p[2].x) && same(p[2].y, p[3].y) && same(p[3].x, p[0].x));
}

static OdGeExtents2d around(std::span<const OdGePoint2dArray> loops) {
  OdGeExtents2d box;
  for (const OdGePoint2dArray& loop : loops) box.addExt(around(loop, 0));
  return box;
}

static OdGeExtents2d roomWithin(Cuts cuts, const OdGeExtents2d& box) {
  if (cuts.empty()) return box;
  const auto& [low, high] = cuts.back().room;
  return {{std::max(box.minPoint.x, low.x), std::max(box.minPoint.y, low.y)},
          {std::min(box.maxPoint.x, high.x), std::min(box.maxPoint.y, high.y)}};
}

Cut cutWithin(Cuts cuts, std::span<const OdGePoint2dArray> loops, bool isInverted) {
  const OdGeExtents2d room = isInverted && !cuts.empty() ? cuts.back().room : roomWithin(cuts, around(loops));
  size_t corners = 0;
  for (const OdGePoint2dArray& loop : loops) corners += loop.size();
  return {{loops.begin(), loops.end()},
          isInverted,
          room,
          !isInverted && isLevelBox(loops),
          corners > few ? std::make_shared<Outlines>(loops) : nullptr};
}

static bool holds(const OdGeExtents2d& room, const OdGeExtents2d& box) {
  return box.minPoint.x >= room.minPoint.x && box.minPoint.y >= room.minPoint.y && box.maxPoint.x <= room.maxPoint.x &&
         box.maxPoint.y <= room.maxPoint.y;
}

bool showsAll(Cuts cuts, std::span<const OdGePoint2d> points, double reach) {
  const OdGeExtents2d box = around(points, reach);
  return holds(cuts.back().room, box) &&
         std::ranges::all_of(cuts, [&](const Cut& cut) { return cut.isBox || cut.shows(cornersOf(box)) == true; });
}

static bool showsNothing(Cuts cuts, std::span<const OdGePoint2d> points, double reach) {
  const OdGePoint2dArray area = cornersOf(around(points, reach));
  return std::ranges::any_of(cuts, [&](const Cut& cut) { return !cut.isBox && cut.shows(area) == false; });
}

static constexpr double hair = 1e-3;  // the smallest step in a PDF file: nothing shows through gaps that are no wider

static bool isThin(const OdGePoint2dArray& area) {
  OdGeVector2d along;
  for (const OdGePoint2d& p : area)
    if (const OdGeVector2d way = p - area[0]; way.lengthSqrd() > along.lengthSqrd()) along = way;
  const double most = hair * std::sqrt(along.lengthSqrd());
  return std::ranges::all_of(area,
                             [&](const OdGePoint2d& p) { return std::abs(along.crossProduct(p - area[0])) <= most; });
}

// A point of a convex area, not right in the middle, where covers may meet.
static OdGePoint2d within(const OdGePoint2dArray& area) {
  OdGePoint2d middle;
  for (const OdGePoint2d& p : area) middle += p.asVector() / double(area.size());
  return lerp(middle, area[0], 0.1);
}

// None goes around a place that another goes around the other way: the triangles of each from its first corner all turn
// alike.
static bool turnAlike(std::span<const OdGePoint2dArray> loops) {
  bool left = false, right = false;
  for (const OdGePoint2dArray& loop : loops) {
    for (size_t i = 1; i + 1 < loop.size(); ++i) {
      const double turn = (loop[i] - loop[0]).crossProduct(loop[i + 1] - loop[0]);
      left |= turn > 0, right |= turn < 0;
    }
  }
  return !left || !right;
}

Covers::Cover::Cover(size_t step, Cuts around, std::span<const OdGePoint2dArray> loops, bool nonZero)
    : step(step), isNonZero(nonZero) {
  const auto addEdges = [this](std::span<const OdGePoint2dArray> outlines) {
    for (const OdGePoint2dArray& loop : outlines)
      for (size_t i = 0; i < loop.size(); ++i) edges.push_back({loop[i], loop[(i + 1) % loop.size()]});
  };
  addEdges(loops), ownEdges = edges.size();
  if (nonZero && turnAlike(loops))
    for (const OdGePoint2dArray& loop : loops) ends.push_back((ends.empty() ? 0 : ends.back()) + loop.size());
  const OdGeExtents2d box = ::around(loops);
  for (const Cut& cut : around) {
    if (cut.isBox ? ::holds(cut.room, box) : cut.shows(cornersOf(box)) == true) continue;
    addEdges(cut.loops), cuts.push_back(cut);
  }
  room = roomWithin(around, box);
  if (edges.size() <= few) return;
  std::vector<EdgeTree::Entry> entries;
  for (const auto& edge : edges) entries.push_back({::around(edge, 0), int(entries.size())});
  tree.emplace(std::move(entries)), outlines.emplace(loops);
}

template <class Found>
void Covers::Cover::visit(const OdGeExtents2d& box, const Found& found) const {
  if (tree) return tree->visit(box, found);
  for (size_t i = 0; i < edges.size(); ++i) found(int(i));
}

static int turnAround(const OdGePoint2d& p, const std::array<OdGePoint2d, 2>& edge) {
  return turnAround(p, edge[0], edge[1]);
}

bool Covers::Cover::holds(const OdGePoint2d& p) const {
  int turns = outlines ? outlines->turnsAround(p) : 0;
  for (size_t i = 0; !outlines && i < ownEdges; ++i) turns += turnAround(p, edges[i]);
  return (isNonZero ? turns : turns % 2) && std::ranges::all_of(cuts, [&](const Cut& cut) { return cut.shows(p); });
}

// The first and the end of those that tell how far it is covered: one outline around it is enough. The pieces of a wide
// line all cross in the midst of a narrow bend.
std::pair<size_t, size_t> Covers::Cover::edgesAround(const OdGePoint2d& p) const {
  std::pair<size_t, size_t> found{0, ownEdges};
  if (ends.size() < 2) return found;
  OdGeExtents2d beside{p, {std::numeric_limits<double>::infinity(), p.y}};
  visit(beside, [&](int i) {
    if (!beside.isValid() || size_t(i) >= ownEdges || !turnAround(p, edges[size_t(i)])) return;
    const auto end = std::ranges::upper_bound(ends, size_t(i));
    const size_t first = end == ends.begin() ? 0 : end[-1];
    int turns = 0;
    for (size_t k = first; k < *end; ++k) turns += turnAround(p, edges[k]);
    if (turns) found = {first, *end}, beside = {};  // which ends the search
  });
  return found;
}

bool Covers::Cover::splitAlong(size_t edge, const OdGePoint2dArray& part, std::vector<OdGePoint2dArray>& pieces) const {
  const auto& [from, to] = edges[edge];
  const OdGeVector2d way = to - from;
  const double least = hair * std::sqrt(way.lengthSqrd());
  double left = 0, right = 0;  // how far it reaches there
  for (const OdGePoint2d& p : part) {
    const double side = way.crossProduct(p - from);
    left = std::max(left, side), right = std::max(right, -side);
  }
  if (left <= least || right <= least || partsInside({&part, 1}, from, to).empty()) return false;
  OdGePoint2dArray one, other;
  for (size_t k = 0; k < part.size(); ++k) {
    const OdGePoint2d &p = part[k], &q = part[(k + 1) % part.size()];
    const double a = way.crossProduct(p - from), b = way.crossProduct(q - from);
    if (a >= 0) one.push_back(p);
    if (a <= 0) other.push_back(p);
    if (a * b < 0) one.push_back(lerp(p, q, a / (a - b))), other.push_back(one.back());
  }
  if (isThin(one) || isThin(other)) return false;  // too long an edge to tell its sides apart
  pieces.push_back(std::move(one)), pieces.push_back(std::move(other));
  return true;
}

// Along an edge that goes through it. Where there is none, all of it lies inside or outside.
bool Covers::Cover::split(const OdGePoint2dArray& part, std::vector<OdGePoint2dArray>& pieces) const {
  OdGeExtents2d box = around(part, 0);
  const auto [first, end] = edgesAround(within(part));
  visit(box, [&](int i) {
    if (size_t(i) < ownEdges && (size_t(i) < first || size_t(i) >= end)) return;
    if (box.isValid() && splitAlong(size_t(i), part, pieces)) box = {};  // which ends the search
  });
  return !box.isValid();
}

// Whether that can be done. Of a great many long edges most pass a place by: one in a thousand soon finds some that go
// through it.
bool Covers::Cover::isSplit(const OdGePoint2dArray& part) const {
  std::vector<OdGePoint2dArray> pieces;
  constexpr size_t step = 1000;
  for (size_t i = step / 2; ends.size() < 2 && i < ownEdges; i += step)
    if (splitAlong(i, part, pieces)) return true;
  return split(part, pieces);
}

// What a page takes of areas. Some are too large for any part to be found.
static std::vector<OdGePoint2dArray> partsOnPage(Cuts cuts, std::span<const OdGePoint2dArray> loops) {
  std::vector<OdGePoint2dArray> parts;
  const OdGeExtents2d& room = cuts.back().room;
  if (!room.isValid()) return parts;
  const OdGeClipBoundary2d box(cornersOf(around(std::array{room.minPoint, room.maxPoint}, unseen)));
  for (const OdGePoint2dArray& loop : loops)
    if (OdGePoint2dArray part; box.clipPolyline(loop, part) == eOk && !part.empty()) parts.push_back(std::move(part));
  return parts;
}

void Covers::add(size_t step, Cuts cuts, std::span<const OdGePoint2dArray> loops, bool nonZero) {
  if (Cover cover(step, cuts, partsOnPage(cuts, loops), nonZero); cover.room.isValid())
    covers_.push_back(std::move(cover));
}

// Boxes along each cover: thousands of long or hollow ones may lie around a place.
void Covers::begin() {
  constexpr double small = 10;  // points
  std::vector<EdgeTree::Entry> entries;
  WantedMemory wanted(1);
  for (const Cover& cover : covers_) {
    wanted.goOn();
    std::vector<OdGeExtents2d> boxes{cover.room};
    while (!boxes.empty() && !isEscTyped()) {
      const auto [low, high] = boxes.back();
      boxes.pop_back();
      const OdGePoint2dArray corners = cornersOf({low, high});
      const OdGePoint2d middle = lerp(low, high, 0.5);
      const double width = high.x - low.x, height = high.y - low.y;
      const bool isCut = cover.isSplit(corners);
      if (isCut && width > std::max(height, small))
        boxes.push_back({low, {middle.x, high.y}}), boxes.push_back({{middle.x, low.y}, high});
      else if (isCut && height > small)
        boxes.push_back({low, {high.x, middle.y}}), boxes.push_back({{low.x, middle.y}, high});
      else if (isCut || cover.holds(within(corners)))
        entries.push_back({{low, high}, int(&cover - &covers_[0])});
    }
  }
  tree_ = EdgeTree(std::move(entries)), step_ = 0;
}

bool Covers::touch(std::span<const OdGePoint2d> points, double reach) const {
  bool isTouched = false;
  OdGeExtents2d box = around(points, reach);
  tree_.visit(box, [&](int i) {
    if (covers_[size_t(i)].step > step_) isTouched = true, box = {};  // which ends the search
  });
  return isTouched;
}

const Covers::Cover* Covers::above(const OdGePoint2d& point) const {
  const Cover* found = nullptr;
  if (isEscTyped()) return found;  // nobody will see the page
  OdGeExtents2d place{point, point};
  tree_.visit(place, [&](int i) {
    const Cover& cover = covers_[size_t(i)];
    if (cover.step > step_ && !found && cover.holds(point)) found = &cover, place = {};
  });
  return found;
}

bool Covers::hide(Cuts cuts, const OdGePoint2dArray& area) const {
  if (isThin(area)) return false;
  const OdGePoint2d middle = within(area);
  const auto showsMiddle = [&](const Cut& cut) { return cut.shows(middle); };
  if (isInside(area, middle) && std::ranges::all_of(cuts, showsMiddle) && !above(middle)) return false;  // mostly
  const Cover shown(step_, cuts, {&area, 1}, true);
  std::vector<OdGePoint2dArray> parts{cornersOf(shown.room)};
  while (!parts.empty()) {
    const OdGePoint2dArray part = std::move(parts.back());
    parts.pop_back();
    if (isThin(part)) continue;
    const OdGePoint2d place = within(part);
    const Cover* cover = shown.holds(place) ? above(place) : &shown;
    if (!cover) return false;
    cover->split(part, parts);
  }
  return true;
}

static OdGePoint2dArray strip(const OdGePoint2d& from, const OdGePoint2d& to, double reach) {
  const OdGeVector2d along = from == to ? OdGeVector2d(reach, 0) : (to - from).normal() * reach,
                     beside = along.perpVector();
  return {from - along - beside, to + along - beside, to + along + beside, from - along + beside};
}

std::vector<OdGePoint2dArray> lineInSight(Cuts cuts, std::span<const OdGePoint2d> line, double reach,
                                          const Covers& above) {
  const double margin = reach + unseen;
  const OdGeExtents2d& room = cuts.back().room;
  if (!room.isValid()) return {};
  const Cut box{{cornersOf(around(std::array{room.minPoint, room.maxPoint}, margin))}, false};
  std::vector<OdGePoint2dArray> seen;
  for (const OdGePoint2dArray& piece : box.piecesOf(line)) {
    bool goesOn = false;
    for (size_t i = 0; i == 0 || i + 1 < piece.size(); ++i) {
      const std::span<const OdGePoint2d> segment = std::span(piece).subspan(i, std::min<size_t>(piece.size(), 2));
      if (showsNothing(cuts, segment, margin) || above.hide(cuts, strip(segment.front(), segment.back(), reach))) {
        goesOn = false;
        continue;
      }
      if (!std::exchange(goesOn, true)) seen.push_back({segment[0]});
      if (segment.size() > 1) seen.back().push_back(segment[1]);
    }
  }
  return seen;
}

std::vector<OdGePoint2dArray> areasInSight(Cuts cuts, std::span<const OdGePoint2dArray> loops, const Covers& above) {
  std::vector<OdGePoint2dArray> seen = partsOnPage(cuts, loops);
  std::erase_if(seen, [&](const auto& part) { return showsNothing(cuts, part, unseen) || above.hide(cuts, part); });
  return seen;
}

// Both run from zero to one.
static SegmentParts unitedParts(SegmentParts parts) {
  std::ranges::sort(parts);
  SegmentParts united;
  for (const auto& [from, to] : parts) {
    if (united.empty() || united.back().second < from)
      united.emplace_back(from, to);
    else
      united.back().second = std::max(united.back().second, to);
  }
  return united;
}

PixelRuns pixelsInSight(Cuts cuts, const Pixels& picture, OdGePoint2d origin, OdGeVector2d u, OdGeVector2d v) {
  const double width = picture.width, height = picture.height, area = u.crossProduct(v);
  const auto place = [&](double x, double y) { return origin + u * x + v * (1 - y / height); };
  const auto pixelAt = [&](const OdGePoint2d& p) {
    const OdGeVector2d from = p - origin;
    return OdGePoint2d(from.crossProduct(v) / area * width, (1 - u.crossProduct(from) / area) * height);
  };
  std::vector<SegmentParts> rows(size_t(picture.height), SegmentParts{{0, 1}});
  for (const Cut& cut : cuts) {
    if (cut.shows({place(0, 0), place(1, 0), place(1, height), place(0, height)}) == true) continue;
    std::vector<SegmentParts> parts(rows.size());
    for (size_t y = 0; y < rows.size(); ++y)
      parts[y] = cut.shownParts(place(0, double(y) + 0.5), place(1, double(y) + 0.5));
    // Whatever an edge touches shows, too: a window may be smaller than a pixel.
    for (const OdGePoint2dArray& loop : cut.loops) {
      for (size_t i = 0; i < loop.size(); ++i) {
        const OdGePoint2d a = pixelAt(loop[i]), b = pixelAt(loop[(i + 1) % loop.size()]);
        const double top = std::min(a.y, b.y), bottom = std::max(a.y, b.y);
        const auto xAt = [&](double y) {
          return a.y == b.y ? a.x : lerp(a, b, (std::clamp(y, top, bottom) - a.y) / (b.y - a.y)).x;
        };
        for (double y = std::max(std::floor(top) - 1, 0.0); y < std::min(bottom + 1, height); ++y) {
          const auto [left, right] = a.y == b.y ? std::minmax({a.x, b.x}) : std::minmax({xAt(y - 1), xAt(y + 2)});
          if (right + 1 > 0 && left - 1 < width)
            parts[size_t(y)].emplace_back(std::max(left - 1, 0.0) / width, std::min(right + 1, width) / width);
        }
      }
    }
    for (size_t y = 0; y < rows.size(); ++y) rows[y] = commonParts(rows[y], unitedParts(std::move(parts[y])));
  }
  PixelRuns runs;
  for (size_t y = 0; y < rows.size(); ++y) {
    for (const auto& [from, to] : rows[y]) {
      constexpr double rounding = 1e-6;
      const int left = int(from * width + rounding), right = int(std::ceil(to * width - rounding));
      if (!runs.empty() && runs.back().row == int(y) && runs.back().to >= left)
        runs.back().to = std::max(runs.back().to, right);
      else if (left < right)
        runs.push_back({int(y), left, right});
    }
  }
  return runs;
}

bool isWhole(const Pixels& picture, const PixelRuns& seen) {
  const auto isRow = [&](const PixelRun& run) { return run.from == 0 && run.to == picture.width; };
  return seen.size() == size_t(picture.height) && std::ranges::all_of(seen, isRow);
}

Pixels pixelsOf(const Pixels& picture, const PixelRuns& seen) {
  Pixels left(picture.width, picture.height);
  if (seen.empty()) return left;
  const auto rowAt = [&](int y) { return left.argb.begin() + ptrdiff_t(y) * left.width; };
  int row = -1, reached = 0;
  const auto fillUp = [&](int to) { std::fill(rowAt(row) + reached, rowAt(row) + to, *(rowAt(row) + reached - 1)); };
  for (const PixelRun& run : seen) {
    const auto from = picture.argb.begin() + ptrdiff_t(run.row) * picture.width;
    if (run.row != row) {
      if (row >= 0) fillUp(left.width);
      for (int y = row + 1; row >= 0 && y < run.row; ++y) std::copy_n(rowAt(row), left.width, rowAt(y));
      row = run.row, reached = 0;
      std::fill_n(rowAt(row), run.from, from[run.from]);
    } else {
      fillUp(run.from);
    }
    std::copy(from + run.from, from + run.to, rowAt(row) + run.from);
    reached = run.to;
  }
  fillUp(left.width);
  for (int y = row + 1; y < left.height; ++y) std::copy_n(rowAt(row), left.width, rowAt(y));
  for (int y = 0; y < seen[0].row; ++y) std::copy_n(rowAt(seen[0].row), left.width, rowAt(y));
  return left;
}
