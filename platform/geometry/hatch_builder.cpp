/*
 * Collects curves as tagged edges, then on evaluateHatch() turns them into loops that the query
 * methods read. The add methods end in Contents::add(), which silently drops unusable curves and
 * normalises closed ones. Contents::evaluate() derives one weld distance, trims unbounded edges
 * and builds either the arrangement or the chains, depending on `planar`. The edges stay stored,
 * so an evaluation can be repeated; edges added later take effect with the next one.
 */
#include "geometry/hatch_builder.h"

#include "geometry/arc2d.h"
#include "geometry/arrangement.h"
#include "geometry/edge_chains.h"
#include "geometry/ellipse2d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/point_in_loop.h"
#include "geometry/tolerances.h"

struct OdGeHatchBuilder::Contents {
  bool planar;
  double gapTolerance, pixelSize, slack = 0;
  OdArray<ChainEdge> edges{};  // as added, including unbounded ones
  // Next free loop number, shared by addChain() and addLoop().
  int knownLoops = 0;
  OdGeHatchInterrupt* interrupt = nullptr;
  bool interrupted = false;
  // Result of the last evaluation: an arrangement if planar, else chains.
  std::unique_ptr<Arrangement> arrangement{};
  OdArray<OdGeHatchLoop> chains{};

  OdGeExtents2d extents() const {
    OdGeExtents2d box;
    for (const auto& edge : edges) box.addExt(edge.curve->orthoBoundBlock());
    return box;
  }
  void add(OdGeCurve2dPtr curve, OdDbObjectId tag, int loop = -1);
  OdGeCurve2dPtr boundedPart(const OdGeCurve2d& curve, const OdGeExtents2d& box) const;
  void evaluate();
};

OdGeHatchBuilder::OdGeHatchBuilder(bool planar, double gapTolerance, double pixelSize)
    : contents_(new Contents{planar, gapTolerance, pixelSize}) {}
OdGeHatchBuilder::~OdGeHatchBuilder() = default;
OdGeHatchBuilder::OdGeHatchBuilder(OdGeHatchBuilder&&) noexcept = default;
OdGeHatchBuilder& OdGeHatchBuilder::operator=(OdGeHatchBuilder&&) noexcept = default;

// Closed curves start at angle 0 and run counter-clockwise, so that unsplit ones always have the same form.
static OdGeCurve2dPtr asRing(OdGeCurve2dPtr curve) {
  if (curve->type() == OdGeType::circArc && curve->isClosed()) {
    auto& circle = static_cast<const OdGeCircArc2d&>(*curve);
    return std::make_unique<OdGeCircArc2d>(circle.center(), circle.radius());
  }
  if (curve->type() == OdGeType::ellipArc) {  // an ellipse with equal radii is a circle or circular arc
    auto& arc = static_cast<const OdGeEllipArc2d&>(*curve);
    if (std::abs(arc.majorRadius() - arc.minorRadius()) <= pointToleranceAt(OdGePoint3d(arc.center()))) {
      // The recursive call sees a circular arc: a full one is rebuilt from centre and radius, an
      // open one keeps its angles and direction.
      return asRing(std::make_unique<OdGeCircArc2d>(arc.center(), arc.majorRadius(), arc.startAng(), arc.endAng(),
                                                    arc.majorAxis(), arc.isClockWise()));
    }
  }
  if (curve->type() == OdGeType::ellipArc && curve->isClosed()) {
    auto& ellipse = static_cast<OdGeEllipArc2d&>(*curve);
    if (ellipse.isClockWise()) ellipse.reverseParam();
    ellipse.setAngles(0, Oda2PI);
  }
  return curve;
}
static bool isUsable(const OdGeCurve2d& curve) {
  if (curve.type() == OdGeType::nurbCurve && !static_cast<const OdGeNurbCurve2d&>(curve).data().isValid()) return false;
  OdGeBoundBlock2d box = curve.orthoBoundBlock();
  // The sum is finite only if all four coordinates are: an infinity or NaN carries through, and
  // opposite infinities add up to NaN.
  double sum = box.minPoint.x + box.minPoint.y + box.maxPoint.x + box.maxPoint.y;
  if (!box.isValid() || !std::isfinite(sum)) return false;
  // The box of an unbounded curve holds just its base point, so the size test below would reject
  // it. It needs a direction of non-zero length instead, because boundedPart() divides by that
  // length.
  if (!curve.getInterval().isBounded()) return curve.firstDeriv(0).length() > 0;
  // One differing side is enough: a segment from (0, 0) to (5, 0) is kept.
  return box.minPoint.x != box.maxPoint.x || box.minPoint.y != box.maxPoint.y;
}
void OdGeHatchBuilder::Contents::add(OdGeCurve2dPtr curve, OdDbObjectId tag, int loop) {
  if (isUsable(*curve)) edges.append({asRing(std::move(curve)), tag, loop});
}

