#include "entities/shadows.h"

#include "graphics/depth_canvas.h"
#include "graphics/view.h"

namespace {

constexpr int lightPixels = 1536;  // as finely the light looks at the model

class Shade {
 public:
  Shade(const ParallelLight& light, const OdGeExtents2d& part, OdGsView view)
      : view_(std::move(view)), pixels_(lightPixels, lightPixels, 0), depths_(pixels_) {
    const double size = std::max(part.maxPoint.x - part.minPoint.x, part.maxPoint.y - part.minPoint.y);
    view_.setView(light.model.center(), light.source, 0, lerp(part.minPoint, part.maxPoint, 0.5), size * 1.02);
    view_.faces.emplace();
    view_.faces->hasEdges = false, view_.faces->lighting = FaceStyle::kPlain;
    depths_.linesLast();  // that is never: lines cast no shadows
    light.draw(view_, depths_);
  }

  // 0 to 1: how much of the light something keeps away. A face doesn't lie in its own shadow, and the less so the more
  // it slants away from the light.
  double at(const OdGePoint3d& point, double slant) const {
    const double lift = 4 + 3 * slant;  // pixels
    const auto seen = view_.project(point);
    if (!seen) return 0;
    int hidden = 0;
    for (int right = -1; right <= 1; ++right) {
      for (int down = -1; down <= 1; ++down) {
        const auto depth = depths_.depthAt(int(seen->x) + right, lightPixels - 1 - int(seen->y) + down);
        hidden += depth && *depth > seen->z + lift;
      }
    }
    return hidden / 9.0;
  }

 private:
  OdGsView view_;
  Pixels pixels_;
  DepthCanvas depths_;
};

}  // namespace

void castShadows(Pixels& picture, const DepthCanvas& depths, const OdGsView& view, const ParallelLight& light) {
  if (!light.model.isValid() || !view.faces) return;
  const ViewPrism prism = ViewPrism::all(view);
  const OdGeMatrix3d toWorld = prism.toView.inverse();
  const double size = view.pixelSize(), middle = view.width() / 2.0, up = view.height() / 2.0;
  const auto worldOf = [&](int x, int y, double depth) {
    return toWorld * prism.perspective.inverse({(x + 0.5 - middle) * size, (up - y - 0.5) * size, depth * size});
  };

  const OdGeVector3d source = light.source.normal();
  // A point of the same face: the nearer one of both neighbours.
  const auto beside = [&](int x, int y, double depth, int right, int down) {
    const auto next = depths.depthAt(x + right, y + down), last = depths.depthAt(x - right, y - down);
    const bool isNext = next && (!last || std::abs(*next - depth) <= std::abs(*last - depth));
    const double other = isNext ? *next : 2 * depth - last.value_or(depth);
    return worldOf(x + right, y + down, other);
  };

  // The light looks at no more than what can be seen, so that its pixels are small.
  OdGsView fromLight;
  fromLight.setSize(lightPixels, lightPixels);
  fromLight.setView(light.model.center(), light.source, 0, {0, 0}, 1);
  const OdGeMatrix3d toLight = fromLight.viewingMatrix();
  OdGeExtents3d all = light.model;
  all.transformBy(toLight);
  OdGeExtents2d part;
  const bool onGround = view.faces->groundShadows, onFaces = view.faces->shadows;
  for (int y = 0; onFaces && y < picture.height; y += 2)
    for (int x = 0; x < picture.width; x += 2)
      if (const auto depth = depths.depthAt(x, y)) part.addPoint((toLight * worldOf(x, y, *depth)).convert2d());
  if (onGround) part.addPoint(all.minPoint.convert2d()), part.addPoint(all.maxPoint.convert2d());
  if (!(part.maxPoint.x > part.minPoint.x) || !(part.maxPoint.y > part.minPoint.y)) return;
  const Shade shade(light, part, fromLight);

  const auto darken = [&](int x, int y, uint32_t color, double part) {
    picture.at(x, y) = 0xFF000000 | mixed(picture.at(x, y), color, part);
  };
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      if (!depths.isOpen(x, y)) continue;
      const auto depth = depths.depthAt(x, y);
      if (onFaces && depth) {
        // What looks away from the light is dark already.
        const OdGePoint3d here = worldOf(x, y, *depth);
        const OdGeVector3d normal = (beside(x, y, *depth, 1, 0) - here).crossProduct(beside(x, y, *depth, 0, 1) - here);
        const double sideways = normal.crossProduct(source).length(), straight = std::abs(normal.dotProduct(source));
        const OdGeVector3d sight = worldOf(x, y, *depth + 1) - here;
        const bool looksAway = normal.dotProduct(source) * normal.dotProduct(sight) <= 0 || straight * 20 < sideways;
        if (const double dark = looksAway ? 0 : shade.at(here, sideways / straight); dark > 0)
          darken(x, y, 0, dark * 0.5);
      }
      if (!onGround) continue;
      // Where the line of sight meets the ground.
      const OdGePoint3d from = worldOf(x, y, 0);
      const OdGeVector3d sight = worldOf(x, y, 1) - from;  // towards the viewer
      if (sight.z <= 0) continue;
      const OdGePoint3d at = from - sight * (from.z / sight.z);
      if (depth && prism.seen(at).z / size <= *depth) continue;
      if (const double dark = shade.at(at, 0); dark > 0) darken(x, y, light.onGround, dark * 0.7);
    }
  }
}
