#include "entities/mline.h"

#include "core/translation.h"
#include "database/stored_values.h"
#include "database/styles/mline_style.h"
#include "entities/curve.h"
#include "entities/facts.h"
#include "entities/path_segment.h"
#include "entities/plane_image.h"
#include "geometry/arc3d.h"
#include "geometry/tolerances.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbMline, OdDbEntity, L"MLINE")

// ---- Axis and elements ----

OdResult OdDbMline::setStyle(OdDbObjectId id) {
  auto style = open<OdDbMlineStyle>(id);
  if (!style) return style.status();
  change(style_, id);
  rebuild();
  return eOk;
}

OdResult OdDbMline::setScale(double scale) {
  change(scale_, scale);
  rebuild();
  return eOk;
}

OdResult OdDbMline::setJustification(Justification justification) {
  change(justification_, justification);
  rebuild();
  return eOk;
}

OdResult OdDbMline::setNormal(const OdGeVector3d& normal) {
  OdGeVector3d unit;
  if (!unitNormal(normal, unit)) return eInvalidInput;
  change(normal_, unit);
  rebuild();
  return eOk;
}

OdResult OdDbMline::setClosedMline(bool closed) {
  if (closed_ == closed) return eOk;
  change(closed_, closed);
  std::vector<Vertex> before = vertices_;
  if (!before.empty()) before.back().elements.clear();  // breaks of the closing segment are lost
  follow(before);
  return eOk;
}

OdResult OdDbMline::appendSeg(const OdGePoint3d& point) {
  if (!vertices_.empty() && vertices_.back().position.isEqualTo(point)) return eInvalidInput;
  assertWriteEnabled();
  vertices_.push_back({point, {}, {}, {}});
  rebuild();
  return eOk;
}

OdResult OdDbMline::removeLastSeg(OdGePoint3d& removed) {
  if (vertices_.empty()) return eInvalidInput;
  assertWriteEnabled();
  removed = vertices_.back().position;
  vertices_.pop_back();
  if (!vertices_.empty()) vertices_.back().elements.clear();  // breaks of the removed segment are lost
  rebuild();
  return eOk;
}

void OdDbMline::setAxis(const OdGePoint3dArray& points) {
  assertWriteEnabled();
  vertices_.assign(points.size(), Vertex(vertices_.front()));
  for (size_t i = 0; i < points.size(); ++i) vertices_[i].position = points[i];
  follow(std::vector<Vertex>(points.size()));
}

OdGePoint3d OdDbMline::vertexAt(int index) const {
  return index >= 0 && index < numVertices() ? vertices_[index].position : OdGePoint3d();
}

OdResult OdDbMline::moveVertexAt(int index, const OdGePoint3d& point) {
  if (index < 0 || index >= numVertices()) return eInvalidIndex;
  assertWriteEnabled();
  const std::vector<Vertex> before = vertices_;
  vertices_[index].position = point;
  follow(before);
  return eOk;
}

OdGeVector3d OdDbMline::axisAt(int index) const {
  return index >= 0 && index < numVertices() ? vertices_[index].axis : OdGeVector3d();
}

OdGeVector3d OdDbMline::miterAt(int index) const {
  return index >= 0 && index < numVertices() ? vertices_[index].miter : OdGeVector3d();
}

OdResult OdDbMline::getParametersAt(int index, OdArray<OdMLSegment>& elements) const {
  if (index < 0 || index >= numVertices()) return eInvalidIndex;
  elements = vertices_[index].elements;
  return eOk;
}

OdResult OdDbMline::setParametersAt(int index, const OdArray<OdMLSegment>& elements) {
  if (index < 0 || index >= numVertices()) return eInvalidIndex;
  change(vertices_[index].elements, elements);
  return eOk;
}

// For each vertex the direction to the next one (step 1) or previous one (step -1) at another position. Coincident
// vertices count as a single corner.
std::vector<OdGeVector3d> OdDbMline::directions(int step) const {
  const int count = numVertices(), rounds = closed_ ? 2 : 1;
  std::vector<OdGeVector3d> directions(vertices_.size());
  for (int done = 0; done < rounds * count; ++done) {
    const int index = step < 0 ? done % count : count - 1 - done % count, next = index + step;
    if (!closed_ && (next < 0 || next >= count)) continue;
    const size_t other = size_t((next + count) % count);
    const OdGePoint3d &from = vertices_[size_t(index)].position, &to = vertices_[other].position;
    directions[size_t(index)] = isSamePlace(to, from) ? directions[other] : (to - from).normal();
  }
  return directions;
}

