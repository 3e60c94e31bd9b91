/*
 * Turns the primitives of drawables into lines, areas, images and text in world coordinates and
 * hands them to output functions such as lineOut() and fillOut(). draw() sets up the traits of a
 * drawable and lets it call the primitives, which may lead to draw() again for nested ones. Curves
 * are cut into chords before they are transformed, with a tolerance that depends on the view.
 * Primitives use the current traits and the top of the transform stack, so pushes and pops must be
 * balanced; draw() itself restores the traits, the hidden flag and the surroundings.
 */
#include "graphics/vectorizer.h"

#include <unordered_set>

#include "geometry/bulge.h"
#include "geometry/enlargement.h"
#include "geometry/nurbs3d.h"
#include "geometry/polygon.h"
#include "graphics/face_display.h"
#include "graphics/text_shape.h"
#include "graphics/text_style.h"
#include "graphics/view.h"

static const OdGiContext& plainContext() {
  static const OdGiContext context;
  return context;
}

// Chords may deviate from a curve by a fifth of a pixel. The context is kept as a pointer and must
// outlive this object; null selects a shared default one, so other methods needn't check.
OdGiBaseVectorizer::OdGiBaseVectorizer(const OdGsView& view, const OdGiContext* context)
    : view_(view), context_(context ? context : &plainContext()), deviation_(view.pixelSize() * 0.2) {}

double OdGiBaseVectorizer::deviation(OdGiDeviationType, const OdGePoint3d&) const {
  if (isIdentity_) return deviation_;
  // Curves are divided in the object's own coordinates, so a block enlarged 10 times needs a
  // tolerance 10 times smaller. A scale of 0 would make the division fail.
  double scale = greatestScale(transforms_.back());
  return scale > 0 ? deviation_ / scale : deviation_;
}

// Replaces ByLayer and ByBlock with actual values. The layer is applied first, so a ByBlock value
// that comes from it is resolved as well. around_ holds the finished look of the enclosing
// drawable, so there is no need to search further up. Outside a block, ByBlock means colour 7, the
// default lineweight and a continuous line.
OdGiBaseVectorizer::Look OdGiBaseVectorizer::look() const {
  const LayerLook& layer = context_->layer(traits_.layer());
  Look look{traits_.trueColor(), traits_.transparency().alpha(), traits_.lineType(), traits_.lineWeight(),
            traits_.plotStyleNameId()};
  enum PlotStyleFrom { kLayer, kBlock };
  if (traits_.plotStyleNameType() == kLayer) look.plotStyle = layer.plotStyle;
  if (traits_.plotStyleNameType() == kBlock && around_) look.plotStyle = around_->look.plotStyle;
  if (look.color.isByLayer()) look.color = layer.color;
  if (look.color.isByBlock()) look.color = around_ ? around_->look.color : OdCmEntityColor::fromIndex(7);
  if (traits_.transparency().isByLayer()) look.alpha = layer.transparency.alpha();
  if (traits_.transparency().isByBlock() && around_) look.alpha = around_->look.alpha;
  if (look.lineWeight == OdDb::kLnWtByLayer) look.lineWeight = layer.lineWeight;
  if (look.lineWeight == OdDb::kLnWtByBlock) {
    look.lineWeight = around_ ? around_->look.lineWeight : OdDb::kLnWtByLwDefault;
  }
  if (look.lineWeight < 0) look.lineWeight = context_->defaultLineWeight;
  if (context_->isLineTypeByLayer(look.lineType)) look.lineType = layer.lineType;
  if (context_->isLineTypeByBlock(look.lineType)) look.lineType = around_ ? around_->look.lineType : OdDbObjectId();
  return look;
}

void OdGiBaseVectorizer::draw(const OdGiDrawable* drawable) {
  constexpr size_t deepest = 64;  // stops recursive blocks
  if (!drawable || path_.size() >= deepest || regenAbort()) return;
  if (path_.size() > 1) ++nested_;
  OdGiSubEntityTraits outerTraits = traits_;
  std::optional<Surrounding> outerSurrounding = around_;
  bool wasHidden = isHidden_;
  // Must come before the traits are reset: look() still sees those of the enclosing drawable,
  // which define ByBlock for this one. The outermost drawable has no surroundings.
  if (!path_.empty()) around_ = Surrounding{look(), traits_.layer()};

  traits_ = {};
  drawable->setAttributes(&traits_);
  const LayerLook* layer = &context_->layer(traits_.layer());
  // Parts of a block on layer 0 take the layer of the block reference. The layer is fetched again
  // so that the tests below apply to the new one.
  if (around_ && layer->isZero) {
    traits_.setLayer(around_->layer);
    layer = &context_->layer(traits_.layer());
  }
  if (traits_.isVisible() && !layer->isFrozen) {
    // A frozen layer skips the drawable with its whole contents. A layer that is off merely hides
    // its own primitives: the contents are still visited, and nested drawables set this flag from
    // their own layer.
    isHidden_ = layer->isOff;
    path_.push_back(drawable);
    spaces_.push_back(transforms_.size() - 1);
    std::unique_ptr<OdRxObject> made;
    const OdGiDrawable* shown = context_->shown(drawable, made);
    // False from worldDraw() means that the graphics depend on the view, so viewportDraw() has to
    // supply them.
    if (shown && !shown->worldDraw(this)) shown->viewportDraw(this);
    path_.pop_back();
    spaces_.pop_back();
  }
  traits_ = outerTraits;
  isHidden_ = wasHidden;
  around_ = outerSurrounding;
  if (path_.empty() && !regenAbort()) nested_ = 0;  // otherwise drawing resumes with the same drawable later
}