void OdGeHatchBuilder::addLineSeg(OdGePoint2d start, OdGePoint2d end, OdDbObjectId tag) {
  contents_->add(std::make_unique<OdGeLineSeg2d>(start, end), tag);
}
void OdGeHatchBuilder::addLine(OdGePoint2d base, OdGeVector2d direction, OdDbObjectId tag) {
  contents_->add(std::make_unique<OdGeLine2d>(base, direction), tag);
}
void OdGeHatchBuilder::addRay(OdGePoint2d base, OdGeVector2d direction, OdDbObjectId tag) {
  contents_->add(std::make_unique<OdGeRay2d>(base, direction), tag);
}
void OdGeHatchBuilder::addCircle(OdGePoint2d center, double radius, OdDbObjectId tag) {
  contents_->add(std::make_unique<OdGeCircArc2d>(center, radius), tag);
}
void OdGeHatchBuilder::addCirArc(OdGePoint2d start, OdGePoint2d onArc, OdGePoint2d end, OdDbObjectId tag) {
  OdGeCircArc2d arc;
  if (arc.set(start, onArc, end))
    contents_->add(arc.copy(), tag);
  else
    addLineSeg(start, end, tag);
}
void OdGeHatchBuilder::addEllipArc(OdGePoint2d center, OdGeVector2d majorAxis, OdGeVector2d minorAxis,
                                   double majorRadius, double minorRadius, double startAng, double endAng,
                                   OdDbObjectId tag) {
  contents_->add(
      std::make_unique<OdGeEllipArc2d>(center, majorAxis, minorAxis, majorRadius, minorRadius, startAng, endAng), tag);
}
void OdGeHatchBuilder::addNurb(int degree, const OdGeDoubleArray& knots, const OdGePoint2dArray& points,
                               const OdGeDoubleArray& weights, bool periodic, OdDbObjectId tag) {
  contents_->add(std::make_unique<OdGeNurbCurve2d>(degree, OdGeKnotVector(knots), points, weights, periodic), tag);
}
void OdGeHatchBuilder::addPolyline(const OdGePoint2dArray& points, const OdGeDoubleArray& bulges, OdDbObjectId tag) {
  OdArray<OdGeCurve2dPtr> segments;
  // Four points give three segments, and a bulge for the last point goes unused. Fewer than two
  // points add nothing.
  for (int i = 0; i + 1 < points.length(); ++i) {
    segments.append(pieceOfPolyline(points[i], points[i + 1], i < bulges.length() ? bulges[i] : 0));
  }
  addChain(std::move(segments), tag);
}
void OdGeHatchBuilder::addCurve(const OdGeCurve2d& curve, OdDbObjectId tag) { contents_->add(curve.copy(), tag); }

void OdGeHatchBuilder::addChain(OdArray<OdGeCurve2dPtr> curves, OdDbObjectId tag) {
  OdGePoint2d start, end;
  // Only chains of several curves in a builder that isn't planar can get a loop number. The ends
  // are read here, before the curves are moved away below.
  bool closed = !contents_->planar && curves.length() > 1 && curves.first()->hasStartPoint(start) &&
                curves.last()->hasEndPoint(end) && start.distanceTo(end) <= 1e-6;
  int loop = closed ? contents_->knownLoops++ : -1;
  for (OdGeCurve2dPtr& curve : curves) contents_->add(std::move(curve), tag, loop);
}

