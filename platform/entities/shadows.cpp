/*
 * Darkens the pixels of a drawn picture where light is blocked. The model is drawn from each light
 * into depth buffers (Shade); SeenFaces then turns a pixel and its depth back into a point of the
 * model, which is looked up in them. The first castShadows() handles one parallel light and can
 * also darken the ground, the plane z = 0. The second is a coroutine for several lights that
 * pauses between steps, so the objects passed by reference must outlive it.
 */
#include "entities/shadows.h"

#include "graphics/depth_canvas.h"
#include "graphics/light_source.h"
#include "graphics/view.h"

namespace {

constexpr int finest = 1536;  // maximum shadow map resolution in pixels

// A shadow map: the depth buffer of a square view from the light.
class Shade {
 public:
  Shade(OdGsView view, const ShadowCasters& casters)
      : prism_(ViewPrism::all(view)), pixel_(view.pixelSize()), width_(view.width()) {
    view.faces.emplace();
    view.faces->hasEdges = false;
    view.faces->lighting = FaceStyle::kPlain;
    Pixels unused(width_, width_, 0);
    DepthCanvas depths(unused);
    depths.linesLast();  // never drawn: lines cast no shadows
    casters.draw(view, depths);
    // Pixels where nothing was drawn get a depth far behind everything, so that they never block
    // light.
    depths_.reserve(size_t(width_) * size_t(width_));
    for (int y = 0; y < width_; ++y)
      for (int x = 0; x < width_; ++x) depths_.push_back(float(depths.depthAt(x, y).value_or(-1e30)));
  }

  // How much of the light is blocked (0 to 1) at a point of a face with this normal. The depth bias, which prevents the
  // face from shadowing itself, grows with the angle between normal and light.
  double at(const OdGePoint3d& point, const OdGeVector3d& normal, int softness = 1) const {
    const OdGePoint3d inEye = prism_.toView * point;
    // Points nearer to the light than the prism's front can't be in shadow.
    if (inEye.z > prism_.nearest) return 0;
    const OdGeVector3d tilt = prism_.toView * normal;
    const double distance = prism_.perspective.distance, sideways = std::hypot(tilt.x, tilt.y);
    const double nearer = distance ? distance / (distance - inEye.z) : 1;
    // `straight` is small where light grazes the face. There the depth changes much from one map
    // pixel to the next, so `slant` has to raise the bias. It stays 0 for a zero normal, which
    // callers use for the ground, and for a face exactly edge-on, where the division would fail.
    const double straight =
        distance ? std::abs(tilt.dotProduct({inEye.x, inEye.y, inEye.z - distance})) / distance : std::abs(tilt.z);
    const double slant = straight > 0 ? sideways / straight : 0;
    const OdGePoint3d seen = prism_.perspective * inEye;
    // Parallel light at 45 degrees to the face gives a slant of 1 and, with softness 1, a lift of
    // 4 + 3 = 7 pixels.
    const double lift = 4 * nearer + 3 * slant * softness, depth = seen.z / pixel_ + lift;  // in pixels
    const int x = int(std::floor(width_ / 2.0 + seen.x / pixel_)), y = int(std::floor(width_ / 2.0 - seen.y / pixel_));
    // Limits the samples to 11 * 11 = 121. Greater softness spreads them instead: with 10, they
    // are 2 pixels apart. Softness 1 takes 9 neighbouring pixels.
    const int reach = std::min(softness, 5);
    int hidden = 0, all = 0;
    for (int right = -reach; right <= reach; ++right) {
      for (int down = -reach; down <= reach; ++down, ++all) {
        const int u = x + right * softness / reach, v = y + down * softness / reach;
        // Samples outside the map count as lit, because `all` includes them.
        if (u >= 0 && v >= 0 && u < width_ && v < width_) hidden += depths_[size_t(v) * size_t(width_) + u] > depth;
      }
    }
    return double(hidden) / all;
  }

 private:
  const ViewPrism prism_;
  const double pixel_;
  const int width_;
  std::vector<float> depths_;
};

// Position and normal of the visible face at each pixel of the picture.
class SeenFaces {
 public:
  SeenFaces(const DepthCanvas& depths, const OdGsView& view)
      : depths_(depths),
        perspective_(view.perspective()),
        toWorld_(view.viewingMatrix().inverse()),
        size_(view.pixelSize()),
        middle_(view.width() / 2.0),
        up_(view.height() / 2.0) {}

  // Takes the centre of the pixel, with y pointing down in the picture but up in the view. `depth`
  // is in pixels like x and y, hence the same factor.
  OdGePoint3d at(int x, int y, double depth) const {
    return toWorld_ * perspective_.inverse({(x + 0.5 - middle_) * size_, (up_ - y - 0.5) * size_, depth * size_});
  }
  OdGeVector3d sight(int x, int y, double depth) const {  // direction towards the viewer
    return at(x, y, depth + 1) - at(x, y, depth);
  }
  // Points towards the viewer.
  OdGeVector3d normal(int x, int y, double depth) const {
    const OdGePoint3d here = at(x, y, depth);
    const OdGeVector2d slope = depths_.slopeAt(x, y);
    // The slope tells how the depth changes one pixel to the right and one down, which gives two
    // directions within the face. Their cross product may point either way, so it is turned
    // towards the viewer.
    const OdGeVector3d normal =
        (at(x + 1, y, depth + slope.x) - here).crossProduct(at(x, y + 1, depth + slope.y) - here).normal();
    return normal.dotProduct(sight(x, y, depth)) < 0 ? -normal : normal;
  }