static bool turnsBack(const OdGeVector3d& back, const OdGeVector3d& on) {
  return !back.isZeroLength() && back.isEqualTo(on, directionTolerance);
}

void OdDbMline::rebuild() {
  const std::vector<Vertex> before = vertices_;
  for (Vertex& vertex : vertices_) vertex.elements.clear();
  follow(before);
}

void OdDbMline::follow(const std::vector<Vertex>& before) {
  auto style = open<OdDbMlineStyle>(style_);
  const std::vector<OdGeVector3d> back = directions(-1), on = directions(1);
  for (size_t i = 0; i < vertices_.size(); ++i) rebuildVertex(vertices_[i], back[i], on[i], style.get());
  for (size_t i = 0; i < vertices_.size(); ++i) keepBreaks(i, before);
}

// Moves the breaks of a segment after its length has changed. They keep their distance from the end that didn't move.
// Where an end was cut off or extended, the change applies there, too.
void OdDbMline::keepBreaks(size_t index, const std::vector<Vertex>& before) {
  const size_t next = (index + 1) % vertices_.size();
  const Vertex &then = before[index], &thenNext = before[next], &nextNow = vertices_[next];
  Vertex& now = vertices_[index];
  const auto has = [](const Vertex& vertex, size_t e) {
    return e < vertex.elements.size() && !vertex.elements[e].params.isEmpty();
  };
  // Where an element starts at a vertex, measured along the segment.
  const auto passes = [](const Vertex& vertex, size_t e, const OdGeVector3d& axis) {
    return vertex.elements[e].params[0] * vertex.miter.dotProduct(axis);
  };
  const double length = (nextNow.position - now.position).dotProduct(now.axis);
  const double lengthThen = (thenNext.position - then.position).dotProduct(then.axis);
  const bool onlyStartMoved = !now.position.isEqualTo(then.position) && nextNow.position.isEqualTo(thenNext.position);
  if (then.elements.size() != now.elements.size()) return;
  for (size_t e = 0; e < now.elements.size(); ++e) {
    const OdGeDoubleArray& old = then.elements[e].params;
    OdGeDoubleArray& params = now.elements[e].params;
    now.elements[e].fill = then.elements[e].fill;
    if (old.size() < 2) {
      params.resize(old.size());
      continue;
    }
    if (next == 0 && !closed_) {
      for (size_t i = 2; i < old.size(); ++i) params.append(old[i]);
      continue;
    }
    if (!has(thenNext, e) || !has(nextNow, e)) continue;
    const double start = passes(now, e, now.axis), startThen = passes(then, e, then.axis);
    const double end = length + passes(nextNow, e, now.axis), endThen = lengthThen + passes(thenNext, e, then.axis);
    const double shift = startThen - start + (onlyStartMoved ? length - lengthThen : 0);
    const bool isCut = old.size() % 2;  // the element ends before the end of the segment
    double from = old[1], to = end - start - (isCut ? endThen - startThen - old.last() : 0);
    std::vector<double> breaks;
    bool isCutNow = isCut;
    for (size_t i = 2; i + 1 < old.size(); i += 2) {
      const double opens = old[i] + shift, closes = old[i + 1] + shift;
      if (closes <= from || opens >= to) continue;
      if (opens <= from) {
        from = closes;
      } else if (closes >= to) {
        to = opens;
        isCutNow = true;
      } else {
        breaks.insert(breaks.end(), {opens, closes});
      }
    }
    params[1] = from;
    for (double at : breaks) params.append(at);
    if (isCutNow) params.append(to);
  }
}