void OdGeHatchBuilder::addLoop(OdArray<OdGeCurve2dPtr> curves) {
  const int loop = contents_->knownLoops++;
  // Closing segments come first, while the curves can still be read. The index wraps round: of
  // three curves, the last is joined to curve 0, and a single curve to itself. Where two curves
  // already meet exactly, the segment has no length and add() drops it.
  for (int i = 0; i < curves.length(); ++i) {
    OdGePoint2d end, next;
    curves[i]->hasEndPoint(end);
    curves[(i + 1) % curves.length()]->hasStartPoint(next);
    contents_->add(std::make_unique<OdGeLineSeg2d>(end, next), {}, loop);
  }
  for (OdGeCurve2dPtr& curve : curves) contents_->add(std::move(curve), {}, loop);
}

void OdGeHatchBuilder::setSlack(double slack) { contents_->slack = slack; }

size_t OdGeHatchBuilder::edgeCount() const { return contents_->edges.size(); }
const OdGeCurve2d& OdGeHatchBuilder::edge(size_t i) const { return *contents_->edges[i].curve; }

void OdGeHatchBuilder::getGeoExtents(OdGePoint2d& min, OdGePoint2d& max) const {
  OdGeExtents2d box = contents_->extents();
  // Without edges the caller's box stays as it is. Otherwise min and max are read too, so they
  // need starting values.
  if (!box.isValid()) return;
  min = {std::min(min.x, box.minPoint.x), std::min(min.y, box.minPoint.y)};
  max = {std::max(max.x, box.maxPoint.x), std::max(max.y, box.maxPoint.y)};
}

// Trims unbounded edges to ten times the size of the drawing, and to at least 10,000 pixels.
OdGeCurve2dPtr OdGeHatchBuilder::Contents::boundedPart(const OdGeCurve2d& curve, const OdGeExtents2d& box) const {
  const OdGeInterval range = curve.getInterval();
  // With a diagonal of 50 and pixels of 0.01, this is 10 * max(50, 10) = 500. Dividing by the
  // speed turns it into a parameter distance: 250 at speed 2.
  const double reach = 10 * std::max(box.minPoint.distanceTo(box.maxPoint), 1000 * pixelSize);
  const double speed = curve.firstDeriv(0).length(), middle = curve.paramOf(lerp(box.minPoint, box.maxPoint, 0.5));
  // For a ray that starts at 0 and a middle of -1000, `from` is clamped to 0 and `to` counts from
  // there, so a piece of full reach remains.
  const double from = range.clamp(middle - reach / speed), to = std::max(middle, from) + reach / speed;
  return curve.trimmed(from, range.clamp(to));
}

