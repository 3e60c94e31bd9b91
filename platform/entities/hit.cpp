/*
 * Finds the entities that a pick box, window, polygon or fence meets by drawing them into a
 * HitTester, which compares lines, fills and faces with the region instead of painting them. With
 * `crossing`, one touching part makes a hit and the best one is kept; without it, a single part
 * outside rules the entity out. For picking in views with faces, eachSeen() draws all candidates
 * first, so that a shared Cover knows their faces, and only then lets each tester choose its best
 * unhidden hit. entityAt() narrows the hits of several entities to one by distance, depth and
 * drawing order.
 */
#include "entities/hit.h"

#include "core/user_break.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "entities/drawing_context.h"
#include "entities/entity.h"
#include "entities/light.h"
#include "entities/spatial_index.h"
#include "geometry/polygon.h"
#include "graphics/depth_canvas.h"
#include "graphics/face_display.h"
#include "graphics/text_shape.h"
#include "graphics/vectorizer.h"

namespace {

// Tells whether the segments ab and cd meet; touching counts. Each pair of products tells on which
// sides of one segment's line the ends of the other lie.
bool cross(OdGePoint2d a, OdGePoint2d b, OdGePoint2d c, OdGePoint2d d) {
  OdGeVector2d u = b - a, v = d - c;
  double one = u.crossProduct(c - a), other = u.crossProduct(d - a);
  double three = v.crossProduct(a - c), four = v.crossProduct(b - c);
  // On a common line all products are 0, which would pass the test below even for segments far
  // apart, such as x = 0 to 2 and x = 3 to 5. Their extents decide instead. A segment of length 0
  // that lies on the other's line ends up here, too.
  if (one == 0 && other == 0 && three == 0 && four == 0) {  // all collinear
    OdGeExtents2d first, second;
    first.addPoint(a);
    first.addPoint(b);
    second.addPoint(c);
    second.addPoint(d);
    return first.minPoint.x <= second.maxPoint.x && second.minPoint.x <= first.maxPoint.x &&
           first.minPoint.y <= second.maxPoint.y && second.minPoint.y <= first.maxPoint.y;
  }
  return one * other <= 0 && three * four <= 0;
}

// Compares hits on the same entity: the smaller distance wins, and among equal ones the point nearest to the viewer.
bool isBetter(double distance, double depth, const std::optional<Hit>& best, double tie) {
  if (!best) return true;
  // With a tie of 0.01 and a best distance of 1, a distance of 0.98 wins outright, while 1.005
  // wins only if its point is nearer to the viewer by more than 0.01. Larger depths are nearer.
  const double farther = distance - best->distance;
  return farther < -tie || (farther <= tie && depth > best->depth + tie);
}

// The faces within a pick box, used to ignore what they hide.
class Cover {
 public:
  Cover(const OdGsView& view, const ViewPrism& box) : pixel_(view.pixelSize()) {
    for (OdGePoint2d p : box.polygon) {
      // Two pixels of margin, because hides() also looks one pixel beyond the point, which may be
      // at the edge of the box.
      for (double by : {-2 * pixel_, 2 * pixel_}) box_.addPoint(p + OdGeVector2d(by, by));
    }
  }

  void add(std::span<const OdGePoint3dArray> loops) {  // loops are in view coordinates
    OdGeExtents2d extents;
    for (const OdGePoint3d& p : loops[0]) extents.addPoint(p.convert2d());
    // An empty outline has no valid extents and ends here as well, so the code below can rely on a
    // first point.
    if (!extents.isValid() || extents.minPoint.x > box_.maxPoint.x || extents.maxPoint.x < box_.minPoint.x ||
        extents.minPoint.y > box_.maxPoint.y || extents.maxPoint.y < box_.minPoint.y) {
      return;
    }
    // A Face is a single plane, so a twisted outline is added as two halves, each through this
    // method again.
    if (const auto halves = halvesOfTwisted(loops, pixel_ / 10)) {
      for (const OdGePoint3dArray& half : *halves) add({&half, 1});
      return;
    }
    Face face{loops[0][0], {}, {}};
    // The sum over a fan of triangles gives a usable normal even if the outline is concave or
    // starts with collinear points. Its length doesn't matter, since depthAt() uses only ratios.
    for (size_t i = 1; i + 1 < loops[0].size(); ++i)
      face.normal += (loops[0][i] - face.origin).crossProduct(loops[0][i + 1] - face.origin);
    // depthAt() divides by normal.z, and a face seen edge-on covers no area anyway.
    if (std::abs(face.normal.z) <= 1e-9 * face.normal.length()) return;  // the face is seen edge-on
    for (const OdGePoint3dArray& loop : loops) {
      OdGePoint2dArray& flat = face.loops.emplace_back();
      for (const OdGePoint3d& p : loop) flat.push_back(p.convert2d());
    }
    faces_.push_back(std::move(face));
  }