// Transform from the current coordinates to those in which the given drawable of the path began.
// If nothing was pushed since then, it is the identity and no matrix is inverted.
OdGeMatrix3d OdGiBaseVectorizer::placeWithin(size_t inPath) const {
  const size_t space = spaces_[inPath];
  return space + 1 == transforms_.size() ? OdGeMatrix3d() : transforms_[space].inverse() * transforms_.back();
}

// The result is either the argument itself or the shared buffer world_, which the next call
// overwrites. Callers that need the points for longer must copy them.
std::span<const OdGePoint3d> OdGiBaseVectorizer::toWorld(Points points) {
  if (isIdentity_) return points;
  world_.resize(points.size());
  std::transform(points.begin(), points.end(), world_.begin(), [&](auto& p) { return transforms_.back() * p; });
  return world_;
}

void OdGiBaseVectorizer::pushModelTransform(const OdGeMatrix3d& toParent) {
  // The new transform is applied to a point first and the outer ones after it.
  transforms_.push_back(transforms_.back() * toParent);
  isIdentity_ = false;
  ++nested_;
}
void OdGiBaseVectorizer::popModelTransform() {
  // The lowest transform stays even after too many pops, so transforms_.back() exists.
  if (transforms_.size() > 1) transforms_.pop_back();
  isIdentity_ = transforms_.size() == 1;
}

void OdGiBaseVectorizer::pushClipBoundary(const OdGiClipBoundary& boundary) {
  // Stored relative to the world, so later changes of the transform don't move the boundary.
  Clip clip{boundary.toClipSpace * transforms_.back().inverse(), boundary.points, boundary.inverted, boundary.front,
            boundary.back};
  // Two points are opposite corners of a rectangle: (0,0) and (4,2) become (0,0), (4,0), (4,2),
  // (0,2).
  if (clip.polygon.size() == 2) {
    OdGePoint2d a = clip.polygon[0], b = clip.polygon[1];
    clip.polygon = {a, {b.x, a.y}, b, {a.x, b.y}};
  }
  clips_.push_back(std::move(clip));
}
void OdGiBaseVectorizer::popClipBoundary() {
  if (!clips_.empty()) clips_.pop_back();
}

// `besides` is recognised by its address, so it must point to an element of clips_, not to a copy.
bool OdGiBaseVectorizer::isShown(const OdGePoint3d& point, const Clip* besides) const {
  return std::ranges::all_of(clips_, [&](const Clip& clip) {
    return &clip == besides || isInside(clip.polygon, (clip.worldToClip * point).convert2d()) != clip.inverted;
  });
}

void OdGiBaseVectorizer::forEachShownPart(Points line, const std::function<void(Points)>& show,
                                          const Clip* besides) const {
  if (line.size() == 1 && isShown(line[0], besides)) show(line);
  OdGePoint3dArray part;
  const auto end = [&] {
    if (part.size() > 1) show(part);
    part.clear();
  };
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    const OdGePoint3d &a = line[i], &b = line[i + 1];
    // Visible parts are ranges from 0 to 1 along the segment, and each boundary reduces them. A
    // part that reaches 1 stays open, so that the next segment can continue it: an uncut line
    // arrives in one piece. With the ranges 0 to 0.3 and 0.8 to 1, the first one ends the current
    // part and the second begins a new one.
    SegmentParts shown{{0, 1}};
    for (const Clip& clip : clips_) {
      if (&clip == besides) continue;
      const SegmentParts inside =
          partsInside({&clip.polygon, 1}, (clip.worldToClip * a).convert2d(), (clip.worldToClip * b).convert2d());
      shown = commonParts(shown, clip.inverted ? complementOf(inside) : inside);
    }
    if (shown.empty()) end();
    for (const auto& [from, to] : shown) {
      if (from > 0) end();
      if (part.empty()) part.push_back(lerp(a, b, from));
      part.push_back(lerp(a, b, to));
      if (to < 1) end();
    }
  }
  end();
}

