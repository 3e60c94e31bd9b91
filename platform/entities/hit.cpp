#include "entities/hit.h"

#include "database/block_record.h"
#include "entities/drawing_context.h"
#include "entities/entity.h"
#include "entities/spatial_index.h"
#include "graphics/face_display.h"
#include "graphics/vectorizer.h"

namespace {

bool isInside(const OdGePoint2dArray& polygon, OdGePoint2d p) {
  bool inside = false;
  for (size_t i = 0, j = polygon.size() - 1; i < polygon.size(); j = i++) {
    OdGePoint2d a = polygon[i], b = polygon[j];
    if ((a.y <= p.y) != (b.y <= p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y)) inside = !inside;
  }
  return inside;
}

bool cross(OdGePoint2d a, OdGePoint2d b, OdGePoint2d c, OdGePoint2d d) {
  OdGeVector2d u = b - a, v = d - c;
  double one = u.crossProduct(c - a), other = u.crossProduct(d - a);
  double three = v.crossProduct(a - c), four = v.crossProduct(b - c);
  if (one == 0 && other == 0 && three == 0 && four == 0) {  // on one line
    OdGeExtents2d first, second;
    first.addPoint(a), first.addPoint(b), second.addPoint(c), second.addPoint(d);
    return first.minPoint.x <= second.maxPoint.x && second.minPoint.x <= first.maxPoint.x &&
           first.minPoint.y <= second.maxPoint.y && second.minPoint.y <= first.maxPoint.y;
  }
  return one * other <= 0 && three * four <= 0;
}

class HitTester final : public OdGiBaseVectorizer, public FaceDisplay {
 public:
  HitTester(const OdGsView& view, const OdGiContext* context, const ViewPrism& region, bool crossing)
      : OdGiBaseVectorizer(view, context), region_(region), crossing_(crossing) {
    OdGeExtents2d box;
    for (OdGePoint2d p : region.polygon) box.addPoint(p);
    middle_ = lerp(box.minPoint, box.maxPoint, 0.5), size_ = (box.maxPoint - box.minPoint).length();
    const OdGePoint2dArray& p = region.polygon;
    isWindow_ = p.size() == 4 && ((p[0].x == p[1].x && p[1].y == p[2].y) || (p[0].y == p[1].y && p[1].x == p[2].x));
  }

  std::optional<Hit> best;
  bool isOutside = false, isDrawn = false;  // a part lies outside; there is anything at all

  bool regenAbort() const override { return !crossing_ && isOutside; }
  const ViewPrism* region() const override { return crossing_ ? &region_ : nullptr; }
  bool showsFaces() const override { return crossing_ && !region_.isFence && viewport().faces; }
  bool showsEdges() const override { return true; }

 protected:
  bool wantsSegments() const override { return true; }

  void lineOut(Points points, bool) override {
    if (!region_.cutsDepth()) return meet(points);
    region_.forEachPiece(points, [this](Points piece) { meet(piece); });
  }

  void fillOut(std::span<const OdGePoint3dArray> loops, const Fill& fill) override {
    for (const OdGePoint3dArray& loop : loops) {
      if (loop.empty()) continue;
      OdGePoint3dArray closed = loop;
      closed.push_back(OdGePoint3d(loop[0]));
      lineOut(closed, false);
    }
    if (!crossing_ || region_.isFence || loops.empty() || fill.inBackgroundColor) return;
    // The region may lie within the filled area.
    int depth = 0;
    for (const OdGePoint3dArray& loop : loops) {
      flat_.clear();
      for (const OdGePoint3d& p : region_.cutsDepth() ? region_.pieceOf(loop) : loop)
        flat_.push_back(region_.seen(p).convert2d());
      depth += !flat_.empty() && isInside(flat_, middle_);
    }
    if (fill.isNonZero ? depth == 0 : depth % 2 == 0) return;
    const OdGePoint3d at = region_.worldOf(OdGePoint3d(middle_, region_.seen(loops[0][0]).z));
    offer(at, at, 0, size_ / 2);  // lines within reach come before the area around them
  }

  void facesOut(Points vertices, std::span<const int> faces, const OdGiEdgeData* edges,
                const OdGiFaceData* faceData) override {
    OdGiBaseVectorizer::facesOut(vertices, faces, edges, faceData);
    if (!showsFaces()) return;
    OdGePoint3dArray outline;
    bool isMet = false;
    const auto offerFace = [&] {
      if (isMet) offerInside(outline);
      isMet = false;
    };
    for (size_t at = 0; at < faces.size();) {
      const int count = faces[at++];
      if (count > 0) offerFace();  // a negative count is a hole in the face before it
      OdGePoint3dArray loop;
      for (int i = 0; i < std::abs(count) && at < faces.size(); ++i, ++at)
        if (faces[at] >= 0 && faces[at] < int(vertices.size())) loop.push_back(vertices[size_t(faces[at])]);
      flat_.clear();
      for (OdGePoint3d& p : loop) p = region_.seen(p), flat_.push_back(p.convert2d());
      if (!flat_.empty() && isInside(flat_, middle_)) isMet = !isMet;
      if (count > 0) outline = std::move(loop);
    }
    offerFace();
  }

 private:
  // Where the middle of the region lies on a flat face, whose corners are given as they are seen.
  void offerInside(const OdGePoint3dArray& face) {
    for (size_t i = 2; i < face.size(); ++i) {
      const OdGeVector3d normal = (face[i - 1] - face[0]).crossProduct(face[i] - face[0]);
      if (std::abs(normal.z) <= 1e-12 * normal.length()) continue;
      const OdGePoint3d middle(middle_.x, middle_.y, face[0].z);
      const double up = -(middle - face[0]).dotProduct(normal) / normal.z;
      const OdGePoint3d at = region_.worldOf(middle + OdGeVector3d(0, 0, up));
      return offer(at, at, 0, size_ / 2);
    }
  }

