#include "mline/edited_multiline.h"

#include "database/styles/mline_style.h"
#include "geometry/linear3d.h"
#include "geometry/tolerances.h"

static constexpr double unbounded = 1e300;

EditedMultiline::EditedMultiline(const OdDbMline& line)
    : line_(cloneOf(line)), same_(pointToleranceAt(line.vertexAt(0))) {
  measure(axis_, kAxis);
  OdArray<OdMLSegment> first;
  if (line.getParametersAt(0, first) == eOk) elements_.resize(first.size());
  for (int element = 0; element < elements(); ++element) {
    measure(elements_[size_t(element)], element);
    readDrawn(elements_[size_t(element)], element);
  }
}

double EditedMultiline::length(const Path& path, int segment) const {
  return path.distance[size_t(segment) + 1] - path.distance[size_t(segment)];
}

void EditedMultiline::measure(Path& path, int element) const {
  path.points.clear();
  path.distance = {0};
  const int count = line_->numVertices();
  for (int vertex = 0; vertex < count; ++vertex) {
    OdArray<OdMLSegment> elements;
    if (element != kAxis) line_->getParametersAt(vertex, elements);
    const bool isThere = element != kAxis && size_t(element) < elements.size() && !elements[element].params.isEmpty();
    const double offset = isThere ? elements[element].params[0] : 0;
    path.points.append(line_->vertexAt(vertex) + line_->miterAt(vertex) * offset);
  }
  // In tight bends, inner segments may have zero length.
  for (int i = 0; i < segments(); ++i) {
    const OdGeVector3d edge = path.points[size_t(i + 1) % path.points.size()] - path.points[size_t(i)];
    path.distance.push_back(path.distance.back() + std::max(edge.dotProduct(line_->axisAt(i)), 0.0));
  }
}

void EditedMultiline::readDrawn(Path& path, int element) const {
  for (int vertex = 0; vertex < line_->numVertices(); ++vertex) {
    OdArray<OdMLSegment> elements;
    line_->getParametersAt(vertex, elements);
    if (size_t(element) >= elements.size()) continue;
    const OdGeDoubleArray& breaks = elements[element].params;
    const double start = path.distance[size_t(vertex)];
    const auto add = [&](double from, double to) {
      if (!path.drawn.empty() && from <= path.drawn.back().to + same_) {
        path.drawn.back().to = std::max(path.drawn.back().to, to);
      } else if (to > from) {
        path.drawn.push_back({from, to});
      }
    };
    if (vertex == segments()) {
      if (breaks.size() > 2) add(start, start + breaks.last());
      continue;
    }
    for (size_t i = 1; i < breaks.size(); i += 2) {
      add(start + breaks[i], i + 1 < breaks.size() ? start + breaks[i + 1] : path.distance[size_t(vertex) + 1]);
    }
  }
}

void EditedMultiline::store(OdDbMline& line) {
  writeDrawn();
  if (axisChanged_) {
    line.setAxis(axis_.points);
    line.setSupressStartCaps(line_->supressStartCaps());
    line.setSupressEndCaps(line_->supressEndCaps());
  }
  for (int vertex = 0; vertex < line.numVertices(); ++vertex) {
    OdArray<OdMLSegment> elements;
    line_->getParametersAt(vertex, elements);
    line.setParametersAt(vertex, elements);
  }
}

void EditedMultiline::writeDrawn() {
  const int count = line_->numVertices();
  for (int vertex = 0; vertex < count; ++vertex) {
    OdArray<OdMLSegment> stored;
    line_->getParametersAt(vertex, stored);
    for (int element = 0; element < std::min(elements(), stored.length()); ++element) {
      const Path& path = elements_[size_t(element)];
      const double start = path.distance[size_t(vertex)];
      OdGeDoubleArray& breaks = stored[element].params;
      breaks.resize(1);
      if (vertex == segments()) {
        breaks.append(0.0);
        if (!path.drawn.empty() && path.drawn.back().to > start + same_) breaks.append(path.drawn.back().to - start);
        continue;
      }
      const double end = path.distance[size_t(vertex) + 1];
      for (const Span& span : path.drawn) {
        const double from = vertex || isClosed() ? std::max(span.from, start) : span.from, to = std::min(span.to, end);
        if (to - from <= same_) continue;
        breaks.append(std::abs(from - start) < same_ ? 0 : from - start);
        if (to < end - same_) breaks.append(to - start);
      }
    }
    line_->setParametersAt(vertex, stored);
  }
}