static bool bendsSharply(const OdGePoint3d& before, const OdGePoint3d& at, const OdGePoint3d& after) {
  constexpr double most = 0.4;  // radians; more than between the chords of an arc
  return (at - before).angleTo(after - at) > most;
}

// Draws a line and, if it has a thickness, the wall above it.
void OdGiBaseVectorizer::thickLine(Points points, const OdGeVector3d* normal, Corners corners,
                                   std::span<const size_t> others, bool isClosedBody) {
  if (isHidden_ || points.empty()) return;
  Points world = toWorld(points);
  if (traits_.thickness() == 0) return lineOut(world, true);
  const OdGeVector3d up = transforms_.back() * ((normal ? *normal : OdGeVector3d::kZAxis) * traits_.thickness());
  const OdGePoint3dArray low(world.begin(), world.end());
  OdGePoint3dArray high = low;
  for (OdGePoint3d& p : high) p += up;
  const auto* display = dynamic_cast<const FaceDisplay*>(this);
  const size_t count = low.size();
  if (display && display->showsFaces() && count > 1) {
    OdGePoint3dArray vertices = low;
    vertices.insert(vertices.end(), high.begin(), high.end());
    std::vector<int> faces;
    const int above = int(count);
    // Faces are lists of a count and that many indices. The upper points follow the lower ones, so
    // a line with 3 points gives the walls 4, 0, 1, 4, 3 and 4, 1, 2, 5, 4.
    for (int i = 0; i + 1 < above; ++i) faces.insert(faces.end(), {4, i, i + 1, above + i + 1, above + i});
    for (int level : {0, above}) {  // consistent orientation, seen from outside
      if (!isClosedBody) break;
      faces.push_back(above - 1);  // the last point equals the first one
      for (int i = 0; i + 1 < above; ++i) faces.push_back(level ? level + i : above - 2 - i);
    }
    // Hides the edges of these faces, because the lines below draw the ones that should appear.
    // There are fewer edges than list entries, so the size suffices.
    const OdGiEdgeData edges{std::vector<uint8_t>(faces.size(), 0), {}};
    facesOut(vertices, faces, &edges, nullptr);
  }
  if (display && !display->showsEdges()) return;
  lineOut(low, true);
  lineOut(high, true);
  for (size_t i = 0; i < count; ++i) {
    const bool isEnd = i == 0 || i + 1 == count;
    // Chooses the upright edges. The ends of an open line get one, but on a closed body with
    // kSharp the last point repeats the first and is skipped, so a cylinder has a single edge.
    // Points between them are left out with kSharp unless they bend sharply or are in `others`,
    // which must be sorted for the search.
    if (isEnd ? isClosedBody && corners == Corners::kSharp && i
              : corners == Corners::kSharp && !std::ranges::binary_search(others, i) &&
                    !bendsSharply(low[i - 1], low[i], low[i + 1])) {
      continue;
    }
    OdGePoint3d edge[] = {low[i], high[i]};
    lineOut(edge, true);
  }
}

// For a wide line with thickness: draws its top and the walls around it.
void OdGiBaseVectorizer::thickWideLine(Points points, std::span<const double> halfWidths, const OdGeVector3d& normal,
                                       const WideLineEnds& ends) {
  const std::vector<OdGePoint3dArray> outline = outlineOf(points, halfWidths, normal, ends);
  if (outline.empty()) return;
  OdGePoint3dArray around;
  // A loop contains right start, right end, left end, left start. This goes forwards along the
  // right side, then back along the left one, so a single segment gives 0, 1, 2, 3 and again 0.
  // Pieces that meet produce equal neighbours, which are removed below.
  for (const OdGePoint3dArray& loop : outline) around.insert(around.end(), {loop[0], loop[1]});
  for (size_t i = outline.size(); i-- > 0;) around.insert(around.end(), {outline[i][2], outline[i][3]});
  around.push_back(OdGePoint3d(around[0]));
  const auto last =
      std::unique(around.begin(), around.end(), [](const auto& a, const auto& b) { return a.isEqualTo(b); });
  around.erase(last, around.end());
  const auto* display = dynamic_cast<const FaceDisplay*>(this);
  if (display && display->showsFaces() && context_->fillMode) {
    std::vector<OdGePoint3dArray> top;
    for (const OdGePoint3dArray& loop : outline) {
      OdGePoint3dArray& raised = top.emplace_back();
      for (const OdGePoint3d& p : loop) raised.push_back(transforms_.back() * (p + normal * traits_.thickness()));
    }
    fillOut(top, {.isNonZero = true});
  }
  thickLine(around, &normal, Corners::kSharp);
}

