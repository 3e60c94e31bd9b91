#include "annotation/renumbered_segment.h"

namespace {

using Ref = OdDbOsnapPointRef;
using Segments = std::vector<PathSegment>;
constexpr OdGeTol within(1e-6);

bool isClosed(const Segments& segments) { return segments.back().end.isEqualTo(segments.front().start); }

bool isOn(const PathSegment& segment, const OdGePoint3d& point) {
  return segment.pointAt(segment.nearest(point, {}, false, false)).isEqualTo(point, within);
}

bool runsBackwards(const PathSegment& before, const PathSegment& now) {
  const double at = before.nearest(now.pointAt(0.5), {}, true, true);
  return before.derivativeAt(at, 1).dotProduct(now.derivativeAt(0.5, 1)) < 0;
}

Ref::OsnapType turned(Ref::OsnapType type) {
  return type == Ref::kStart ? Ref::kEnd : type == Ref::kEnd ? Ref::kStart : type;
}

// References to clockwise arcs have their ends exchanged.
Ref::OsnapType inOrder(Ref::OsnapType type, const PathSegment& segment) {
  return segment.isArc() && segment.bulge < 0 ? turned(type) : type;
}

// The same segments in another order: turned round, or beginning elsewhere.
int reordered(const Segments& before, const Segments& now, int segment) {
  const int count = int(before.size());
  OdGeVector3d moved;  // on the whole; most changes need no closer look
  if (!isClosed(before)) moved = now.back().end - before.back().end;
  for (size_t i = 0; i < before.size(); ++i) moved += now[i].start - before[i].start;
  if (moved.length() > 1e-6 * count) return -1;
  const auto isSame = [&](int old, int other) {
    const size_t i = size_t((old % count + count) % count), j = size_t((other % count + count) % count);
    return before[i].pointAt(0.5).isEqualTo(now[j].pointAt(0.5), within);
  };
  for (int found = 0; found < count; ++found) {
    if (!isSame(segment, found)) continue;
    for (const int step : {-1, 1}) {
      int i = 1;
      while (i < count && isSame(segment + i, found + step * i)) ++i;
      if (i == count) return found;
    }
  }
  return -1;
}

// What is left of it, or what it has become a part of. Rather a piece that has the point at one end.
int remaining(const PathSegment& old, const Segments& now, const OdGePoint3d& point) {
  int best = -1;
  double most = 0;
  for (int i = 0; i < int(now.size()); ++i) {
    const PathSegment& other = now[size_t(i)];
    if (!isOn(old, other.pointAt(0.5)) && !isOn(other, old.pointAt(0.5))) continue;
    const bool hasPoint = other.start.isEqualTo(point, within) || other.end.isEqualTo(point, within);
    const double value = other.length() + (hasPoint ? 1e100 : 0);
    if (value > most) best = i, most = value;
  }
  for (int i = 0; best < 0 && i < int(now.size()); ++i) {  // bent, but the vertex is still there
    const PathSegment& other = now[size_t(i)];
    if (other.start.isEqualTo(point, within) || other.end.isEqualTo(point, within)) best = i;
  }
  return best;
}

}  // namespace

std::optional<SamePlace> renumbered(const Segments& before, const Segments& now, int segment, Ref::OsnapType type,
                                    const OdGePoint3d& point) {
  if (segment >= int(before.size())) return {};
  const PathSegment& old = before[size_t(segment)];
  type = inOrder(type, old);
  const bool isEnd = type == Ref::kStart || type == Ref::kEnd;
  if (isEnd && !(type == Ref::kStart ? old.start : old.end).isEqualTo(point, within)) return {};
  if (before.size() == now.size() && isClosed(before) == isClosed(now)) {
    const int found = reordered(before, now, segment);
    if (found < 0) return {};
    const PathSegment& same = now[size_t(found)];
    return SamePlace{found, inOrder(runsBackwards(old, same) ? turned(type) : type, same)};
  }
  const int found = remaining(old, now, point);
  if (found < 0) return SamePlace{-1, type};
  const PathSegment& other = now[size_t(found)];
  if (isEnd && other.start.isEqualTo(point, within)) return SamePlace{found, inOrder(Ref::kStart, other)};
  if (isEnd && other.end.isEqualTo(point, within)) return SamePlace{found, inOrder(Ref::kEnd, other)};
  return SamePlace{found, inOrder(runsBackwards(old, other) ? turned(type) : type, other)};
}