// ---- Positions

double EditedMultiline::distanceAlong(int element, const Place& place) const {
  const Path& its = path(element);
  const size_t segment = size_t(place.segment);
  return its.distance[segment] + (place.point - its.points[segment]).dotProduct(line_->axisAt(place.segment));
}

Place EditedMultiline::axisEnd(bool last) const {
  return last ? Place{segments() - 1, axis_.points.last()} : Place{0, axis_.points[0]};
}

Place EditedMultiline::nearest(int element, const OdGePoint3d& point) const {
  const Path& its = path(element);
  Place found;
  double least = INFINITY;
  // Positions beyond the ends are used only if nothing else is as near.
  for (const bool beyond : {false, true}) {
    if (beyond && isClosed()) break;
    for (int i = 0; i < segments(); ++i) {
      const OdGeVector3d& along = line_->axisAt(i);
      double distance = (point - its.points[size_t(i)]).dotProduct(along);
      if (!beyond || i > 0) distance = std::max(distance, 0.0);
      if (!beyond || i + 1 < segments()) distance = std::min(distance, length(its, i));
      const OdGePoint3d candidate = its.points[size_t(i)] + along * distance;
      if (candidate.distanceTo(point) >= least - same_) continue;
      least = candidate.distanceTo(point);
      found = {i, candidate};
    }
  }
  return found;
}

int EditedMultiline::nearestElement(const OdGePoint3d& point) const {
  int found = 0;
  double least = INFINITY;
  for (int element = 0; element < elements(); ++element) {
    const double distance = nearest(element, point).point.distanceTo(point);
    if (distance < least - same_) {
      found = element;
      least = distance;
    }
  }
  return found;
}

std::optional<Crossing> EditedMultiline::crossing(int element, const Place& near, const EditedMultiline& other,
                                                  int otherElement, const Place& otherNear, bool extendsOther) const {
  const Path &its = path(element), &others = other.path(otherElement);
  const double here = distanceAlong(element, near), there = other.distanceAlong(otherElement, otherNear);
  const auto holds = [](const EditedMultiline& line, const Path& path, int segment, const OdGePoint3d& point,
                        bool extends) {
    const double at = (point - path.points[size_t(segment)]).dotProduct(line.line_->axisAt(segment));
    const bool goesOn = extends && !line.isClosed();
    return ((goesOn && segment == 0) || at > -line.same_) &&
           ((goesOn && segment + 1 == line.segments()) || at < line.length(path, segment) + line.same_);
  };
  std::optional<Crossing> found;
  double least = INFINITY;
  for (int i = 0; i < segments(); ++i) {
    for (int j = 0; j < other.segments(); ++j) {
      const int apart = std::abs(i - j);
      if (this == &other && (apart < 2 || (isClosed() && apart == segments() - 1))) continue;
      OdGePoint3d point;
      if (!OdGeLine3d(its.points[size_t(i)], line_->axisAt(i))
               .intersectWith(OdGeLine3d(others.points[size_t(j)], other.line_->axisAt(j)), point,
                              toleranceAt(near.point)) ||
          !holds(*this, its, i, point, true) || !holds(other, others, j, point, extendsOther)) {
        continue;
      }
      const Crossing candidate{{i, point}, {j, point}};
      const double away = std::abs(distanceAlong(element, candidate.here) - here) +
                          std::abs(other.distanceAlong(otherElement, candidate.there) - there);
      if (away < least - same_) {
        found = candidate;
        least = away;
      }
    }
  }
  return found;
}

// ---- Visible parts