 private:
  const DepthCanvas& depths_;
  const Perspective perspective_;
  const OdGeMatrix3d toWorld_;
  const double size_, middle_, up_;
};

// A shadow map for parallel light. Covers only the visible part of the model, to make good use of its resolution.
OdGsView alongRays(const OdGeVector3d& source, const ShadowCasters& casters, const Pixels& picture,
                   const DepthCanvas& depths, const SeenFaces& faces, int width, bool wholeModel) {
  OdGsView view;
  view.setSize(width, width);
  // This view only provides the direction for toLight; its centre and size are replaced once the
  // needed area is known.
  view.setView(casters.box.center(), source, 0, {0, 0}, 1);
  const OdGeMatrix3d toLight = view.viewingMatrix();
  OdGeExtents2d part;
  for (int y = 0; !wholeModel && y < picture.height; y += 2)
    for (int x = 0; x < picture.width; x += 2)
      if (const auto depth = depths.depthAt(x, y)) part.addPoint((toLight * faces.at(x, y, *depth)).convert2d());
  // A shadow on the ground may be cast by parts that the viewer doesn't see, so the visible pixels
  // can't tell the area here.
  if (wholeModel) {
    OdGeExtents3d all = casters.box;
    all.transformBy(toLight);
    part.addPoint(all.minPoint.convert2d());
    part.addPoint(all.maxPoint.convert2d());
  }
  const double size = std::max(part.maxPoint.x - part.minPoint.x, part.maxPoint.y - part.minPoint.y);
  // A margin of 2% keeps the outermost points inside the map. If all points coincide, the size is
  // 1 instead of 0.
  view.setView(casters.box.center(), source, 0, lerp(part.minPoint, part.maxPoint, 0.5), size > 0 ? size * 1.02 : 1);
  return view;
}

// Shadow maps for a lamp: a single one if the model fits into it, otherwise the six sides of a cube.
std::vector<OdGsView> aroundLamp(const LightSource& lamp, const ShadowCasters& casters, int width) {
  const double radius = casters.box.minPoint.distanceTo(casters.box.maxPoint) / 2, widest = 0.3 * OdaPI;
  const OdGeVector3d towardsModel = casters.box.center() - lamp.position;
  // Half the angle at which the lamp sees the sphere around the model: with radius 1 and distance
  // 2 it is asin(0.5), or 30 degrees. A lamp inside the sphere has the model all around it.
  const double away = towardsModel.length(), ofModel = away > radius ? std::asin(radius / away) : OdaPI,
               ofSpot = lamp.isSpot ? lamp.falloff / 2 : OdaPI;
  // Close to the model, but still in front of the lamp if that is inside the sphere.
  const double screen = std::max(radius / 10, away - radius);  // distance of the projection plane
  const auto look = [&](const OdGeVector3d& direction, double half) {
    OdGsView view;
    view.setSize(width, width);
    // Slightly more than 2 * screen * tan(half), so that adjacent sides of the cube overlap and
    // leave no gap at the seams.
    const double across = 2.02 * screen * std::tan(half);
    view.setView(lamp.position, lamp.position + direction.normal() * screen, direction.perpVector(), across, across,
                 true);
    return view;
  };
  // The narrower of the two cones is sufficient. From 54 degrees on, a single projection would
  // become too wide, and the cube is used.
  if (std::min(ofModel, ofSpot) < widest)
    return {ofSpot < ofModel ? look(lamp.direction, ofSpot) : look(towardsModel, ofModel)};
  std::vector<OdGsView> sides;
  // The order +X, -X, +Y, -Y, +Z, -Z is the one that sideOf() relies on; change both together.
  for (const OdGeVector3d& axis : {OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, OdGeVector3d::kZAxis}) {
    sides.push_back(look(axis, OdaPI / 4));
    sides.push_back(look(-axis, OdaPI / 4));
  }
  return sides;
}

// The largest coordinate decides: (1, -3, 2) belongs to -Y, index 3.
size_t sideOf(const OdGeVector3d& direction) {  // index into the result of aroundLamp()
  const double x = std::abs(direction.x), y = std::abs(direction.y), z = std::abs(direction.z);
  if (x >= y && x >= z) return direction.x < 0;
  return y >= z ? 2 + (direction.y < 0) : 4 + (direction.z < 0);
}

}  // namespace