// Recalculates the miter of a vertex and where the elements cross it. The sharper the corner, the longer the miter
// offsets. Existing elements keep their distance from the axis even if the style has changed since; vertices without
// elements get those of the style.
void OdDbMline::rebuildVertex(Vertex& vertex, const OdGeVector3d& back, const OdGeVector3d& on,
                              const OdDbMlineStyle* style) {
  const auto steepness = [&] {
    const double across = vertex.miter.dotProduct(normal_.crossProduct(vertex.axis));
    return std::abs(across) > 1e-9 ? across : 1;
  };
  const double before = steepness();
  const bool first = !back.length(), last = !on.length();
  vertex.axis = !last ? on : !first ? -back : OdGeVector3d::kXAxis;
  vertex.miter = vertex.axis;
  if (first || last) {
    const double angle = !style ? OdaPI2 : first ? style->startAngle() : style->endAngle();
    vertex.miter.rotateBy(angle, normal_);
  } else {
    double turn = (-back).angleTo(vertex.axis, normal_);
    if (turn > OdaPI) turn -= Oda2PI;
    // A segment that turns back by 180° gets a square end, and the next one starts with its sides exchanged.
    vertex.miter.rotateBy(turnsBack(back, on) ? OdaPI2 : OdaPI2 - turn / 2, normal_);
  }
  for (OdMLSegment& element : vertex.elements)
    if (!element.params.isEmpty()) element = {{element.params[0] * before / steepness(), 0.0}, {}};
  if (!vertex.elements.empty() || !style || !style->numElements()) return;
  const int elements = style->numElements();  // sorted by descending offset
  const double zero = justification_ == kTop      ? style->elementAt(0).offset
                      : justification_ == kBottom ? style->elementAt(elements - 1).offset
                                                  : 0;
  for (int i = 0; i < elements; ++i) {
    const double offset = (style->elementAt(i).offset - zero) * scale_;
    vertex.elements.append(OdMLSegment{{offset / steepness(), 0.0}, OdGeDoubleArray()});
  }
}

// ---- Drawing ----

bool OdDbMline::hasElement(size_t vertex, size_t element) const {
  const auto& elements = vertices_[vertex].elements;
  return element < elements.size() && !elements[element].params.isEmpty();
}

OdGePoint3d OdDbMline::elementPoint(size_t vertex, size_t element) const {
  const Vertex& v = vertices_[vertex];
  return hasElement(vertex, element) ? v.position + v.miter * v.elements[element].params[0] : v.position;
}

std::vector<OdDbMline::Stroke> OdDbMline::strokes(const OdDbMlineStyle* style, bool withCaps) const {
  std::vector<Stroke> all;
  const size_t count = vertices_.size();
  const std::vector<OdGeVector3d> back = directions(-1), on = directions(1);
  for (size_t v = 0; v < count; ++v) {
    const bool last = v + 1 == count && !closed_;
    for (size_t e = 0; e < vertices_[v].elements.size(); ++e) {
      if (!hasElement(v, e)) continue;
      const OdGeDoubleArray& params = vertices_[v].elements[e].params;
      const OdGePoint3d start = elementPoint(v, e);
      const OdGeVector3d& along = vertices_[v].axis;
      if (last) {
        if (params.size() >= 3 && std::abs(params.last()) > pointToleranceAt(start)) {
          all.push_back({start, start + along * params.last(), 0, int(e)});
        }
        continue;
      }
      const size_t next = (v + 1) % count;
      if (!hasElement(next, e)) continue;
      OdGePoint3d end = elementPoint(next, e);
      const double length = (end - start).dotProduct(along);
      if (turnsBack(back[next], on[next])) end = start + along * length;
      for (size_t i = 1; i < params.size(); i += 2) {
        const double from = params[i], to = i + 1 < params.size() ? params[i + 1] : length;
        if (to - from <= pointToleranceAt(start)) continue;
        all.push_back({from == 0 ? start : start + along * from, to == length ? end : start + along * to, 0, int(e)});
      }
    }
    const bool joint = closed_ || (v > 0 && !last);
    const auto& elements = vertices_[v].elements;
    if (withCaps && style && style->showMiters() && joint && elements.size() > 1) {
      all.push_back({elementPoint(v, 0), elementPoint(v, elements.size() - 1), 0, -1});
    }
  }
  if (withCaps && style && !closed_ && count > 1) {
    if (!noStartCaps_) addCaps(*style, false, all);
    if (!noEndCaps_) addCaps(*style, true, all);
  }
  return all;
}