void EditedMultiline::cut(int element, const Place& first, const Place& second) {
  Path& its = elements_[size_t(element)];
  double from = distanceAlong(element, first), to = distanceAlong(element, second);
  if (from > to) std::swap(from, to);
  if (to - from <= same_) return;  // a gap of zero length
  const auto remove = [&](double from, double to) {
    std::vector<Span> left;
    for (const Span& span : its.drawn) {
      if (from > span.from + same_) left.push_back({span.from, std::min(span.to, from)});
      if (to < span.to - same_) left.push_back({std::max(span.from, to), span.to});
    }
    its.drawn = left;
  };
  const int last = segments() - 1;
  // On closed multilines, a gap between the first and the last segment extends across the start.
  if (isClosed() && std::min(first.segment, second.segment) == 0 && std::max(first.segment, second.segment) == last) {
    remove(-unbounded, from);
    remove(to, unbounded);
  } else {
    remove(from, to);
  }
}

void EditedMultiline::weld(int element, const Place& first, const Place& second) {
  std::vector<Span>& drawn = elements_[size_t(element)].drawn;
  double from = distanceAlong(element, first), to = distanceAlong(element, second);
  if (from > to) std::swap(from, to);
  const int last = segments() - 1;
  if (isClosed() && std::min(first.segment, second.segment) == 0 && std::max(first.segment, second.segment) == last) {
    drawn.push_back({0, from});
    drawn.push_back({to, elements_[size_t(element)].distance.back()});
  } else if (to - from > same_) {
    drawn.push_back({from, to});
  }
  std::sort(drawn.begin(), drawn.end(), [](const Span& a, const Span& b) { return a.from < b.from; });
  std::vector<Span> joined;
  for (const Span& span : drawn) {
    if (!joined.empty() && span.from <= joined.back().to + same_) {
      joined.back().to = std::max(joined.back().to, span.to);
    } else {
      joined.push_back(span);
    }
  }
  drawn = joined;
}

// ---- The axis

// Replaces the axis. sources[i] is the old segment that contains new segment i, or -1 if it is new and fully visible.
void EditedMultiline::setAxis(const OdGePoint3dArray& points, const std::vector<int>& sources) {
  struct Piece {
    int segment;
    OdGePoint3d from, to;
    bool fromStart, toEnd;  // extends to the start or end of the segment, even if that moves
  };
  std::vector<std::vector<Piece>> pieces(elements_.size());
  for (size_t element = 0; element < elements_.size(); ++element) {
    const Path& its = elements_[element];
    for (size_t segment = 0; segment < sources.size(); ++segment) {
      if (sources[segment] < 0) continue;
      const int source = sources[segment];
      const double start = its.distance[size_t(source)], end = its.distance[size_t(source) + 1];
      const OdGePoint3d& origin = its.points[size_t(source)];
      const OdGeVector3d& along = line_->axisAt(source);
      for (const Span& span : its.drawn) {
        // Only the ends of the whole multiline may extend beyond their segment.
        const bool isFirst = !isClosed() && segment == 0 && (source == 0 || span.from == -unbounded);
        const bool isLast =
            !isClosed() && segment + 1 == sources.size() && (source + 1 == segments() || span.to == unbounded);
        const double from = isFirst ? span.from : std::max(span.from, start);
        const double to = isLast ? span.to : std::min(span.to, end);
        if (to - from <= same_) continue;
        const bool fromStart = std::abs(from - start) <= same_ && (segment == 0 || sources[segment - 1] != source);
        const bool toEnd =
            std::abs(to - end) <= same_ && (segment + 1 == sources.size() || sources[segment + 1] != source);
        pieces[element].push_back(
            {int(segment), origin + along * (from - start), origin + along * (to - start), fromStart, toEnd});
      }
    }
  }

  const bool isClosed = line_->closedMline();
  axisChanged_ = true;
  line_->setAxis(points);
  measure(axis_, kAxis);
  for (int element = 0; element < elements(); ++element) {
    Path& its = elements_[size_t(element)];
    measure(its, element);
    its.drawn.clear();
    for (size_t segment = 0; segment < sources.size(); ++segment) {
      if (sources[segment] < 0) its.drawn.push_back({its.distance[segment], its.distance[segment + 1]});
    }
    for (const Piece& piece : pieces[size_t(element)]) {
      double from = distanceAlong(element, {piece.segment, piece.from});
      double to = distanceAlong(element, {piece.segment, piece.to});
      const double start = its.distance[size_t(piece.segment)], end = its.distance[size_t(piece.segment) + 1];
      if (piece.fromStart || ((piece.segment || isClosed) && from < start)) from = start;
      if (piece.toEnd || ((piece.segment + 1 < segments() || isClosed) && to > end)) to = end;
      if (to - from > same_) its.drawn.push_back({from, to});
    }
    weld(element, {0, its.points[0]}, {0, its.points[0]});  // merges adjacent parts
  }
}