  void meet(Points points) {
    isDrawn = isDrawn || !points.empty();
    flat_.clear();
    for (const OdGePoint3d& p : points) flat_.push_back(region_.seen(p).convert2d());
    if (!crossing_) return checkInside();
    if (points.size() == 1 && !region_.isFence && isInside(region_.polygon, flat_[0])) offer(points[0], points[0], 0);
    for (size_t i = 0; i + 1 < points.size(); ++i) {
      if (touches(flat_[i], flat_[i + 1])) offer(points[i], points[i + 1], nearest(flat_[i], flat_[i + 1]));
    }
  }

  void checkInside() {
    for (OdGePoint2d p : flat_) {
      if (!isInside(region_.polygon, p)) isOutside = true;
    }
    if (isWindow_ || isOutside) return;
    for (size_t i = 0; i + 1 < flat_.size(); ++i) isOutside |= crossesEdge(flat_[i], flat_[i + 1]);
  }

  bool crossesEdge(OdGePoint2d a, OdGePoint2d b) const {
    const OdGePoint2dArray& polygon = region_.polygon;
    size_t edges = region_.isFence ? polygon.size() - 1 : polygon.size();
    for (size_t i = 0; i < edges; ++i) {
      if (cross(a, b, polygon[i], polygon[(i + 1) % polygon.size()])) return true;
    }
    return false;
  }
  bool touches(OdGePoint2d a, OdGePoint2d b) const {
    return (!region_.isFence && isInside(region_.polygon, a)) || crossesEdge(a, b);
  }

  // The fraction of the way from a to b that comes nearest to the middle.
  double nearest(OdGePoint2d a, OdGePoint2d b) const {
    OdGeVector2d along = b - a;
    double square = along.lengthSqrd();
    return square > 0 ? std::clamp((middle_ - a).dotProduct(along) / square, 0.0, 1.0) : 0;
  }

  void offer(const OdGePoint3d& a, const OdGePoint3d& b, double at, double handicap = 0) {
    OdGePoint3d point = lerp(a, b, at), seen = region_.seen(point);
    for (const Clip& clip : clips()) {
      if (isInside(clip.polygon, (clip.worldToClip * point).convert2d()) == clip.inverted) return;
    }
    double distance = seen.convert2d().distanceTo(middle_) + handicap;
    const double tie = 1e-9 * size_, farther = best ? distance - best->distance : -1;
    const bool isInFront = handicap > 0 && best && seen.z > best->depth + tie;  // of two areas
    if (farther > tie || (farther >= -tie && !isInFront)) return;
    Hit& hit = best.emplace();
    hit.marker = traits().selectionMarker(), hit.point = point, hit.distance = distance, hit.depth = seen.z;
    for (const OdGiDrawable* drawable : path()) {
      auto* object = castTo<OdDbObject>(static_cast<const OdRxObject*>(drawable));
      if (object && !object->objectId().isNull()) hit.path.push_back(object->objectId());
    }
  }

  const ViewPrism& region_;
  bool crossing_;
  OdGePoint2d middle_;
  double size_;
  bool isWindow_;  // convex: its corners tell all
  OdGePoint2dArray flat_;
};

bool test(const OdDbEntity* entity, const OdGsView& view, const OdGiContext& context, const ViewPrism& region,
          bool crossing, Hit& hit) {
  if (!entity || region.polygon.size() < 2) return false;
  HitTester tester(view, &context, region, crossing);
  tester.draw(entity);
  if (!crossing) {
    hit = {};
    hit.path.push_back(entity->objectId());
    return tester.isDrawn && !tester.isOutside;
  }
  if (tester.best) hit = std::move(*tester.best);
  return tester.best.has_value();
}

}  // namespace

bool hit(const OdDbEntity* entity, const OdGsView& view, const ViewPrism& region, bool crossing, Hit& hit) {
  OdGiContextForDbDatabase context(entity ? entity->database() : nullptr, view.viewportId());
  return test(entity, view, context, region, crossing, hit);
}

void eachHit(const OdDbObjectIdArray& ids, const OdGsView& view, const ViewPrism& region, bool crossing,
             const std::function<void(OdDbObjectId, Hit&&)>& found) {
  if (ids.isEmpty()) return;
  const OdGiContextForDbDatabase context(ids[0].database(), view.viewportId());
  for (OdDbObjectId id : ids) {
    Hit at;
    if (auto entity = open<OdDbEntity>(id); test(entity.get(), view, context, region, crossing, at))
      found(id, std::move(at));
  }
}

OdDbObjectId entityAt(OdDbObjectId block, const OdGsView& view, const ViewPrism& region, Hit& best,
                      const std::function<bool(OdDbObjectId)>& isWanted) {
  OdGiContextForDbDatabase context(block.database(), view.viewportId());
  OdDbObjectId found;
  const auto placeOf = drawingPlaces(block);
  const auto look = [&](OdDbObjectId id) {
    Hit at;
    auto entity = open<OdDbEntity>(id);
    if ((isWanted && !isWanted(id)) || !test(entity.get(), view, context, region, true, at)) return true;
    const double closer = best.distance - at.distance, tie = 1e-6 * view.pixelSize();
    if (found.isNull() || closer > tie ||
        (closer > -tie && (at.depth > best.depth + tie || placeOf(id) > placeOf(found)))) {
      best = std::move(at), found = id;
    }
    return true;
  };
  visit(block, region, look), visitSigns(block, view, region, look);
  return found;
}