void OdDbMline::addCaps(const OdDbMlineStyle& style, bool atEnd, std::vector<Stroke>& all) const {
  const size_t vertex = atEnd ? vertices_.size() - 1 : 0, count = vertices_[vertex].elements.size();
  if (count < 2) return;
  // Round caps bulge outwards.
  const double bulge = atEnd == (scale_ > 0) ? -1 : 1;
  const auto connect = [&](size_t first, size_t second, double bend) {
    if (hasElement(vertex, first) && hasElement(vertex, second)) {
      all.push_back({elementPoint(vertex, first), elementPoint(vertex, second), bend, -1});
    }
  };
  if (atEnd ? style.endSquareCap() : style.startSquareCap()) connect(0, count - 1, 0);
  if (atEnd ? style.endRoundCap() : style.startRoundCap()) connect(0, count - 1, bulge);
  if (atEnd ? style.endInnerArcs() : style.startInnerArcs()) {
    for (size_t i = 1; i < count / 2; ++i) connect(i, count - 1 - i, bulge);
  }
}

int OdDbMline::element(const OdGePoint3d& point) const {
  const OdGeTol near(std::max(pointToleranceAt(point), OdGeContext::gTol.equalPoint()));
  for (const Stroke& stroke : strokes(nullptr, false)) {
    if (OdGeLineSeg3d(stroke.start, stroke.end).isOn(point, near)) return stroke.element;
  }
  return -1;
}

OdResult OdDbMline::getClosestPointTo(const OdGePoint3d& point, OdGePoint3d& closest, bool extend,
                                      bool excludeCaps) const {
  return getClosestPointTo(point, OdGeVector3d::kIdentity, closest, extend, excludeCaps);
}

OdResult OdDbMline::getClosestPointTo(const OdGePoint3d& point, const OdGeVector3d& direction, OdGePoint3d& closest,
                                      bool extend, bool excludeCaps) const {
  auto style = open<OdDbMlineStyle>(style_);
  const OdGeVector3d sight = direction.normal();
  double least = INFINITY;
  for (const Stroke& stroke : strokes(style.get(), !excludeCaps)) {
    const PathSegment segment{stroke.start, stroke.end, stroke.bulge, normal_};
    const bool open = extend && stroke.element >= 0 && !closed_;
    const OdGePoint3d found = segment.pointAt(segment.nearest(point, direction, open, open));
    const OdGeVector3d gap = found - point;
    const double distance = (gap - sight * gap.dotProduct(sight)).length();
    if (distance < least - 1e-12) {
      closest = found;
      least = distance;
    }
  }
  return std::isinf(least) ? eInvalidInput : eOk;
}

OdResult OdDbMline::subExplode(OdDbEntityArray& pieces) const {
  auto style = open<OdDbMlineStyle>(style_);
  const size_t before = pieces.size();
  for (const Stroke& stroke : strokes(style.get())) {
    const PathSegment segment{stroke.start, stroke.end, stroke.bulge, normal_};
    if (segment.isCoincident()) continue;
    std::unique_ptr<OdDbCurve> piece = OdDbCurve::fromGeCurve(*segment.curve(), normal_);
    piece->setPropertiesFrom(this);
    if (style && stroke.element >= 0 && stroke.element < style->numElements()) {
      const OdDbMlineStyle::Element& element = style->elementAt(stroke.element);
      if (!element.color.isByLayer()) piece->setColor(element.color);
      if (element.linetype) piece->setLinetype(element.linetype);
    }
    pieces.append(std::move(piece));
  }
  return pieces.size() > before ? eOk : eInvalidInput;
}

