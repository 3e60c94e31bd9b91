/*
 * Draws a drawable into a vectorizer that shows nothing and only grows a box in world coordinates.
 * Curves add their exact boxes, while lines, fills and faces add their points. A clip boundary
 * puts the box collected so far aside until its contents are done; clippedBox() then cuts theirs
 * before the two are merged. Blocks that can't enlarge the box are skipped.
 */
#include "graphics/drawn_extents.h"

#include "core/cancellation.h"
#include "geometry/arc3d.h"
#include "geometry/bulge.h"
#include "geometry/nurbs3d.h"
#include "graphics/empty_blocks.h"
#include "graphics/face_display.h"
#include "graphics/vectorizer.h"
#include "graphics/view.h"

namespace {

class ExtentsTaker final : public OdGiBaseVectorizer, public FaceDisplay {
 public:
  ExtentsTaker(const OdGsView& view, const OdGiContext* context) : OdGiBaseVectorizer(view, context) {
    setDeviation(1e300);  // no tessellation, because curves provide exact boxes
  }
  OdGiRegenType regenType() const override { return kOdGiForExtents; }

  bool showsFaces() const override { return false; }
  bool showsEdges() const override { return true; }

  OdGeExtents3d box;

  bool drawBlock(OdDbObjectId block, const std::function<OdGeExtents3d()>& boxOfBlock,
                 const std::function<void()>& parts) override {
    // A skipped block still raises the counter, because it does draw something and empty_ is given
    // this counter.
    if (isWithin(boxOfBlock())) {
      ++drawn_;
      return true;
    }
    empty_.draw(block, traits().layer(), parts, drawn_);
    return true;
  }

  void circularArc(const OdGePoint3d& center, double radius, const OdGeVector3d& normal, const OdGeVector3d& start,
                   double sweep, OdGiArcType) override {
    // A negative sweep turns clockwise about the normal. Flipping the axis makes it positive: -90°
    // about +Z becomes 90° about -Z. The thickness still follows the original normal.
    OdGeVector3d axis = sweep < 0 ? -normal : normal;
    addCurve(OdGeCircArc3d(center, axis, start, radius, 0, std::abs(sweep)), normal);
  }
  void ellipArc(const OdGeEllipArc3d& arc, const OdGeVector3d* normal) override {
    addCurve(arc, normal ? *normal : arc.normal());
  }
  void nurbs(const OdGeNurbCurve3d& curve) override { addCurve(curve, OdGeVector3d::kZAxis); }
  void pline(const OdGiPolyline& shape, int from, int count) override {
    bool isThin = true;
    for (const auto& vertex : shape.vertices) isThin &= vertex.startWidth == 0 && vertex.endWidth == 0;
    if (isThin) {
      OdGeMatrix3d plane = OdGeMatrix3d::planeToWorld(shape.normal);
      int vertices = int(shape.vertices.size()), segments = shape.closed ? vertices : vertices - 1;
      // A count of 0 or less means all segments from `from` on. Four vertices make 3 segments, or
      // 4 if closed, the last one leading from vertex 3 back to 0.
      int end = count > 0 ? std::min(from + count, segments) : segments;
      for (int i = std::max(from, 0); i < end; ++i) {
        const auto &a = shape.vertices[i], &b = shape.vertices[(i + 1) % vertices];
        OdGePoint3d ends[] = {plane * OdGePoint3d(a.point, shape.elevation),
                              plane * OdGePoint3d(b.point, shape.elevation)};
        polyline(ends, &shape.normal);
        if (isStraight(a.bulge) || ends[0].isEqualTo(ends[1])) continue;
        addCurve(OdGeCircArc3d::fromBulge(ends[0], ends[1], a.bulge, shape.normal), shape.normal);
      }
      return;
    }
    double width = 0;
    for (const auto& vertex : shape.vertices) width = std::max(width, vertex.startWidth);
    // Wide polylines are left to the base class, which needs a finite tolerance: a width of 2
    // gives 0.002, and 1e-6 is the lower limit. Exact curves need the huge value back afterwards.
    setDeviation(std::max(width * 1e-3, 1e-6));
    OdGiBaseVectorizer::pline(shape, from, count);
    setDeviation(1e300);
  }
  void facesOut(Points vertices, std::span<const int> faces, const OdGiEdgeData* edges, const OdGiFaceData*) override {
    ++drawn_;
    size_t edge = 0;
    for (size_t at = 0, count = 0; at < faces.size(); at += count) {
      // For each face the list holds a corner count, whose sign is ignored, and then that many
      // vertex indexes. `edge` runs on through all faces, so hidden edges are counted too. A face
      // cut short by the end of the list is dropped.
      count = size_t(std::abs(faces[at++]));
      for (size_t i = 0; i < count && at + count <= faces.size(); ++i, ++edge) {
        if (edges && edge < edges->visible.size() && !edges->visible[edge]) continue;
        for (int corner : {faces[at + i], faces[at + (i + 1) % count]})
          if (corner >= 0 && corner < int(vertices.size())) box.addPoint(vertices[size_t(corner)]);
      }
    }
  }
  void pushClipBoundary(const OdGiClipBoundary& boundary) override {
    OdGiBaseVectorizer::pushClipBoundary(boundary);
    clipped_.push_back({boundary, std::exchange(box, {})});
  }
  void popClipBoundary() override {
    OdGiBaseVectorizer::popClipBoundary();
    const auto [boundary, around] = std::move(clipped_.back());
    clipped_.pop_back();
    // The boundary is placed by the transform in force now, so it must be the same as at the push.
    const OdGeExtents3d left = clippedBox(std::exchange(box, around), boundary, getModelToWorldTransform());
    box.addExt(left);
  }
  void ray(const OdGePoint3d&, const OdGePoint3d&) override {}  // unbounded
  void xline(const OdGePoint3d&, const OdGePoint3d&) override {}

