/*
 * Draws a block's entities around a small screen region into a collector that keeps their faces
 * and drops lines and fills, then tests points against those faces. The constructor gives each
 * visited entity its own Collector, and they all append to the shared faces_. hide() only reads
 * that list, so its answers reflect the drawing at construction time.
 */
#include "entities/faces_in_front.h"

#include "entities/drawing_context.h"
#include "entities/entity.h"
#include "entities/spatial_index.h"
#include "geometry/polygon.h"
#include "graphics/face_display.h"
#include "graphics/vectorizer.h"

class FacesInFront::Collector final : public OdGiBaseVectorizer, public FaceDisplay {
 public:
  Collector(const OdGsView& view, const OdGiContext* context, FacesInFront& to)
      : OdGiBaseVectorizer(view, context), to_(to) {
    for (const OdGePoint2d& corner : to.region_.polygon) box_.addPoint(corner);
  }
  const ViewPrism* region() const override { return &to_.region_; }
  bool showsFaces() const override { return true; }
  bool showsEdges() const override { return false; }

 private:
  void lineOut(Points, bool) override {}
  void fillOut(std::span<const OdGePoint3dArray>, const Fill&) override {}
  // The list holds counts, each followed by that many vertex indices: 4, 0, 1, 2, 3, -3, 4, 5, 6
  // is a quadrilateral with a triangular hole.
  void facesOut(Points vertices, std::span<const int> faces, const OdGiEdgeData*, const OdGiFaceData*) override {
    Face face;
    // Keeps a face only if its outline's box overlaps the region's. The first call finds no loops
    // and stores nothing, so hide() can rely on loops[0].
    const auto take = [&] {
      OdGeExtents2d box;
      if (!face.loops.empty())
        for (const OdGePoint3d& p : face.loops[0]) box.addPoint(p.convert2d());
      if (box.isValid() && box.minPoint.x <= box_.maxPoint.x && box.maxPoint.x >= box_.minPoint.x &&
          box.minPoint.y <= box_.maxPoint.y && box.maxPoint.y >= box_.minPoint.y)
        to_.faces_.push_back(std::move(face));
      face = {};
    };
    for (size_t at = 0; at < faces.size();) {
      const int count = faces[at++];
      if (count > 0) take();  // a negative count is a hole in the preceding face
      OdGePoint3dArray& loop = face.loops.emplace_back();
      for (int i = 0; i < std::abs(count) && at < faces.size(); ++i, ++at)
        if (faces[at] >= 0 && faces[at] < int(vertices.size()))
          loop.push_back(to_.region_.seen(vertices[size_t(faces[at])]));
    }
    take();
  }

  FacesInFront& to_;
  OdGeExtents2d box_;
};

FacesInFront::FacesInFront(OdDbObjectId block, const OdGsView& view, const ViewPrism& region)
    : region_(region), nearness_(5 * view.pixelSize()) {
  const OdGiContextForDbDatabase context(block.database(), view.viewportId());
  visit(block, region, [&](OdDbObjectId id) {
    Collector collector(view, &context, *this);
    if (const auto entity = open<OdDbEntity>(id)) collector.draw(entity.get());
    return true;
  });
}

bool FacesInFront::hide(const OdGePoint3d& point) const {
  const OdGePoint3d p = region_.seen(point);
  return std::ranges::any_of(faces_, [&](const Face& face) {
    const OdGePoint3dArray& outline = face.loops[0];
    // Even-odd rule: a point inside the outline and one hole is in two loops, so the face doesn't
    // cover it.
    if (std::ranges::count_if(face.loops, [&](const auto& loop) { return isInside(loop, p.convert2d()); }) % 2 == 0)
      return false;
    for (size_t i = 2; i < outline.size(); ++i) {
      const OdGeVector3d normal = (outline[i - 1] - outline[0]).crossProduct(outline[i] - outline[0]);
      // Skips planes seen edge-on, and the zero normals of repeated or collinear corners.
      if (std::abs(normal.z) <= 1e-9 * normal.length()) continue;
      // Solves the plane for z at p: with outline[0] = (0, 0, 2), normal (1, 0, 1) and p.x = 1
      // this gives 1. Larger z is nearer to the viewer.
      return -(OdGePoint3d(p.x, p.y, outline[0].z) - outline[0]).dotProduct(normal) / normal.z + outline[0].z >
             p.z + nearness_;
    }
    return false;
  });
}