  // An edge is on the surface of its faces, so it is visible if nothing hides the point or a neighbouring pixel.
  bool hides(const OdGePoint3d& seen) const {
    // The point counts as hidden only if all five samples are covered, though different faces may
    // do it. At the silhouette of a body, a neighbouring sample falls beside the face, so the edge
    // stays visible.
    constexpr std::pair<int, int> around[] = {{0, 0}, {1, 0}, {-1, 0}, {0, 1}, {0, -1}};
    const double leeway = pixel_ / 2;  // tessellation error of curved faces; thin tubes must hide lines inside
    return std::ranges::all_of(around, [&](const auto& step) {
      const OdGePoint2d at(seen.x + step.first * pixel_, seen.y + step.second * pixel_);
      return std::ranges::any_of(
          faces_, [&](const Face& face) { return face.depthAt(at) > seen.z + leeway && face.covers(at); });
    });
  }

 private:
  struct Face {
    OdGePoint3d origin;
    OdGeVector3d normal;
    std::vector<OdGePoint2dArray> loops;
    // Solves the plane equation for z: with the origin at (0, 0, 0) and the normal (0, -1, 1), the
    // depth at y = 2 is 2.
    double depthAt(OdGePoint2d p) const {
      return origin.z - (normal.x * (p.x - origin.x) + normal.y * (p.y - origin.y)) / normal.z;
    }
    bool covers(OdGePoint2d p) const {
      // An odd number of loops around the point means inside; within a hole there are two, the
      // outline and the hole.
      return std::ranges::count_if(loops, [&](const auto& loop) { return isInside(loop, p); }) % 2;
    }
  };
  double pixel_;
  OdGeExtents2d box_;
  std::vector<Face> faces_;
};

// Tests the drawn geometry of one entity against the region. Lines end up in meet(), areas and
// text in offer() or offerInside(). With `crossing` the result is in `best`, or in `offers` if
// there is a cover; without it, in isDrawn and isOutside.
class HitTester final : public OdGiBaseVectorizer, public FaceDisplay {
 public:
  HitTester(const OdGsView& view, const OdGiContext* context, const ViewPrism& region, bool crossing)
      : OdGiBaseVectorizer(view, context), region_(region), crossing_(crossing) {
    OdGeExtents2d box;
    for (OdGePoint2d p : region.polygon) box.addPoint(p);
    middle_ = lerp(box.minPoint, box.maxPoint, 0.5);
    // The diagonal is the yardstick for ties and for the ranking in offer().
    size_ = (box.maxPoint - box.minPoint).length();
    const OdGePoint2dArray& p = region.polygon;
    isWindow_ = p.size() == 4 && ((p[0].x == p[1].x && p[1].y == p[2].y) || (p[0].y == p[1].y && p[1].x == p[2].x));
  }

  std::optional<Hit> best;
  bool isEnclosed = false;  // the entity's bounding box is inside the region, so one visible line is enough
  bool takesFirst = false;  // stop at the first hit
  // In views with hidden surfaces: collects the faces in `cover` and all candidate hits in `offers`; see
  // chooseFromOffers().
  Cover* cover = nullptr;
  std::vector<Hit> offers;
  // Call this only after all entities have been drawn, as a later one may add the face that hides
  // an offer. The cheap comparison comes first, so that cover is searched only for offers that
  // would win.
  void chooseFromOffers() {
    for (Hit& offer : offers) {
      if (isBetter(offer.distance, offer.depth, best, tie()) && !cover->hides(region_.seen(offer.point)))
        best = std::move(offer);
    }
  }
  bool isPick = false;                      // text is also hit between its letters
  bool picturesWithin = true;               // images are also hit inside their frame
  bool isOutside = false, isDrawn = false;  // a part is outside the region; anything is drawn at all