 protected:
  void lineOut(Points points, bool) override {
    ++drawn_;
    for (const OdGePoint3d& p : points) box.addPoint(p);
  }
  void fillOut(std::span<const OdGePoint3dArray> loops, const Fill&) override {
    for (const OdGePoint3dArray& loop : loops) lineOut(loop, false);
  }

 private:
  // If true, the object can't enlarge the box.
  bool isWithin(OdGeExtents3d own) const {
    if (!box.isValid() || !own.isValid()) return false;
    own.transformBy(getModelToWorldTransform());
    // The union equals the present box only if the other one lies inside: 2..5 leaves 0..10 as it
    // is, 8..12 makes it 0..12.
    own.addExt(box);
    return own.minPoint == box.minPoint && own.maxPoint == box.maxPoint;
  }
  void addCurve(const OdGeCurve3d& curve, const OdGeVector3d& normal) {
    ++drawn_;
    OdGeCurve3dPtr moved = curve.transformed(getModelToWorldTransform());
    OdGeExtents3d own;
    if (moved) own = moved->extents();
    if (!own.isValid()) return;
    box.addExt(own);
    // Thickness sweeps the curve along the normal, so the box shifted by that distance bounds the
    // far side: z 0..0 with thickness 5 becomes 0..5.
    OdGeVector3d up = getModelToWorldTransform() * (normal * traits().thickness());
    box.addPoint(own.minPoint + up);
    box.addPoint(own.maxPoint + up);
  }

  struct Clipped {
    OdGiClipBoundary boundary;
    OdGeExtents3d around;  // box of what was drawn before the clip
  };
  std::vector<Clipped> clipped_;
  EmptyBlocks empty_;
  size_t drawn_ = 0;
};

}  // namespace

OdGeExtents3d drawnExtents(const OdGiDrawable& drawable, const OdGiContext* context, const OdGeMatrix3d* turn) {
  throwIfCancelled();
  OdGsView view;
  static const OdGiContext boxesOfTexts = [] {  // draws text as boxes instead of glyphs: there may be millions
    OdGiContext plain;
    plain.quickText = true;
    return plain;
  }();
  ExtentsTaker taker(view, context ? context : &boxesOfTexts);
  if (turn) taker.pushModelTransform(*turn);
  taker.draw(&drawable);
  return taker.box;
}

OdGeExtents3d clippedBox(const OdGeExtents3d& box, const OdGiClipBoundary& clip, const OdGeMatrix3d& placeOfClipped) {
  const OdGeMatrix3d toWorld = placeOfClipped * clip.toClipSpace.inverse();
  // Only a clip plane perpendicular to Z can be applied to x and y alone. An inverted clip keeps
  // what is outside, which may reach all sides of the box.
  if (clip.inverted || !box.isValid() || !toWorld.column(2).isParallelTo(OdGeVector3d::kZAxis)) return box;
  OdGeExtents3d frame;
  for (const OdGePoint2d& point : clip.points) frame.addPoint(toWorld * OdGePoint3d(point));
  // Two points are opposite corners of a rectangle. The other two matter once it is turned: (0,0)
  // and (1,1) turned by 45° would give a frame without width.
  if (clip.points.size() == 2) {
    frame.addPoint(toWorld * OdGePoint3d(clip.points[0].x, clip.points[1].y, 0));
    frame.addPoint(toWorld * OdGePoint3d(clip.points[1].x, clip.points[0].y, 0));
  }
  const OdGeExtents3d left(
      {std::max(box.minPoint.x, frame.minPoint.x), std::max(box.minPoint.y, frame.minPoint.y), box.minPoint.z},
      {std::min(box.maxPoint.x, frame.maxPoint.x), std::min(box.maxPoint.y, frame.maxPoint.y), box.maxPoint.z});
  // Without overlap the minimum exceeds the maximum, as with x 0..1 and a frame of 3..5.
  return left.isValid() ? left : OdGeExtents3d();
}