void OdGeHatchBuilder::Contents::evaluate() {
  // Old results go first, so that a cancelled evaluation leaves none behind.
  arrangement.reset();
  chains.clear();
  // The callback is cleared before the first poll can throw, so it doesn't carry over to the next
  // evaluation.
  InterruptPoll poll(std::exchange(interrupt, nullptr));
  poll();
  OdGeExtents2d box = extents();
  if (!box.isValid()) box = {{0, 0}, {0, 0}};
  double largest = 0, size = box.minPoint.distanceTo(box.maxPoint);
  for (OdGePoint2d p : {box.minPoint, box.maxPoint}) largest = std::max({largest, std::abs(p.x), std::abs(p.y)});
  // A fifth of a pixel, kept between a billionth of the drawing's size and 1e-6. With pixels of
  // 1e-6 and a size of 500, 2e-7 is raised to 5e-7. The inner minimum keeps the lower limit from
  // passing the upper one, which std::clamp() doesn't allow.
  double weldDistance = std::clamp(pixelSize / 5, std::min(1e-9 * size, 1e-6), 1e-6);
  // These floors may exceed 1e-6: a coordinate of 1e9 gives about 1.4e-5, to leave room for
  // rounding. The last one keeps the distance above zero.
  weldDistance = std::max({weldDistance, slack, 64 * std::numeric_limits<double>::epsilon() * largest, 1e-100});
  if (!planar) {
    // chainEdges() takes the curves over, so it gets copies and the stored edges remain for edge()
    // and another evaluation.
    OdArray<ChainEdge> bounded;
    bounded.reserve(edges.size());
    for (const auto& [curve, tag, loop] : edges) {
      const bool isBounded = curve->getInterval().isBounded();
      bounded.append({isBounded ? curve->copy() : boundedPart(*curve, box), tag, loop});
    }
    chains = chainEdges(std::move(bounded), weldDistance, gapTolerance, poll);
    return;
  }
  std::vector<DrawnEdge> drawn;
  // Owns the trimmed curves that `drawn` points to. Growing the array moves the pointers, not the
  // curves, so earlier entries stay valid.
  OdArray<OdGeCurve2dPtr> parts;
  drawn.reserve(edges.size());
  for (const ChainEdge& edge : edges) {
    const bool isBounded = edge.curve->getInterval().isBounded();
    if (!isBounded) parts.append(boundedPart(*edge.curve, box));
    drawn.push_back({isBounded ? edge.curve.get() : parts.last().get(), edge.tag, edge.loop});
  }
  arrangement = std::make_unique<Arrangement>(drawn, weldDistance, gapTolerance, poll);
}

void OdGeHatchBuilder::setInterruptCallback(OdGeHatchInterrupt* interrupt) { contents_->interrupt = interrupt; }
bool OdGeHatchBuilder::isBadHatch() const { return contents_->interrupted; }
bool OdGeHatchBuilder::evaluateHatch() {
  contents_->interrupted = false;
  try {
    contents_->evaluate();
  } catch (const Interrupted&) {
    contents_->interrupted = true;
  }
  return !contents_->interrupted;
}

OdArray<OdGeHatchLoop> OdGeHatchBuilder::getLoops() const {
  if (contents_->arrangement) return contents_->arrangement->cells();
  OdArray<OdGeHatchLoop> loops;
  for (const OdGeHatchLoop& chain : contents_->chains) {
    OdGeHatchLoop loop{{}, chain.tags, chain.level, chain.closed};
    for (const auto& edge : chain.edges) loop.edges.append(edge->copy());
    loops.append(std::move(loop));
  }
  return loops;
}
OdGeLocation OdGeHatchBuilder::getLoops(OdGePoint2d point, OdArray<OdGeHatchLoop>& loops) const {
  loops.clear();
  // The answer is `failed` before an evaluation, after a cancelled one and in a builder that isn't
  // planar.
  return contents_->arrangement ? contents_->arrangement->cellAt(point, loops) : OdGeLocation::failed;
}

std::vector<OdArray<OdGeCurve2dPtr>> OdGeHatchBuilder::getFilled(const std::function<void(int)>& cross,
                                                                 const std::function<bool()>& isFilled) const {
  if (!contents_->arrangement) return {};
  return contents_->arrangement->boundsOfFilled(cross, isFilled);
}

OdGeLocation OdGeHatchBuilder::pointOnFace(OdGePoint2d point, const OdArray<OdGeCurve2dPtr>& loop) {
  PointInLoop inside(point);
  bool any = false;
  for (const auto& edge : loop) {
    // Edges are tested in order, so a point on an early edge gives onEdge even if a later one is
    // null or unbounded.
    if (!edge || !edge->getInterval().isBounded()) return OdGeLocation::failed;
    if (edge->isOn(point)) return OdGeLocation::onEdge;
    inside.add(*edge);
    any = true;
  }
  if (!any) return OdGeLocation::outside;
  // The closing side counts as an edge too. With edges from (0, 0) over (4, 0) and (4, 4) to (0,
  // 4), the point (0, 2) is on it and (2, 2) is inside.
  if (OdGeLineSeg2d(inside.lastPoint(), inside.firstPoint()).isOn(point)) return OdGeLocation::onEdge;
  inside.close();
  return inside.isInside() ? OdGeLocation::inside : OdGeLocation::outside;
}