  static constexpr int enough = 20000;  // limits on nested parts for one pick box
  int most = enough, parts = 0;

  void pushModelTransform(const OdGeMatrix3d& toParent) override {
    ++parts;
    OdGiBaseVectorizer::pushModelTransform(toParent);
  }
  void draw(const OdGiDrawable* drawable) override {
    ++parts;
    const OdGeMatrix3d outer = toWorld_;
    const auto* object = castTo<OdDbObject>(static_cast<const OdRxObject*>(drawable));
    // Only objects with an ID replace the transform, just as only these get into the path of a
    // hit. So toWorld_ belongs to the last object in that path, and it is put back for the
    // siblings that follow.
    if (object && !object->objectId().isNull()) toWorld_ = getModelToWorldTransform();
    OdGiBaseVectorizer::draw(drawable);
    toWorld_ = outer;
  }
  bool regenAbort() const override {
    // Stops as soon as the answer is certain. An enclosed entity needs one drawn part, a crossing
    // test its first hit if takesFirst is set, and a window test a single part outside.
    return (isEnclosed ? isDrawn : crossing_ ? isMet() : isOutside) || OdGiBaseVectorizer::regenAbort() || isEscTyped();
  }
  // A window test must see the parts outside the region, too, because they decide its result; so
  // it doesn't hand out the region.
  const ViewPrism* region() const override { return crossing_ ? &region_ : nullptr; }
  bool showsFaces() const override { return crossing_ && !region_.isFence && viewport().faces; }
  bool showsEdges() const override { return true; }
  void drawsIsolines(bool on) override { isIsoline_ = on; }

 protected:
  bool wantsSegments() const override { return true; }
  // Limits the parts of block references under a small pick box: when zoomed out far, thousands may be in it, and the
  // user can't aim at a single one. Larger windows don't need to know which part was hit.
  int mostNested() const override {
    constexpr int pickBox = 100;  // pixels
    return best || size_ < pickBox * viewport().pixelSize() ? most : OdGiBaseVectorizer::mostNested();
  }

  void lineOut(Points points, bool) override {
    if ((isEnclosed && isDrawn) || isMet()) return;
    if (clips().empty()) return meetInDepth(points);
    forEachShownPart(points, [this](Points part) { meetInDepth(part); });
  }

  void fillOut(std::span<const OdGePoint3dArray> loops, const Fill& fill) override {
    if (isEnclosed && isDrawn) return;
    // Must be set before the outline is tested and reset before the area is offered: offer()
    // stores it in the hit, and isPattern() takes a nonzero value to mean an outline.
    slack_ = viewport().pixelSize() / 2;  // tolerance for the tessellation of the outline
    for (const OdGePoint3dArray& loop : loops) {
      if (loop.empty()) continue;
      // The loops don't repeat their first point, so the closing edge has to be added.
      OdGePoint3dArray closed = loop;
      closed.push_back(OdGePoint3d(loop[0]));
      lineOut(closed, false);
    }
    for (const Clip& clip : clips()) meetCutEdges(loops, clip);
    slack_ = 0;
    if (!crossing_ || loops.empty() || fill.inBackgroundColor) return;
    std::vector<OdGePoint3dArray> seen;
    for (const OdGePoint3dArray& loop : loops) {
      OdGePoint3dArray piece = region_.cutsDepth() ? region_.pieceOf(loop) : loop;
      for (OdGePoint3d& p : piece) p = region_.seen(p);
      if (!piece.empty()) seen.push_back(std::move(piece));
    }
    if (seen.empty()) return;
    // Comes before the tests below, since a face hides what is behind it even if it isn't hit
    // itself.
    if (hidesOthers()) cover->add(seen);
    if (isPicture_ && !picturesWithin) return;
    // The region may be entirely inside the filled area. A fence counts if it starts inside.
    const OdGePoint2d inside = region_.isFence ? region_.polygon[0] : middle_;
    int depth = 0;
    for (const OdGePoint3dArray& loop : seen) {
      flat_.clear();
      for (const OdGePoint3d& p : loop) flat_.push_back(p.convert2d());
      depth += isInside(flat_, inside);
    }
    // Within an island inside an outline, the depth is 2: a nonzero fill covers that point, an
    // even-odd fill leaves it open.
    if (fill.isNonZero ? depth == 0 : depth % 2 == 0) return;
    const OdGePoint3d at = region_.worldOf(OdGePoint3d(inside, seen[0][0].z));
    offer(at, at, 0, Part::kArea);
  }