void castShadows(Pixels& picture, const DepthCanvas& depths, const OdGsView& view, const ShadowCasters& casters,
                 const ParallelLight& light) {
  if (!casters.box.isValid()) return;
  const SeenFaces faces(depths, view);
  const ViewPrism prism = ViewPrism::all(view);
  const Shade shade(alongRays(light.source, casters, picture, depths, faces, finest, light.fallsOnGround), casters);
  const OdGeVector3d source = light.source.normal();
  const auto darken = [&](int x, int y, uint32_t color, double part) {
    picture.at(x, y) = over(picture.at(x, y), uint32_t(std::lround(part * 255)) << 24 | color);
  };
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      if (!depths.isOpen(x, y)) continue;
      const auto depth = depths.depthAt(x, y);
      if (light.fallsOnFaces && depth) {
        // Only the direct light is missing in shadow. Faces turned away from it are dark already.
        constexpr double ambient = 0.35, darkest = 0.5;
        const OdGeVector3d normal = faces.normal(x, y, *depth);
        // The share of direct light in the face's brightness limits the darkening. At a cosine of
        // 0.2, `direct` is 0.13 and its share 0.13 / 0.48 = 0.27; a face turned fully to the light
        // would reach 0.65 and is limited to 0.5.
        const double direct = (1 - ambient) * std::clamp(normal.dotProduct(source), 0.0, 1.0);
        if (const double dark = direct > 0 ? shade.at(faces.at(x, y, *depth), normal) : 0; dark > 0)
          darken(x, y, 0, dark * std::min(darkest, direct / (ambient + direct)));
      }
      if (!light.fallsOnGround) continue;
      // Intersection of the line of sight with the ground.
      const OdGePoint3d from = faces.at(x, y, 0);
      const OdGeVector3d sight = faces.sight(x, y, 0);
      // Looking up or level, the viewer doesn't see the top of the ground.
      if (sight.z <= 0) continue;
      const OdGePoint3d at = from - sight * (from.z / sight.z);
      // A face in front of the ground hides it. Both depths are compared in pixels.
      if (depth && prism.seen(at).z / view.pixelSize() <= *depth) continue;
      if (const double dark = shade.at(at, {}); dark > 0) darken(x, y, light.onGround, dark * 0.7);
    }
  }
}

ResumableTask castShadows(Pixels& picture, const DepthCanvas& depths, const OdGsView& view,
                          const ShadowCasters& casters, const std::vector<LightSource>& lights) {
  const auto casting = std::ranges::count_if(lights, &LightSource::castsShadows);
  if (!casters.box.isValid() || !casting) co_return;
  const SeenFaces faces(depths, view);
  constexpr double room = 3e7;  // total pixels for all shadow maps
  // Assumes six maps for each light that casts shadows. A single one would get 2236 pixels and is
  // limited to 1536; four get 1118 each.
  const int width = std::clamp(int(std::sqrt(room / (6.0 * double(casting)))), 128, finest);
  // Indexed like `lights`; the entry of a light without shadows stays empty and blocks nothing.
  std::vector<std::vector<Shade>> shades(lights.size());
  for (size_t i = 0; i < lights.size(); ++i) {
    const LightSource& light = lights[i];
    if (!light.castsShadows) continue;
    const auto views = light.isDistant
                           ? std::vector{alongRays(-light.direction, casters, picture, depths, faces, finest, false)}
                           : aroundLamp(light, casters, width);
    for (const OdGsView& each : views) {
      shades[i].emplace_back(each, casters);
      co_yield ResumableTask::pause;
    }
  }
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      const auto depth = depths.isOpen(x, y) ? depths.depthAt(x, y) : std::nullopt;
      if (!depth) continue;
      const OdGePoint3d here = faces.at(x, y, *depth);
      const OdGeVector3d normal = faces.normal(x, y, *depth);
      std::array<double, 3> all, left;
      // `all` sums up the light without shadows, `left` what remains with them. Both start with
      // the light that is present everywhere, which no shadow removes.
      all.fill(LightSource::everywhere);
      left = all;
      for (size_t i = 0; i < lights.size(); ++i) {
        const LightSource& light = lights[i];
        const double part = light.on(here, normal);
        if (part <= 0) continue;
        const auto& sides = shades[i];
        // A light with one map uses index 0; with six, the direction from the lamp to the point
        // selects the side.
        const double dark = sides.empty() ? 0
                                          : sides[sides.size() > 1 ? sideOf(here - light.position) : 0].at(
                                                here, normal, light.softness);
        for (size_t k = 0; k < 3; ++k) {
          all[k] += part * light.color[k];
          left[k] += part * (1 - dark) * light.color[k];
        }
      }
      // Without any shadow both sums are built from the same numbers and are exactly equal, so the
      // pixel keeps its colour.
      if (all == left) continue;
      uint32_t& pixel = picture.at(x, y);
      // Becomes the opaque alpha byte after three shifts. Each channel is scaled by the ratio of
      // remaining to full brightness: 200 at half brightness becomes 100.
      uint32_t color = 0xFF;
      for (size_t k = 0; k < 3; ++k)
        color = color << 8 |
                uint32_t((pixel >> (16 - 8 * k) & 255) * LightSource::seen(left[k]) / LightSource::seen(all[k]));
      pixel = color;
    }
    if (y % 16 == 15) co_yield ResumableTask::pause;
  }
}