void OdGiBaseVectorizer::polyline(Points points, const OdGeVector3d* normal) {
  thickLine(points, normal, Corners::kAll);
}

void OdGiBaseVectorizer::polygon(Points points, const OdGeVector3d* normal) {
  if (isHidden_ || points.size() < 2) return;
  if (traits_.fillType() == kOdGiFillAlways && context_->fillMode && points.size() > 2) {
    Points world = toWorld(points);
    OdGePoint3dArray loop(world.begin(), world.end());
    fillOut({&loop, 1}, {});
    // A flat filled polygon gets no outline. With a thickness there are two parallel areas, and
    // thickLine() adds the walls.
    if (traits_.thickness() == 0) return;
    const OdGeVector3d up = (normal ? *normal : OdGeVector3d::kZAxis) * traits_.thickness();
    for (OdGePoint3d& p : loop) p += transforms_.back() * up;
    fillOut({&loop, 1}, {});
  }
  OdGePoint3dArray outline(points.begin(), points.end());
  outline.push_back(points[0]);
  thickLine(outline, normal, Corners::kAll);
}

// Relative to the size of a curve: limits the chords of curves that are much larger than the view. Corresponds to a
// circle with 2048 chords.
constexpr double finestDeviation = 1.2e-6;

static int chordsOf(double radius, double sweep, double deviation) {
  if (!(radius > 0) || !(deviation > 0)) return 8;
  // A chord over the angle s is radius * (1 - cos(s / 2)) away from its arc. For radius 10 and
  // deviation 0.05 this gives s = 2 * acos(0.995) = 0.2, so a circle has 32 chords. At least one
  // chord per pi / 8 is used, which keeps small circles round and the bends of arcs below the
  // limit in bendsSharply().
  double step = deviation >= radius ? OdaPI2 : 2 * std::acos(1 - deviation / radius);
  int least = int(std::ceil(std::abs(sweep) / (OdaPI / 8)));
  return std::clamp(int(std::ceil(std::abs(sweep) / step)), std::max(least, 1), 2048);
}

void OdGiBaseVectorizer::circularArc(const OdGePoint3d& center, double radius, const OdGeVector3d& normal,
                                     const OdGeVector3d& startVector, double sweepAngle, OdGiArcType type) {
  if (isHidden_) return;
  // The normal must have length 1, or y would be longer or shorter than x and the circle would
  // become an ellipse.
  OdGeVector3d x = startVector.normal() * radius, y = normal.crossProduct(x);
  int chords = chordsOf(radius, sweepAngle, deviation(kOdGiMaxDevForCircle, center));
  OdGePoint3dArray points;
  points.reserve(chords + 2);
  for (int i = 0; i <= chords; ++i) {
    double angle = sweepAngle * i / chords;
    points.push_back(center + x * std::cos(angle) + y * std::sin(angle));
  }
  const bool isWhole = std::abs(sweepAngle) > Oda2PI - 1e-9;
  if (type == kOdGiArcSimple) return thickLine(points, &normal, Corners::kSharp, {}, isWhole);
  // polygon() closes the outline, so a sector needs just the centre, and the remaining type is
  // closed by its chord.
  if (type == kOdGiArcSector) points.push_back(center);
  polygon(points, &normal);
}

void OdGiBaseVectorizer::circle(const OdGePoint3d& center, double radius, const OdGeVector3d& normal) {
  circularArc(center, radius, normal, normal.perpVector(), Oda2PI);
}

void OdGiBaseVectorizer::ellipArc(const OdGeEllipArc3d& arc, const OdGeVector3d* normal) {
  OdGePoint3dArray points;
  // Zooming in can't reduce the tolerance further: with a radius of 1,000,000 it stays at 1.2 or
  // more.
  const double finest = arc.majorRadius() * finestDeviation;
  arc.getSamplePoints(arc.startAng(), arc.endAng(), std::max(deviation(kOdGiMaxDevForCurve, arc.center()), finest),
                      points);
  OdGeVector3d own = arc.normal();
  thickLine(points, normal ? normal : &own, Corners::kSharp);
}

void OdGiBaseVectorizer::nurbs(const OdGeNurbCurve3d& curve) {
  if (curve.numControlPoints() < 2) return;
  OdGePoint3dArray points;
  OdGeInterval range = curve.getInterval();
  OdGeExtents3d box;
  for (const OdGePoint3d& p : curve.controlPoints()) box.addPoint(p);
  // Half the diagonal of the control points' box serves as the size of the curve.
  const double finest = (box.maxPoint - box.minPoint).length() / 2 * finestDeviation;
  curve.getSamplePoints(range.lowerBound(), range.upperBound(),
                        std::max(deviation(kOdGiMaxDevForCurve, curve.controlPoints()[0]), finest), points);
  thickLine(points, nullptr, Corners::kSharp);
}