  void imageOut(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v,
                const std::shared_ptr<const Pixels>& pixels) override {
    // While this is set, fillOut() offers only the outline of a fill if picturesWithin is false.
    isPicture_ = true;
    OdGiBaseVectorizer::imageOut(origin, u, v, pixels);
    isPicture_ = false;
  }

  void textOut(const TextShape& shape, const OdGeMatrix3d& placed) override {
    if (!isPick || !shape.box.isValid()) return;
    const auto [a, b] = shape.room();
    OdGePoint3dArray corners;
    flat_.clear();
    for (OdGePoint2d corner : {a, OdGePoint2d(b.x, a.y), b, OdGePoint2d(a.x, b.y)}) {
      corners.push_back(region_.seen(placed * OdGePoint3d(corner)));
      flat_.push_back(corners.back().convert2d());
    }
    if (isInside(flat_, middle_)) offerInside(corners, Part::kText);
  }

  void facesOut(Points vertices, std::span<const int> faces, const OdGiEdgeData* edges,
                const OdGiFaceData* faceData) override {
    // The base class goes first and handles the edges; the areas follow here only if the view
    // shows faces.
    OdGiBaseVectorizer::facesOut(vertices, faces, edges, faceData);
    if (!showsFaces()) return;
    std::vector<OdGePoint3dArray> face;
    bool isMet = false;
    const auto offerFace = [&] {
      if (isMet) offerInside(face[0], Part::kArea);
      if (!face.empty() && !face[0].empty() && hidesOthers()) cover->add(face);
      isMet = false;
      face.clear();
    };
    // The list holds a count followed by that many vertex indices: {4, 0, 1, 2, 3, -3, 4, 5, 6} is
    // a quadrilateral with a triangular hole. Indices out of range are left out.
    for (size_t at = 0; at < faces.size();) {
      const int count = faces[at++];
      if (count > 0) offerFace();  // a negative count is a hole in the preceding face
      OdGePoint3dArray loop;
      for (int i = 0; i < std::abs(count) && at < faces.size(); ++i, ++at)
        if (faces[at] >= 0 && faces[at] < int(vertices.size())) loop.push_back(vertices[size_t(faces[at])]);
      flat_.clear();
      for (OdGePoint3d& p : loop) {
        p = region_.seen(p);
        flat_.push_back(p.convert2d());
      }
      // Each loop around the centre flips the state, so a centre within a hole doesn't count as on
      // the face.
      if (!flat_.empty() && isInside(flat_, middle_)) isMet = !isMet;
      if (count > 0 || !face.empty()) face.push_back(std::move(loop));
    }
    // A face is completed only by the start of the next one, so the last one needs this call.
    offerFace();
  }

 private:
  enum class Part { kLine, kText, kArea };

  bool hidesOthers() const {
    const auto& style = viewport().faces;
    // The cover must be tested first: it is set only in views with faces, and `style` may be
    // dereferenced only there. Clipped faces don't count, because add() would receive them whole
    // and hide too much.
    return cover && clips().empty() && style->alpha == 255 && !style->hiddenEdges && !style->edgesOnTop &&
           look().alpha == 255;
  }
  double tie() const { return 1e-3 * size_; }  // differences that the user can't see
  bool isMet() const { return takesFirst && best; }