bool OdDbMline::subWorldDraw(OdGiWorldDraw* draw) const {
  auto style = open<OdDbMlineStyle>(style_);
  OdGiSubEntityTraits& traits = draw->subEntityTraits();
  const OdCmEntityColor color = traits.trueColor();
  const OdDbObjectId linetype = traits.lineType();
  const size_t elements = style ? size_t(style->numElements()) : 0;
  if (elements > 1 && style->filled() && vertices_.size() > 1 && hasElement(0, elements - 1)) {
    traits.setTrueColor(style->fillColor());
    OdGiArea area;
    const auto addCap = [&](OdGePoint3dArray& loop, size_t vertex, size_t from, size_t to, double bulge) {
      if (!hasElement(vertex, from) || !hasElement(vertex, to)) return;
      const PathSegment cap{elementPoint(vertex, from), elementPoint(vertex, to), bulge, normal_};
      if (cap.isCoincident()) return;
      const OdGeCircArc3d arc = cap.arc();
      OdGePoint3dArray points;
      arc.getSamplePoints(arc.startAng(), arc.endAng(),
                          std::max(draw->deviation(kOdGiMaxDevForCircle, arc.center()), 1e-6 * arc.radius()), points);
      loop.insert(loop.end(), points.begin(), points.end());
    };
    for (size_t e : {size_t(0), elements - 1}) {
      OdGePoint3dArray side;
      for (size_t v = 0; v < vertices_.size(); ++v) {
        if (hasElement(v, e)) side.append(elementPoint(v, e));
      }
      if (closed_ || area.loops.empty()) {
        area.loops.push_back(std::move(side));
      } else {
        OdGePoint3dArray& loop = area.loops[0];
        const double bulge = scale_ > 0 ? -1 : 1;  // like the caps
        if (style->endRoundCap() && !noEndCaps_) addCap(loop, vertices_.size() - 1, 0, e, bulge);
        loop.insert(loop.end(), side.rbegin(), side.rend());
        if (style->startRoundCap() && !noStartCaps_) addCap(loop, 0, e, 0, bulge);
      }
    }
    draw->geometry().area(area);
  }
  for (const Stroke& stroke : strokes(style.get())) {
    const bool own = stroke.element >= 0 && size_t(stroke.element) < elements;
    const OdDbMlineStyle::Element* element = own ? &style->elementAt(stroke.element) : nullptr;
    traits.setTrueColor(element && !element->color.isByLayer() ? element->color.entityColor() : color);
    traits.setLineType(element && element->linetype ? element->linetype : linetype);
    const PathSegment segment{stroke.start, stroke.end, stroke.bulge, normal_};
    if (!segment.isArc()) {
      draw->geometry().polyline(std::array{stroke.start, stroke.end}, &normal_);
      continue;
    }
    const OdGeCircArc3d arc = segment.arc();
    draw->geometry().circularArc(arc.center(), arc.radius(), arc.normal(), arc.startPoint() - arc.center(),
                                 arc.endAng() - arc.startAng());
  }
  return true;
}

// ---- Entity ----

OdResult OdDbMline::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane.set(vertexAt(0), normal_);
  planarity = OdDb::kPlanar;
  return vertices_.empty() ? eInvalidInput : eOk;
}

OdResult OdDbMline::getGripPoints(OdGePoint3dArray& points) const {
  for (const Vertex& vertex : vertices_) points.append(vertex.position);
  return eOk;
}

std::vector<OdDbMline::Break> OdDbMline::breaks() const {
  std::vector<Break> found;
  for (size_t i = 0; i < vertices_.size(); ++i)
    for (size_t e = 0; e < vertices_[i].elements.size(); ++e)
      for (size_t k = 2; k + 1 < vertices_[i].elements[e].params.size(); k += 2) found.push_back({i, e, k});
  return found;
}

OdResult OdDbMline::getStretchPoints(OdGePoint3dArray& points) const {
  const size_t count = vertices_.size(), begin = points.size();
  getGripPoints(points);
  if (!closed_ && count > 1) {
    const Vertex &first = vertices_[0], &last = vertices_[count - 2];
    const double length = (vertices_.back().position - last.position).dotProduct(last.axis);
    double from = INFINITY, to = -INFINITY;
    for (const OdMLSegment& element : first.elements)
      if (element.params.size() > 1) from = std::min(from, element.params[1]);
    for (size_t e = 0; e < last.elements.size(); ++e) {
      const OdGeDoubleArray& params = last.elements[e].params;
      if (params.size() < 2) continue;
      const double start = (elementPoint(count - 2, e) - last.position).dotProduct(last.axis);
      to = std::max(to, params.size() % 2 ? start + params.last() : length);
    }
    if (from > 0 && from < INFINITY) points[begin] = first.position + first.axis * from;
    if (to > 0 && to < length) points.last() = last.position + last.axis * to;
  }
  for (const auto& [vertex, element, param] : breaks()) {
    const OdGeDoubleArray& params = vertices_[vertex].elements[element].params;
    points.append(elementPoint(vertex, element) + vertices_[vertex].axis * ((params[param] + params[param + 1]) / 2));
  }
  return eOk;
}