void OdGiBaseVectorizer::pline(const OdGiPolyline& shape, int fromSegment, int numSegments) {
  int count = int(shape.vertices.size()), segments = shape.closed ? count : count - 1;
  if (isHidden_ || segments < 1) return;
  int end = numSegments > 0 ? std::min(fromSegment + numSegments, segments) : segments;
  OdGeMatrix3d plane = OdGeMatrix3d::planeToWorld(shape.normal);
  double tolerance = deviation(kOdGiMaxDevForCurve, {});
  const LinePattern* pattern = context_->linePattern(look().lineType);
  bool isWide = false;  // for the current run; segments without width are drawn as lines
  // In pieces, each segment is output separately with its number as the marker. A line pattern
  // without lineTypeGeneration also needs this, because it starts again at every vertex.
  bool inPieces = wantsSegments() || (pattern && !shape.lineTypeGeneration);
  int marker = traits_.selectionMarker();

  OdGePoint3dArray points;
  std::vector<double> halfWidths;
  WideLineEnds ends;
  std::vector<size_t> corners;  // corners between lines and arcs
  // Outputs the collected run and begins a new one. The lists belong together: halfWidths has two
  // values for each chord, its start and end, and corners has indices of points. Clearing one
  // without the others would mix up two runs.
  auto flush = [&] {
    if (points.size() > 1) {
      if (isWide) {
        const WideLineEnds shown{transforms_.back() * ends.start, transforms_.back() * ends.end};
        wideLineOut(toWorld(points), halfWidths, transforms_.back() * shape.normal, shown);
        if (traits_.thickness() != 0) thickWideLine(points, halfWidths, shape.normal, ends);
      } else {
        thickLine(points, &shape.normal, Corners::kSharp, corners);
      }
    }
    points.clear();
    halfWidths.clear();
    corners.clear();
  };
  auto add = [&](OdGePoint2d p) { points.push_back(plane * OdGePoint3d(p, shape.elevation)); };
  for (int i = std::max(fromSegment, 0); i < end; ++i) {
    const auto &from = shape.vertices[i], &to = shape.vertices[(i + 1) % count];
    if (const bool hasWidth = from.startWidth != 0 || from.endWidth != 0; hasWidth != isWide) {
      flush();
      isWide = hasWidth;
    }
    OdGeVector2d chord = to.point - from.point;
    const auto tangentAt = [&](double end) {  // tangent direction at an end: -1 start, 1 end
      // The bulge is the tangent of a quarter of the arc's angle, so the arc leaves its chord at 2
      // * atan(bulge). For a semicircle with bulge 1, the chord is turned by -90° at the start and
      // 90° at the end.
      const OdGeVector2d tangent = OdGeVector2d(chord).rotateBy(end * 2 * std::atan(from.bulge));
      return isStraight(from.bulge) ? OdGeVector3d() : plane * OdGeVector3d(tangent.x, tangent.y, 0);
    };
    if (points.empty()) {
      add(from.point);
      ends.start = tangentAt(-1);
    }
    ends.end = tangentAt(1);
    double length = chord.length(), half = from.startWidth / 2, grows = (from.endWidth - from.startWidth) / 2;
    int steps = 1, last = 0;
    const auto endChord = [&](int step) {
      if (isWide) {
        // `last` is the last step that was output, not step - 1, so the width stays correct where
        // chords are left out. From width 2 to 4 in 4 steps, the first chord has the half widths 1
        // and 1.25.
        halfWidths.push_back(half + grows * last / steps);
        halfWidths.push_back(half + grows * step / steps);
      }
      last = step;
    };
    if (!isStraight(from.bulge) && length > 0) {
      // For a chord of length 2, bulge 1 gives radius 1, the angle pi and the chord's middle as
      // the centre. A smaller positive bulge moves the centre to the left of the chord, a larger
      // one to the right.
      double b = from.bulge, radius = length * (1 + b * b) / (4 * std::abs(b)), sweep = 4 * std::atan(b);
      OdGePoint2d center = from.point + chord * 0.5 + chord.perpVector() * ((1 - b * b) / (4 * b));
      steps = chordsOf(radius + half, sweep, tolerance);
      OdGeVector2d x = from.point - center, y = x.perpVector();
      const auto at = [&](double step) {
        const double angle = sweep * step / steps;
        return center + x * std::cos(angle) + y * std::sin(angle);
      };
      // Thousands of arcs may be outside the view, so use few chords for invisible parts. Dash patterns need the exact
      // length, though.
      const int stretch = std::max(1, steps / 16);
      // Radius around the middle of a stretch that covers half its length, the greatest half width
      // and the thickness. With 64 steps a stretch has 4: steps 1, 5, 9 and so on test the
      // visibility, and an unseen stretch contributes just its last point. Below 32 steps a
      // stretch is a single step, so the test isn't made and the whole arc is output.
      const double reach =
          std::abs(sweep) * radius * stretch / steps / 2 + std::max(half, half + grows) + std::abs(traits_.thickness());
      bool isSeen = true;
      for (int s = 1; s < steps; ++s) {
        if (region() && !pattern && s % stretch == 1) {
          const OdGePoint3d middle = toWorld(plane * OdGePoint3d(at(s - 1 + stretch / 2.0), shape.elevation));
          isSeen = region()->magnification(middle, reach * greatestScale(transforms_.back())) > 0;
        }
        if (isSeen || s % stretch == 0) {
          add(at(s));
          endChord(s);
        }
      }
    }
    add(to.point);
    endChord(steps);
    // Added in ascending order, which the binary search in thickLine() requires.
    if (traits_.thickness() != 0) corners.push_back(points.size() - 1);
    if (!inPieces) continue;
    traits_.setSelectionMarker(i + 1);
    flush();
  }
  flush();
  traits_.setSelectionMarker(marker);
}