  // A clipped area gets new edges along the clip boundary.
  void meetCutEdges(std::span<const OdGePoint3dArray> loops, const Clip& clip) {
    // If an area extends beyond the clip on all sides, its own outline is clipped away and only
    // these edges are left to hit. They are found in the plane of the clip and then put back on
    // the area by onArea().
    if (loops.empty() || loops[0].size() < 3) return;
    std::vector<OdGePoint2dArray> flat;
    for (const OdGePoint3dArray& loop : loops) {
      OdGePoint2dArray& points = flat.emplace_back();
      for (const OdGePoint3d& p : loop) points.push_back((clip.worldToClip * p).convert2d());
    }
    const OdGePoint3d origin = clip.worldToClip * loops[0][0];
    OdGeVector3d normal;
    for (size_t i = 1; i + 1 < loops[0].size(); ++i)
      normal += (clip.worldToClip * loops[0][i] - origin).crossProduct(clip.worldToClip * loops[0][i + 1] - origin);
    // onArea() divides by normal.z, which is 0 for an area perpendicular to the clip plane.
    if (std::abs(normal.z) <= 1e-9 * normal.length()) return;
    const OdGeMatrix3d toWorld = clip.worldToClip.inverse();
    const auto onArea = [&](OdGePoint2d p) {
      const OdGeVector2d from = p - origin.convert2d();
      return toWorld * OdGePoint3d(p.x, p.y, origin.z - (normal.x * from.x + normal.y * from.y) / normal.z);
    };
    // j trails i by one and starts at the last corner, so the closing edge is included.
    for (size_t i = 0, j = clip.polygon.size() - 1; i < clip.polygon.size(); j = i++) {
      const OdGePoint2d a = clip.polygon[j], b = clip.polygon[i];
      for (const auto& [from, to] : partsInside(flat, a, b)) {
        const OdGePoint3d edge[] = {onArea(lerp(a, b, from)), onArea(lerp(a, b, to))};
        forEachShownPart(
            edge, [this](Points part) { meetInDepth(part); }, &clip);
      }
    }
  }

  void meetInDepth(Points points) {
    if (!region_.cutsDepth()) return meet(points);
    region_.forEachPiece(points, [this](Points piece) { meet(piece); });
  }

  // Offers the point of a planar face at the centre of the region. Corners are in view coordinates.
  void offerInside(const OdGePoint3dArray& face, Part part) {
    for (size_t i = 2; i < face.size(); ++i) {
      const OdGeVector3d normal = (face[i - 1] - face[0]).crossProduct(face[i] - face[0]);
      // Skips triangles that are degenerate or seen edge-on, as they give no depth at the centre.
      // The first usable one decides for the whole face.
      if (std::abs(normal.z) <= 1e-12 * normal.length()) continue;
      const OdGePoint3d middle(middle_.x, middle_.y, face[0].z);
      const double up = -(middle - face[0]).dotProduct(normal) / normal.z;
      const OdGePoint3d at = region_.worldOf(middle + OdGeVector3d(0, 0, up));
      return offer(at, at, 0, part);
    }
  }

  void meet(Points points) {
    if (isEnclosed && isDrawn) return;
    isDrawn = isDrawn || !points.empty();
    // An enclosed entity passes a window test once anything is drawn. A crossing test goes on,
    // because the caller also wants the point that was hit.
    if (isEnclosed && !crossing_) return;
    flat_.clear();
    for (const OdGePoint3d& p : points) flat_.push_back(region_.seen(p).convert2d());
    if (!crossing_) return checkInside();
    // A single point has no segment for the loop below. A fence encloses nothing, so it can't hit
    // one.
    if (points.size() == 1 && !region_.isFence && isInside(region_.polygon, flat_[0])) offer(points[0], points[0], 0);
    for (size_t i = 0; i + 1 < points.size() && !isMet(); ++i) {
      if (touches(flat_[i], flat_[i + 1])) offer(points[i], points[i + 1], nearest(flat_[i], flat_[i + 1]));
    }
  }

  void checkInside() {
    for (OdGePoint2d p : flat_) {
      if (!isInside(region_.polygon, p)) isOutside = true;
    }
    // With all corners inside, a line can't leave a rectangle, but it can leave a concave polygon,
    // such as from one arm of a U to the other. Touching the boundary counts as leaving here.
    if (isWindow_ || isOutside) return;
    for (size_t i = 0; i + 1 < flat_.size(); ++i) isOutside |= crossesEdge(flat_[i], flat_[i + 1]);
  }