OdResult OdDbMline::moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  assertWriteEnabled();
  const std::vector<Break> breaks = this->breaks();
  OdArray<int> corners = indices;
  std::erase_if(corners, [&](int index) { return index >= numVertices(); });
  for (int index : indices) {
    if (index < numVertices() || size_t(index) >= vertices_.size() + breaks.size()) continue;
    const auto& [vertex, element, param] = breaks[size_t(index) - vertices_.size()];
    if (corners.contains(int(vertex)) && corners.contains(int((vertex + 1) % vertices_.size()))) continue;
    OdGeDoubleArray& params = vertices_[vertex].elements[element].params;
    for (size_t end : {param, param + 1}) params[end] += offset.dotProduct(vertices_[vertex].axis);
  }
  for (const auto& [vertex, element, param] : breaks) {  // a break may have been dragged past another one
    OdGeDoubleArray& params = vertices_[vertex].elements[element].params;
    std::sort(params.begin() + 2, params.begin() + ptrdiff_t(params.size() / 2 * 2));
  }
  return moveGripPointsAt(corners, offset);
}

OdResult OdDbMline::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  if (indices.size() >= vertices_.size()) return transformBy(OdGeMatrix3d::translation(offset));
  assertWriteEnabled();
  const std::vector<Vertex> before = vertices_;
  for (int index : indices) {
    if (index < 0 || index >= numVertices()) return eInvalidIndex;
    vertices_[index].position += offset - normal_ * offset.dotProduct(normal_);
  }
  follow(before);
  return eOk;
}

// Breaks are kept. A mirrored multiline has its left and right sides exchanged.
OdResult OdDbMline::subTransformBy(const OdGeMatrix3d& matrix) {
  const PlaneImage image = imageOfPlane(matrix, normal_);
  if (image.isDegenerate() || !image.keepsCircles) return eCannotScaleNonUniformly;
  const double across = image.reversed ? -image.scale : image.scale;
  for (Vertex& vertex : vertices_) {
    vertex.position.transformBy(matrix);
    vertex.axis = (matrix * vertex.axis).normal();
    vertex.miter = matrix * vertex.miter / across;
    for (OdMLSegment& element : vertex.elements) {
      for (size_t i = 0; i < element.params.size(); ++i) element.params[i] *= i ? image.scale : across;
      for (double& value : element.fill) value *= image.scale;
    }
  }
  normal_ = image.normal;
  scale_ *= across;
  return eOk;
}

void OdDbMline::describe(Facts& facts) const {
  if (auto style = open<OdDbMlineStyle>(style_)) facts.append({L"Style", style->name()});
  const Text names[] = {{25780, L"Top"}, {25781, L"Zero"}, {25782, L"Bottom"}};
  facts.append({L"justification", OdString(names[justification_])});
  facts.append({L"scale", scaleText(scale_)});
  for (const Vertex& vertex : vertices_) facts.append({L"at point", pointText(vertex.position)});
}

// ---- DXF ----

template <class Self, class Row>
void OdDbMline::storedValues(Self& s, const Row& row) {
  row(2, s.style_, byName<NameOf::kMlineStyle>);
  row(340, s.style_, always);
  row(40, s.scale_);
  row(70, s.justification_, between(kTop, kBottom));
  bool hasVertices = !s.vertices_.empty();
  row.bits(71, {&hasVertices, &s.closed_, &s.noStartCaps_, &s.noEndCaps_});
  row.derived(72, int(s.vertices_.size()));
  row.derived(73, [&] {
    size_t elements = 0;
    for (const Vertex& vertex : s.vertices_) elements = std::max(elements, vertex.elements.size());
    return int(elements);
  });
  row.derived(10, [&] { return s.vertexAt(0); });
  row(210, s.normal_, readBy(unitNormal));
  row.each(11, s.vertices_, [](auto& vertex, const Row& row) {
    row(11, vertex.position);
    row(12, vertex.axis);
    row(13, vertex.miter);
    row.each(74, vertex.elements, [](auto& element, const Row& row) {
      row.derived(74, int(element.params.size()));
      row(41, element.params);
      row.derived(75, int(element.fill.size()));
      row(42, element.fill);
    });
  });
}

OdResult OdDbMline::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbMline");
  storedValues(*this, WriteRow{filer});
  return eOk;
}

OdResult OdDbMline::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbMline")) return eBadDxfSequence;
  while (int group = filer.nextItem()) storedValues(*this, ReadRow{filer, group});
  return eOk;
}