// Returns a quadrilateral for each segment that has a length, in the order right start, right end,
// left end, left start, which thickWideLine() relies on. `halfWidths` needs two values per
// segment, including the ignored ones.
std::vector<OdGePoint3dArray> outlineOf(std::span<const OdGePoint3d> points, std::span<const double> halfWidths,
                                        const OdGeVector3d& normal, const WideLineEnds& ends) {
  // Segments of zero length have no direction: ignore them.
  std::vector<size_t> kept;
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    if (!(points[i + 1] - points[i]).isZeroLength()) kept.push_back(i);
  }
  std::vector<OdGePoint3dArray> outline;
  if (kept.empty()) return outline;
  bool isClosed = points.front().isEqualTo(points.back()) && kept.size() > 2;
  auto side = [&](size_t segment) { return normal.crossProduct(points[segment + 1] - points[segment]).normal(); };
  // Miter of two adjacent segments' left edges, for a width of 1. Uses the segment's own side if the miter would be too
  // long.
  auto corner = [&](size_t segment, size_t neighbour, bool isSmooth) {
    OdGeVector3d own = side(segment), sum = own + side(neighbour);
    double square = sum.lengthSqrd();
    // Scales the sum so that its component along the segment's own side is 1, which keeps the
    // width constant up to the corner. At a right angle `square` is 2 and the miter is 1.41 long;
    // at the limit of 0.3 it would be 3.65.
    return isSmooth && square > 0.3 ? sum * (2 / square) : own;
  };
  for (size_t k = 0; k < kept.size(); ++k) {
    size_t i = kept[k];
    size_t before = kept[k ? k - 1 : kept.size() - 1], after = kept[k + 1 < kept.size() ? k + 1 : 0];
    double start = halfWidths[2 * i], end = halfWidths[2 * i + 1];
    auto meets = [](double a, double b) { return std::abs(a - b) <= 1e-9 * std::max(a, b); };
    // Neighbours are joined by a miter only if their widths agree at the common point. At the ends
    // of an open line the neighbour is merely the one from the other end, and the condition
    // excludes it.
    OdGeVector3d a = corner(i, before, (k || isClosed) && meets(halfWidths[2 * before + 1], start)) * start;
    OdGeVector3d b = corner(i, after, (k + 1 < kept.size() || isClosed) && meets(halfWidths[2 * after], end)) * end;
    // Cuts an open end at right angles to the true direction of the arc, which differs from that
    // of its first chord.
    if (!k && !isClosed && !ends.start.isZeroLength()) a = normal.crossProduct(ends.start).normal() * start;
    if (k + 1 == kept.size() && !isClosed && !ends.end.isZeroLength()) b = normal.crossProduct(ends.end).normal() * end;
    OdGePoint3dArray loop{points[i] - a, points[i + 1] - b, points[i + 1] + b, points[i] + a};
    // If a bend is narrower than the line, the inner edge is reversed; prevent the loop from crossing itself.
    const OdGeVector3d ahead = points[i + 1] - points[i];
    if ((loop[1] - loop[0]).dotProduct(ahead) < 0) std::swap(loop[0], loop[1]);
    if ((loop[2] - loop[3]).dotProduct(ahead) < 0) std::swap(loop[2], loop[3]);
    outline.push_back(std::move(loop));
  }
  return outline;
}