  bool crossesEdge(OdGePoint2d a, OdGePoint2d b) const {
    const OdGePoint2dArray& polygon = region_.polygon;
    // A fence is open, so it has no edge from its last point back to the first.
    size_t edges = region_.isFence ? polygon.size() - 1 : polygon.size();
    for (size_t i = 0; i < edges; ++i) {
      if (cross(a, b, polygon[i], polygon[(i + 1) % polygon.size()])) return true;
    }
    return false;
  }
  bool touches(OdGePoint2d a, OdGePoint2d b) const {
    // Testing one end is enough: if only b is inside, the segment crosses an edge.
    return (!region_.isFence && isInside(region_.polygon, a)) || crossesEdge(a, b);
  }

  // Parameter (0 to 1) of the point on segment ab nearest to the centre of the region.
  double nearest(OdGePoint2d a, OdGePoint2d b) const {
    OdGeVector2d along = b - a;
    double square = along.lengthSqrd();
    // For a = (0, 0), b = (10, 0) and a centre at (3, 4), this gives 30 / 100 = 0.3. A segment of
    // length 0 gives 0.
    return square > 0 ? std::clamp((middle_ - a).dotProduct(along) / square, 0.0, 1.0) : 0;
  }

  // Hatch pattern lines, but not the outline of a fill.
  bool isPattern() const {
    const auto* object = path().empty() ? nullptr : castTo<OdDbObject>(static_cast<const OdRxObject*>(path().back()));
    return object && slack_ == 0 && object->isA()->dxfName() == L"HATCH";
  }

  void offer(const OdGePoint3d& a, const OdGePoint3d& b, double at, Part part = Part::kLine) {
    const OdGePoint3d point = lerp(a, b, at), seen = region_.seen(point);
    // Lines arrive here already cut by the clips, but points of areas and text don't.
    if (part != Part::kLine && !isShown(point)) return;
    // Priorities: lines within the pick box first, then text boxes and hatch patterns, then filled areas. Edges have
    // priority over isolines that end at them.
    const bool isBetweenLines = part == Part::kText || isPattern();
    // In a rectangular pick box with a diagonal of 10, a line that touches it is at most 5 from
    // the centre. So lines get 0 to 5, isolines 2.5 to 7.5, text and patterns 5 to 10, and areas
    // always 10.
    const double handicap = isBetweenLines ? size_ / 2 : isIsoline_ ? size_ / 4 : 0;
    const double distance = part == Part::kArea ? size_ : seen.convert2d().distanceTo(middle_) + handicap;
    // With a cover every candidate is kept, because the best one may turn out to be hidden and the
    // next must take its place.
    if (!cover && !isBetter(distance, seen.z, best, tie())) return;
    Hit& hit = cover ? offers.emplace_back() : best.emplace();
    hit.marker = traits().selectionMarker();
    hit.point = point;
    hit.distance = distance;
    hit.depth = seen.z;
    hit.slack = slack_;
    hit.toWorld = toWorld_;
    for (const OdGiDrawable* drawable : path()) {
      auto* object = castTo<OdDbObject>(static_cast<const OdRxObject*>(drawable));
      if (object && !object->objectId().isNull()) hit.path.push_back(object->objectId());
    }
  }