bool EditedMultiline::addVertex(const OdGePoint3d& point) {
  const Place place = nearest(kAxis, point);
  const OdGePoint3dArray& old = axis_.points;
  OdGePoint3dArray points;
  std::vector<int> sources;
  for (int i = 0; i < old.length(); ++i) {
    if (isSamePlace(old[size_t(i)], place.point)) return false;
    points.append(old[size_t(i)]);
    if (i < segments()) sources.push_back(i);
    if (i != place.segment) continue;
    points.append(place.point);
    sources.push_back(i);
  }
  setAxis(points, sources);
  return true;
}

bool EditedMultiline::deleteVertex(const OdGePoint3d& point) {
  const OdGePoint3dArray& old = axis_.points;
  const int count = old.length();
  if (count < (isClosed() ? 4 : 3)) return false;
  int vertex = 0;
  for (int i = 1; i < count; ++i) {
    if (old[size_t(i)].distanceTo(point) < old[size_t(vertex)].distanceTo(point) - same_) vertex = i;
  }
  OdGePoint3dArray points;
  std::vector<int> sources;
  for (int i = 0; i < count; ++i) {
    if (i == vertex) continue;
    points.append(old[size_t(i)]);
    const bool loses = (i + 1) % count == vertex;
    if (i < segments() && !(loses && !isClosed() && vertex == count - 1)) sources.push_back(loses ? -1 : i);
  }
  setAxis(points, sources);
  return true;
}

std::optional<int> EditedMultiline::endAxisAt(const Place& place, bool keepAfter) {
  const OdGePoint3dArray old = axis_.points;
  OdGePoint3dArray points;
  std::vector<int> sources;
  for (int i = 0; i < segments(); ++i) {
    if (keepAfter ? i < place.segment : i > place.segment) continue;
    OdGePoint3d start = old[size_t(i)], end = old[size_t(i) + 1];
    if (i == place.segment) (keepAfter ? start : end) = place.point;
    if (isSamePlace(start, end)) continue;
    if (points.isEmpty()) points.append(start);
    points.append(end);
    sources.push_back(i);
  }
  if (sources.empty()) return {};
  // Elements that reached the old end of the segment may extend beyond it.
  for (Path& its : elements_) {
    const int source = keepAfter ? sources.front() : sources.back();
    const double start = its.distance[size_t(source)], end = its.distance[size_t(source) + 1];
    std::vector<Span> kept;
    for (Span span : its.drawn) {
      if (keepAfter ? span.to <= start + same_ : span.from >= end - same_) continue;
      if (keepAfter && span.from <= start + same_) span.from = -unbounded;
      if (!keepAfter && span.to >= end - same_) span.to = unbounded;
      kept.push_back(span);
    }
    its.drawn = kept;
  }
  setAxis(points, sources);
  const auto style = open<OdDbMlineStyle>(line_->style());
  const bool startCaps = style && (style->startSquareCap() || style->startRoundCap() || style->startInnerArcs());
  const bool endCaps = style && (style->endSquareCap() || style->endRoundCap() || style->endInnerArcs());
  if (keepAfter && startCaps) line_->setSupressStartCaps(true);
  if (!keepAfter && endCaps) line_->setSupressEndCaps(true);
  return sources.front();
}

void EditedMultiline::endAt(int element, const Place& place, bool keepAfter) {
  Path& its = elements_[size_t(element)];
  const double at = distanceAlong(element, place);
  std::vector<Span> kept;
  for (Span span : its.drawn) {
    (keepAfter ? span.from : span.to) = keepAfter ? std::max(span.from, at) : std::min(span.to, at);
    if (span.to - span.from > same_) kept.push_back(span);
  }
  its.drawn = kept;
}

void EditedMultiline::endAtAxis(int element, bool keepAfter) {
  const OdGePoint3dArray& points = elements_[size_t(element)].points;
  endAt(element, keepAfter ? Place{0, points[0]} : Place{segments() - 1, points.last()}, keepAfter);
}