void OdGiBaseVectorizer::wideLineOut(Points points, std::span<const double> halfWidths, const OdGeVector3d& normal,
                                     const WideLineEnds& ends) {
  // The widths refer to the object's own coordinates, and the transform may stretch them depending on the direction.
  const OdGeMatrix3d& outwards = transforms_.back();
  std::vector<OdGePoint3dArray> outline;
  // A singular transform can't be undone, so the widths are then applied to the world points
  // directly.
  if (isIdentity_ || outwards.isSingular()) {
    outline = outlineOf(points, halfWidths, normal, ends);
  } else {
    // Goes back to the object's coordinates, builds the outline there and transforms it. If x is
    // stretched twofold, a line along y becomes twice as wide and one along x keeps its width.
    const OdGeMatrix3d back = outwards.inverse();
    OdGePoint3dArray within;
    for (const OdGePoint3d& p : points) within.push_back(back * p);
    outline = outlineOf(within, halfWidths, back * normal, {back * ends.start, back * ends.end});
    for (OdGePoint3dArray& loop : outline)
      for (OdGePoint3d& p : loop) p = outwards * p;
  }
  if (context_->fillMode) return fillOut(outline, {.isNonZero = true, .isInk = true});
  for (OdGePoint3dArray& loop : outline) {
    loop.push_back(loop[0]);
    lineOut(loop, false);
  }
}

void OdGiBaseVectorizer::facesOut(Points vertices, std::span<const int> faces, const OdGiEdgeData* edges,
                                  const OdGiFaceData* faceData) {
  std::unordered_set<uint64_t> drawn;  // edges by their two end points
  drawn.reserve(faces.size());
  int marker = traits_.selectionMarker();
  OdCmEntityColor color = traits_.trueColor();
  size_t edge = 0, face = 0;
  for (size_t at = 0; at < faces.size(); ++face) {
    int count = std::abs(faces[at++]);
    if (at + count > faces.size()) break;
    if (faceData && face < faceData->colors.size()) traits_.setTrueColor(faceData->colors[face]);
    // `edge` also counts edges that are skipped below, because the visibility and markers are
    // listed for every edge of every face.
    for (int i = 0; i < count; ++i, ++edge) {
      int a = faces[at + i], b = faces[at + (i + 1) % count];
      if (edges && edge < edges->visible.size() && !edges->visible[edge]) continue;
      if (a < 0 || b < 0 || a >= int(vertices.size()) || b >= int(vertices.size())) continue;
      // The smaller index goes into the upper half of the key, so 3-7 and 7-3 are the same edge,
      // drawn once with the colour and marker of the first face that shows it. Hidden edges aren't
      // entered, so a neighbouring face can still show them.
      if (!drawn.insert(uint64_t(std::min(a, b)) << 32 | uint64_t(std::max(a, b))).second) continue;
      if (edges && edge < edges->markers.size()) traits_.setSelectionMarker(edges->markers[edge]);
      OdGePoint3d line[] = {vertices[a], vertices[b]};
      lineOut(line, true);
    }
    at += count;
  }
  traits_.setSelectionMarker(marker);
  traits_.setTrueColor(color);
}

void OdGiBaseVectorizer::shell(Points vertices, std::span<const int> faces, const OdGiEdgeData* edges,
                               const OdGiFaceData* faceData) {
  if (isHidden_) return;
  if (isIdentity_) return facesOut(vertices, faces, edges, faceData);
  Points world = toWorld(vertices);
  // A copy, because another call of toWorld() would overwrite the points while they are being
  // used.
  OdGePoint3dArray kept(world.begin(), world.end());
  facesOut(kept, faces, edges, faceData);
}

void OdGiBaseVectorizer::mesh(int rows, int columns, Points points) {
  // Multiplies as size_t, since the product of two large int values could overflow.
  if (rows < 1 || columns < 1 || size_t(rows) * columns > points.size()) return;
  if (rows == 1 || columns == 1) return polyline(points);
  std::vector<int> faces;
  for (int r = 0; r + 1 < rows; ++r) {
    for (int c = 0; c + 1 < columns; ++c) {
      int i = r * columns + c;
      faces.insert(faces.end(), {4, i, i + 1, i + columns + 1, i + columns});
    }
  }
  shell(points, faces);
}

void OdGiBaseVectorizer::area(const OdGiArea& area) {
  if (isHidden_) return;
  std::vector<OdGePoint3dArray> loops;
  for (const OdGePoint3dArray& loop : area.loops) {
    Points world = toWorld(loop);
    loops.emplace_back(world.begin(), world.end());
  }
  std::optional<OdGiGradient> gradient = area.gradient;
  if (gradient) {  // the gradient rotates with its block
    const OdGeVector3d direction =
        transforms_.back() * OdGeVector3d(std::cos(gradient->angle), std::sin(gradient->angle), 0);
    // If the transformed direction is almost parallel to the z axis, it has no usable angle in the
    // plane, and the old one is kept.
    if (std::hypot(direction.x, direction.y) > 1e-9 * direction.length())
      gradient->angle = std::atan2(direction.y, direction.x);
  }
  fillOut(loops, {area.isNonZero, area.inBackgroundColor, gradient ? &*gradient : nullptr});
}