  const ViewPrism& region_;
  bool crossing_;
  OdGePoint2d middle_;
  OdGeMatrix3d toWorld_;
  double size_, slack_ = 0;
  bool isIsoline_ = false, isPicture_ = false;
  bool isWindow_;  // axis-parallel rectangle: convex, so testing the corners is enough
  OdGePoint2dArray flat_;
};

bool test(const OdDbEntity* entity, const OdGsView& view, const OdGiContext& context, const ViewPrism& region,
          bool crossing, Hit& hit, bool picturesWithin = true, bool isEnclosed = false,
          const OdGiClipBoundary* frame = nullptr) {
  if (!entity || region.polygon.size() < 2) return false;
  HitTester tester(view, &context, region, crossing);
  tester.isEnclosed = isEnclosed;
  tester.picturesWithin = picturesWithin;
  if (frame) tester.pushClipBoundary(*frame);
  tester.draw(entity);
  if (!crossing) {
    hit = {};
    hit.path.push_back(entity->objectId());
    // An entity that draws nothing has no part outside either, so isDrawn is needed to keep it
    // from being selected.
    return tester.isDrawn && !tester.isOutside;
  }
  if (tester.best) hit = std::move(*tester.best);
  return tester.best.has_value();
}

// Calls `found` for each entity that is visible in the region. `forEach` enumerates the entities.
void eachSeen(const std::function<void(const std::function<void(OdDbObjectId)>&)>& forEach, const OdGsView& view,
              const OdGiContext& context, const ViewPrism& region,
              const std::function<void(OdDbObjectId, Hit&&)>& found, bool picturesWithin) {
  if (region.polygon.size() < 2) return;
  int parts = 0;
  const auto draw = [&](const OdDbEntity& entity, HitTester& tester) {
    constexpr int few = 1000;  // minimum, even if preceding entities have used up the limit
    // The entities share one allowance: after 19,500 parts only 500 are left, which is raised to
    // 1000 so that later entities still get a fair test.
    tester.most = std::max(few, HitTester::enough - parts);
    tester.isPick = true;
    tester.picturesWithin = picturesWithin;
    tester.draw(&entity);
    parts += tester.parts;
  };
  // Without faces nothing hides anything, so each entity can be reported at once.
  if (!view.faces) {
    return forEach([&](OdDbObjectId id) {
      const auto entity = open<OdDbEntity>(id);
      if (!entity) return;
      HitTester tester(view, &context, region, true);
      draw(*entity, tester);
      if (tester.best) found(id, std::move(*tester.best));
    });
  }
  Cover cover(view, region);
  std::vector<std::pair<OdDbObjectId, std::unique_ptr<HitTester>>> testers;
  forEach([&](OdDbObjectId id) {
    auto entity = open<OdDbEntity>(id);
    if (!entity) return;
    auto tester = std::make_unique<HitTester>(view, &context, region, true);
    tester->cover = &cover;
    draw(*entity, *tester);
    if (!tester->offers.empty()) testers.emplace_back(id, std::move(tester));
  });
  // The second pass starts when the cover is complete, so the order of the entities has no
  // influence on what hides what.
  for (const auto& [id, tester] : testers) {
    tester->chooseFromOffers();
    if (tester->best) found(id, std::move(*tester->best));
  }
}

}  // namespace

bool hit(const OdDbEntity* entity, const OdGsView& view, const ViewPrism& region, bool crossing, Hit& hit) {
  OdGiContextForDbDatabase context(entity ? entity->database() : nullptr, view.viewportId());
  return test(entity, view, context, region, crossing, hit);
}

bool isSeenIn(const OdDbEntity& entity, const OdGsView& view, const ViewPrism& region) {
  OdGiContextForDbDatabase context(entity.database(), view.viewportId());
  HitTester tester(view, &context, region, true);
  // Only the yes or no matters, so the first hit ends the drawing. There is no cover, so a part
  // behind other faces counts as seen.
  tester.takesFirst = true;
  tester.draw(&entity);
  return tester.best.has_value();
}

void eachHit(const OdDbObjectIdArray& ids, const OdGsView& view, const ViewPrism& region, bool crossing,
             const std::function<void(OdDbObjectId, Hit&&)>& found) {
  if (ids.isEmpty()) return;
  // One context serves all, so the entities must belong to the database of the first.
  const OdGiContextForDbDatabase context(ids[0].database(), view.viewportId());
  for (OdDbObjectId id : ids) {
    Hit at;
    if (auto entity = open<OdDbEntity>(id); test(entity.get(), view, context, region, crossing, at))
      found(id, std::move(at));
  }
}

void eachHitIn(OdDbObjectId block, const OdGsView& view, const ViewPrism& region, bool crossing,
               const std::function<void(OdDbObjectId, Hit&&)>& found, const OdGiClipBoundary* frame) {
  if (!block.database()) return;
  const OdGiContextForDbDatabase context(block.database(), view.viewportId());
  constexpr int lastWithoutSign = 1;  // higher PDMODE values draw point symbols that extend beyond the bounding box
  // Without `encloses`, no entity can take the shortcut for enclosed ones, and each is tested part
  // by part.
  const auto encloses = shortVariable(L"PDMODE") > lastWithoutSign ? nullptr : enclosing(region);
  const InViewOrder order = drawOrderWithBoxes(block, region);
  for (size_t i = 0; i < order.size(); ++i) {
    const auto [id, box] = order[i];
    const auto entity = open<OdDbEntity>(id);
    // Annotative objects have an extension dictionary and may be larger at the current scale than their bounding box
    // says.
    const bool isInside = encloses && entity && box.isValid() && entity->extensionDictionary().isNull() &&
                          id.objectClass() != OdDbLight::desc() && encloses(box);
    if (Hit at; test(entity.get(), view, context, region, crossing, at, false, isInside, frame))
      found(id, std::move(at));
  }
  // The symbols are collected first, so `found` is called only after the visit has ended. They
  // have no box here and can't take the shortcut.
  OdDbObjectIdArray signs;
  visitSymbols(block, view, region, [&](OdDbObjectId id) {
    signs.append(id);
    return true;
  });
  for (OdDbObjectId id : signs) {
    const auto entity = open<OdDbEntity>(id);
    if (Hit at; test(entity.get(), view, context, region, crossing, at, false, false, frame)) found(id, std::move(at));
  }
}

void eachPicked(const OdDbObjectIdArray& ids, const OdGsView& view, const ViewPrism& box,
                const std::function<void(OdDbObjectId, Hit&&)>& found, bool picturesWithin) {
  if (ids.isEmpty()) return;
  const OdGiContextForDbDatabase context(ids[0].database(), view.viewportId());
  // Only the faces of the given entities can hide a hit here.
  eachSeen([&](const auto& test) { std::ranges::for_each(ids, test); }, view, context, box, found, picturesWithin);
}

OdDbObjectId entityAt(OdDbObjectId block, const OdGsView& view, const ViewPrism& region, Hit& best,
                      const std::function<bool(OdDbObjectId)>& isWanted, bool picturesWithin) {
  OdGiContextForDbDatabase context(block.database(), view.viewportId());
  const auto forEach = [&](const std::function<void(OdDbObjectId)>& test) {
    const auto look = [&](OdDbObjectId id) {
      // Unwanted entities aren't drawn at all, so they don't hide the wanted ones behind them.
      if (!isWanted || isWanted(id)) test(id);
      return !isEscTyped();
    };
    visit(block, region, look);
    visitSymbols(block, view, region, look);
  };
  std::vector<std::pair<OdDbObjectId, Hit>> seen;
  eachSeen(
      forEach, view, context, region, [&](OdDbObjectId id, Hit&& at) { seen.emplace_back(id, std::move(at)); },
      picturesWithin);
  const auto keepLeast = [&](const auto& valueOf) {
    const auto slackOf = [&](const Hit& at) { return std::max(1e-3 * view.pixelSize(), at.slack); };
    double most = std::numeric_limits<double>::infinity();
    // Treats each value as a range of plus or minus its slack and keeps those that reach the
    // lowest upper end. With a slack of 0.1, the values 1, 1.15 and 1.3 give a limit of 1.1: 1.15
    // stays, as its range starts at 1.05, and 1.3 goes.
    for (const auto& [id, at] : seen) most = std::min(most, valueOf(at) + slackOf(at));
    std::erase_if(seen, [&](const auto& one) { return valueOf(one.second) - slackOf(one.second) > most; });
  };
  keepLeast([](const Hit& at) { return at.distance; });
  // Depth decides only among those left by distance. It is negated because the largest depth is
  // nearest to the viewer.
  if (view.faces) keepLeast([](const Hit& at) { return -at.depth; });
  const auto placeOf = drawingPlaces(block);
  // Among equals, the one drawn last lies on top. If nothing was hit, `best` is left unchanged.
  const auto last = std::ranges::max_element(seen, {}, [&](const auto& one) { return placeOf(one.first); });
  if (last == seen.end()) return {};
  best = std::move(last->second);
  return last->first;
}