void OdGiBaseVectorizer::image(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v,
                               const std::shared_ptr<const Pixels>& pixels) {
  if (isHidden_ || !pixels) return;
  const OdGeMatrix3d& m = transforms_.back();
  imageOut(m * origin, m * u, m * v, pixels);
}

void OdGiBaseVectorizer::imageOut(const OdGePoint3d& o, const OdGeVector3d& u, const OdGeVector3d& v,
                                  const std::shared_ptr<const Pixels>&) {
  // Default for outputs without images: fills the parallelogram that the image would cover.
  OdGePoint3dArray outline{o, o + u, o + u + v, o + v};
  fillOut({&outline, 1}, {});
}

void OdGiBaseVectorizer::text(const OdGePoint3d& position, const OdGeVector3d& normal, const OdGeVector3d& direction,
                              std::wstring_view text, bool raw, const OdGiTextStyle& style) {
  if (isHidden_) return;
  OdGeVector3d x = direction.normal(), y = normal.crossProduct(x).normal();
  OdGeMatrix3d placed = transforms_.back() * OdGeMatrix3d::coordSystem(position, x, y, normal);
  auto toPlace = [&](const OdGePoint2dArray& line) {
    OdGePoint3dArray points;
    points.reserve(line.size());
    for (OdGePoint2d p : line) points.push_back(placed * OdGePoint3d(p));
    return points;
  };
  if (context_->quickText) {
    TextShape shape = measureText(style, text, raw);
    if (!shape.box.isValid()) return;
    OdGePoint2d a = shape.box.minPoint, b = shape.box.maxPoint;
    lineOut(toPlace({a, {b.x, a.y}, b, {a.x, b.y}, a}), false);
    return textOut(shape, placed);
  }
  TextShape shape = shapeText(style, text, raw);
  // If lettersOut() has written the letters, just the outlines in `unwritten` remain to be filled;
  // otherwise all of them are, so no letter appears twice.
  const bool isWritten = !shape.letters.empty() && lettersOut(shape, style, placed);
  for (const OdGePoint2dArray& stroke : shape.strokes) lineOut(toPlace(stroke), false);
  std::vector<OdGePoint3dArray> outlines;
  for (const OdGePoint2dArray& outline : isWritten ? shape.unwritten : shape.outlines)
    outlines.push_back(toPlace(outline));
  if (!outlines.empty()) fillOut(outlines, {.isNonZero = true, .isInk = true});
  textOut(shape, placed);
}

void OdGiBaseVectorizer::text(const OdGePoint3d& position, const OdGeVector3d& normal, const OdGeVector3d& direction,
                              double height, double width, double oblique, std::wstring_view text) {
  OdGiTextStyle style;
  style.textSize = height;
  style.xScale = width;
  style.obliquingAngle = oblique;
  // The qualified name calls this class's version, even if a derived class overrides text().
  OdGiBaseVectorizer::text(position, normal, direction, text, false, style);
}

// Draws the visible part of an unbounded line.
void OdGiBaseVectorizer::unbounded(const OdGePoint3d& base, const OdGeVector3d& direction, bool isRay) {
  if (isHidden_ || direction.isZeroLength()) return;
  OdGeMatrix3d eye = view_.viewingMatrix() * transforms_.back();
  OdGeVector2d across = (eye * direction).convert2d();
  double reach = view_.fieldWidth() + view_.fieldHeight(), speed = across.length();
  if (speed < 1e-9 * direction.length()) return;  // seen end-on
  // Parameter of the point closest to the origin of the view plane; the visible piece extends by
  // `reach` on both sides of it. With a field of 4 by 3, base (-10, 1) and direction (2, 0), the
  // middle is 5 and the piece runs from 1.5 to 8.5, which is x = -7 to 7. A ray that begins beyond
  // this piece draws nothing.
  double middle = -(eye * base).asVector().convert2d().dotProduct(across) / (speed * speed);
  double from = middle - reach / speed, to = middle + reach / speed;
  if (isRay) from = std::max(from, 0.0);
  if (from >= to) return;
  OdGePoint3d ends[] = {toWorld(base + direction * from), toWorld(base + direction * to)};
  lineOut(ends, true);
}

void OdGiBaseVectorizer::ray(const OdGePoint3d& from, const OdGePoint3d& through) {
  unbounded(from, through - from, true);
}
void OdGiBaseVectorizer::xline(const OdGePoint3d& a, const OdGePoint3d& b) { unbounded(a, b - a, false); }
