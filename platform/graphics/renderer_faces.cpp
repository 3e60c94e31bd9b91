// The renderer's part for shaded views: faces with lighting, hidden surfaces and edges, and images among them.
#include "core/cancellation.h"
#include "core/missing_files.h"
#include "core/translation.h"
#include "graphics/light_source.h"
#include "graphics/renderer.h"
#include "graphics/shell_cache.h"

static uint32_t grayOf(uint32_t rgb) { return uint32_t(std::lround(brightness(rgb) * 255)) * 0x10101; }

Renderer::Paint Renderer::paintOf(const Look& look, bool isMaterial) const {
  const FaceStyle& style = *viewport().faces;
  // Colour 7 is black on paper. Faces use grey instead, so that their shading is visible.
  const bool isSeven = look.color.isByACI() && look.color.colorIndex() == 7;
  // Pens that plot everything black would hide the shading, so use shades of grey.
  const PlotPen* const pen = penOf(look);
  const bool isGray = pen ? pen->isColorless() : options_.pens && options_.pens->areColorless;
  const uint32_t own = argb(look), color = isSeven ? (own & 0xFF000000) | (isLight_ ? 0xC0C0C0 : 0xFFFFFF) : own;
  uint32_t rgb = (isGray && !isSeven ? look.color.rgb() : color) & 0xFFFFFF;
  if (style.colors == FaceStyle::kBackground) rgb = options_.background & 0xFFFFFF;
  if (style.colors == FaceStyle::kOneColor) rgb = style.color.rgb();
  if (style.colors == FaceStyle::kTinted) rgb = mixed(rgb, style.color.rgb(), 0.5);
  if (style.colors == FaceStyle::kPale) rgb = mixed(rgb, grayOf(rgb), 0.5);
  if (isGray) rgb = grayOf(rgb);
  const bool isLit = style.lighting != FaceStyle::kPlain && style.colors != FaceStyle::kBackground;
  return {(color >> 24) * style.alpha / 255 << 24 | (rgb & 0xFFFFFF), isLit, isMaterial ? 0 : style.shine, isGray};
}

// Strength of the highlight. `between` is the cosine between the normal and the bisector of light and view directions
// (Blinn-Phong).
static double gleamOf(double between, double shine) {
  constexpr double least = 0.1;
  static double known = 0, dark = 0;  // cached: below `dark` there is no highlight
  if (shine != known) {
    known = shine;
    dark = std::pow(least, shine / 30);
  }
  return between <= dark ? 0 : (std::pow(between, 30 / shine) - least) * 0.8;
}

// With thousands of lights a picture takes minutes, so the user can switch them off with Esc.
void Renderer::checkLightingInterrupt() {
  lampsSeen_ = 0;
  if (!isCancelledByUser()) return;
  unlitIn = searchRound();
  lights = nullptr;
  kvutPrintf(Text{0, L"\nCancelled. Lighting is off until the next REGEN."});
}

// Colour of a face at a point. With the default light, a face is darker the more it is turned away from the viewer.
uint32_t Renderer::lit(const Paint& paint, const OdGePoint3d& at, const OdGeVector3d& normal) {
  constexpr size_t aMoment = 1 << 20;
  if (lights && (lampsSeen_ += lights->size()) > aMoment) checkLightingInterrupt();
  const uint32_t rgb = paint.argb & 0xFFFFFF, alpha = paint.argb & 0xFF000000;
  constexpr double everywhere = 0.35;
  const OdGeVector3d seen = region_.toView * normal;
  const double length = seen.length();
  const bool isWarmToCool = viewport().faces->lighting == FaceStyle::kWarmToCool;
  std::array<double, 3> light;
  double gleam = 0;
  if (!lights || isWarmToCool) {
    // The default light is slightly off-centre, so that adjacent sides of a box differ.
    static const OdGeVector3d halfway = (usualLight.normal() + OdGeVector3d::kZAxis).normal();
    const double part = length == 0 ? 1 : seen.dotProduct(usualLight) / length;
    light.fill(everywhere + (1 - everywhere) * std::clamp(part, 0.0, 1.0));
    if (paint.shine > 0 && length > 0) gleam = gleamOf(seen.dotProduct(halfway) / length, paint.shine);
  } else {
    light.fill(LightSource::everywhere);
    const OdGeVector3d sight = sightFrom(at);
    for (const LightSource& source : *lights) {
      const double part = source.on(at, normal);
      for (size_t i = 0; i < 3; ++i) light[i] += part * source.color[i];
      if (paint.shine <= 0 || part <= 0 || length == 0) continue;
      const OdGeVector3d ray = region_.toView * (source.isDistant ? source.direction : at - source.position);
      const OdGeVector3d halfway = (sight - ray.normal()).normal();
      const double strength = *std::ranges::max_element(source.color);
      gleam = std::max(gleam, gleamOf(seen.dotProduct(halfway) / length, paint.shine) * std::min(strength, 1.0));
    }
    for (double& each : light) each = LightSource::seen(each);
  }
  uint32_t color = 0;
  if (isWarmToCool) {
    constexpr uint32_t warm = 0xFFE6A0, cool = 0x3C50A0;
    const double part = length == 0 ? 1 : seen.dotProduct(usualLight) / length;
    color = mixed(rgb, mixed(cool, warm, std::clamp(part, 0.0, 1.0)), 0.5);
    light.fill(1);
  } else {
    color = rgb;
  }
  const auto part = [&](int shift) {
    const double value = std::min(255.0, (color >> shift & 255) * light[size_t(2 - shift / 8)]);
    return uint32_t(value + (255 - value) * gleam) << shift;
  };
  color = part(16) | part(8) | part(0);
  return alpha | (paint.isGray ? grayOf(color) : color);
}

// Objects without depth buffer, such as highlighted ones, always show their edges.
bool Renderer::showsEdges() const { return !depths || viewport().faces->hasEdges; }
bool Renderer::showsIsolines() const { return !depths || viewport().faces->hasIsolines; }

static bool hasDent(const OdGePoint3dArray& quad) {
  const auto normal = [&](size_t i) {
    return (quad[(i + 1) % 4] - quad[i]).crossProduct(quad[(i + 2) % 4] - quad[(i + 1) % 4]);
  };
  for (size_t i = 1; i < 4; ++i)
    if (normal(0).dotProduct(normal(i)) <= 0) return true;
  return false;
}

// Whether all points are between the clipping planes and in front of the camera.
static bool isBetweenDepths(const ViewPrism& region, std::span<const OdGePoint3d> points) {
  if (!region.cutsDepth()) return true;
  const auto rounding = [](double depth) { return 1e-6 * std::abs(depth) + 1e-9; };
  const double nearest = region.nearest + rounding(region.nearest),
               farthest = region.farthest - rounding(region.farthest);
  return std::ranges::all_of(points, [&](const OdGePoint3d& p) {
    const double depth = (region.toView * p).z;
    return depth >= farthest && depth <= nearest;
  });
}

// Direction to the camera in view coordinates.
OdGeVector3d Renderer::sightFrom(const OdGePoint3d& at) const {
  const Perspective& eye = region_.perspective;
  if (!eye.distance) return OdGeVector3d::kZAxis;
  return (OdGePoint3d(eye.eye.x, eye.eye.y, eye.distance) - region_.toView * at).normal();
}

// Flips the normal to the visible side of the face.
OdGeVector3d Renderer::towardsViewer(const OdGePoint3d& at, const OdGeVector3d& normal) const {
  return (region_.toView * normal).dotProduct(sightFrom(at)) < 0 ? -normal : normal;
}

static OdGePoint3d middleOf(std::span<const OdGePoint3d> outline) {
  OdGeVector3d sum;
  for (const OdGePoint3d& p : outline) sum += p.asVector();
  return OdGePoint3d() + sum / double(std::max<size_t>(outline.size(), 1));
}

// Per-pixel lighting, because the cone of a lamp may end in the middle of a face.
void Renderer::drawInLamplight(std::span<const OdGePoint3dArray> seen, const OdGePoint3dArray& face, const Paint& paint,
                               const Normals& normals) {
  const OdGeVector3d flat = towardsViewer(middleOf(face), normalOf(face).normalize());
  const bool isRound = normals.size() == 3 && face.size() == 3;
  std::array<OdGeVector3d, 3> corners;
  for (size_t i = 0; isRound && i < 3; ++i) corners[i] = normals[i].dotProduct(flat) < 0 ? -normals[i] : normals[i];
  const OdGeVector3d u = isRound ? face[1] - face[0] : OdGeVector3d(), v = isRound ? face[2] - face[0] : OdGeVector3d();
  const double uu = u.dotProduct(u), uv = u.dotProduct(v), vv = v.dotProduct(v), area = uu * vv - uv * uv;
  // For intersecting the line of sight with the plane of the face.
  const OdGeVector3d across = region_.toView * flat;
  const double depth = across.dotProduct((region_.toView * face[0]).asVector());
  const Perspective& eye = region_.perspective;
  const OdGePoint3d from(eye.eye.x, eye.eye.y, eye.distance);
  const double size = viewport().pixelSize(), middle = viewport().width() / 2.0, half = viewport().height() / 2.0;
  const auto color = [=, this, toWorld = region_.toView.inverse(), origin = face[0]](double x, double y) {
    const OdGePoint3d onScreen((x - middle) * size, (half - y) * size, 0);
    const OdGeVector3d sight = eye.distance ? onScreen - from : OdGeVector3d::kZAxis;
    const double distance = (depth - across.dotProduct(onScreen.asVector())) / across.dotProduct(sight);
    const OdGePoint3d at = toWorld * (onScreen + sight * distance);
    if (!isRound || area <= 0) return lit(paint, at, flat);
    const double alongU = (at - origin).dotProduct(u), alongV = (at - origin).dotProduct(v);
    const double second = (vv * alongU - uv * alongV) / area, third = (uu * alongV - uv * alongU) / area;
    return lit(paint, at, (corners[0] * (1 - second - third) + corners[1] * second + corners[2] * third).normalize());
  };
  depths->face(seen, paint.argb >> 24 == 255, color);
}

void Renderer::drawFace(std::span<const OdGePoint3dArray> loops, const Paint& paint, const Normals& normals) {
  const OdGePoint3dArray& outer = loops[0];
  const bool isLamplit = lights && paint.isLit && viewport().faces->lighting == FaceStyle::kLit;
  if (isLamplit && loops.size() == 1 && normals.size() == 4 && outer.size() == 4 && !hasDent(outer)) {
    for (const size_t next : {1u, 2u}) {
      const OdGePoint3dArray half{outer[0], outer[next], outer[next + 1]};
      drawFace({&half, 1}, paint, {normals[0], normals[next], normals[next + 1]});
    }
    return;
  }
  std::vector<OdGePoint3dArray> seen;
  bool isWhole = true;
  for (const OdGePoint3dArray& loop : loops) {
    const bool isLoopWhole = !isFarOff_ && isBetweenDepths(region_, loop);
    isWhole &= isLoopWhole;
    seen.push_back(solidPoints(isLoopWhole ? loop : region_.pieceInSight(loop)));
  }
  // When zoomed in this closely, the depth buffer can't distinguish the front of a body from its back, so skip back
  // faces.
  const FaceStyle& style = *viewport().faces;
  const bool showsBacks = paint.argb >> 24 != 255 || !clips().empty() || style.intersections || style.haloGap;
  if (const auto backs = hiddenBacks(); isFarOff_ && !showsBacks && backs != DepthCanvas::kShowBacks) {
    const double turn = normalOf(seen[0]).z;
    if (backs == DepthCanvas::kHideClockwise ? turn >= 0 : turn <= 0) return;
  }
  if (!paint.isLit) return depths->face(seen, paint.argb);
  if (isLamplit && outer.size() > 2) return drawInLamplight(seen, outer, paint, normals);
  const size_t count = outer.size();
  const OdGePoint3d middle = middleOf(outer);
  const OdGeVector3d flat = towardsViewer(middle, normalOf(outer).normalize());
  if (isWhole && loops.size() == 1 && normals.size() == count && (count == 3 || (count == 4 && !hasDent(outer)))) {
    std::array<uint32_t, 4> colors{};
    for (size_t i = 0; i < count; ++i)
      colors[i] = lit(paint, outer[i], normals[i].dotProduct(flat) < 0 ? -normals[i] : normals[i]);
    if (std::any_of(colors.begin() + 1, colors.begin() + ptrdiff_t(count), [&](auto c) { return c != colors[0]; })) {
      for (size_t i = 1; i + 1 < count; ++i)
        depths->triangle({seen[0][0], seen[0][i], seen[0][i + 1]},
                         DepthCanvas::Shades{colors[0], colors[i], colors[i + 1]});
      return;
    }
  }
  depths->face(seen, lit(paint, middle, flat));
}

// Which faces of closed opaque bodies to skip as back faces. On the screen y points down, so clockwise and
// counter-clockwise are exchanged.
DepthCanvas::Backs Renderer::hiddenBacks() const {
  if (!kept_ || !kept_->closedBody) return DepthCanvas::kShowBacks;
  const OdGeMatrix3d& toWorld = getModelToWorldTransform();
  if (region_.cutsDepth()) {
    const auto& [low, high] = *kept_->closedBody;
    OdGePoint3dArray corners;
    for (int i = 0; i < 8; ++i)
      corners.push_back(toWorld * OdGePoint3d(i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z));
    if (!isBetweenDepths(region_, corners)) return DepthCanvas::kShowBacks;
  }
  return toWorld.det() > 0 ? DepthCanvas::kHideClockwise : DepthCanvas::kHideAnticlockwise;
}

// Fast path for shells of triangles, which most bodies are: shades only the triangles that are visible. Returns false
// if there are other faces.
bool Renderer::drawTriangles(Points vertices, std::span<const int> faces, const Paint& paint, bool isSmooth) {
  if (!areWhole_ || isFarOff_) return false;
  if (lights && paint.isLit && viewport().faces->lighting == FaceStyle::kLit) return false;
  if (kept_ ? !kept_->isTriangles : !areTriangles(faces, vertices.size())) return false;
  const bool isOpaque = paint.argb >> 24 == 255;
  const DepthCanvas::Backs backs = hiddenBacks();
  if (!paint.isLit) {
    const auto plain = [&](size_t) { return DepthCanvas::Shades{paint.argb, paint.argb, paint.argb}; };
    depths->triangles(places_, faces, isOpaque, std::cref(plain), backs);
    return true;
  }
  // Under non-uniform scaling the cached normals are wrong.
  const OdGeMatrix3d& toWorld = getModelToWorldTransform();
  const bool isPlaced = !toWorld.isEqualTo(OdGeMatrix3d::kIdentity);
  const ShellCache* const kept = kept_ && (!isPlaced || toWorld.isUniScaledOrtho()) ? kept_ : nullptr;
  const CornerNormals corners(vertices, faces);
  lit_.assign(isSmooth ? vertices.size() : 0, {});
  const auto shades = [&](size_t at) {
    std::array<OdGePoint3d, 3> outline;
    for (size_t i = 0; i < 3; ++i) outline[i] = vertices[size_t(faces[at + 1 + i])];
    const OdGePoint3d middle = middleOf(outline);
    const OdGeVector3d flat = towardsViewer(middle, normalOf(outline).normalize());
    DepthCanvas::Shades colors{};
    for (size_t i = 0; isSmooth && i < 3; ++i) {
      const size_t vertex = size_t(faces[at + 1 + i]);
      OdGeVector3d normal = kept ? kept->normalAt(at + 1 + i) : corners.at(at / 4, vertex);
      if (kept && isPlaced) normal = (toWorld * normal).normalize();
      if (normal.dotProduct(flat) < 0) normal = -normal;
      Lit& one = lit_[vertex];
      const bool isSame = one.normal.x == normal.x && one.normal.y == normal.y && one.normal.z == normal.z;
      if (!one.argb || !isSame) one = {normal, lit(paint, outline[i], normal)};
      colors[i] = one.argb;
    }
    if (colors[0] == colors[1] && colors[0] == colors[2]) colors.fill(lit(paint, middle, flat));
    return colors;
  };
  depths->triangles(places_, faces, isOpaque, std::cref(shades), backs);
  return true;
}

// Fast path for unlit faces. Returns false if some have holes or aren't completely in view.
bool Renderer::drawPlain(std::span<const int> faces, uint32_t argb) {
  const auto isKnown = [&](int corner) { return corner >= 0 && size_t(corner) < places_.size(); };
  for (size_t at = 0; at < faces.size(); at += size_t(faces[at]) + 1)
    if (!areWhole_ || isFarOff_ || faces[at] < 1 || size_t(faces[at]) >= faces.size() - at ||
        !std::ranges::all_of(faces.subspan(at + 1, size_t(faces[at])), isKnown))
      return false;
  OdGePoint3dArray outline;
  for (size_t at = 0; at < faces.size(); at += size_t(faces[at]) + 1) {
    outline.clear();
    for (const int corner : faces.subspan(at + 1, size_t(faces[at])))
      outline.push_back(OdGePoint3d(places_.data()[corner]));
    depths->face({&outline, 1}, argb);
  }
  return true;
}

void Renderer::nameObject() const {
  if (!viewport().faces->intersections && !viewport().faces->haloGap) return;
  depths->object = 0;
  for (const OdGiDrawable* drawable : path()) depths->object = depths->object * 31 + size_t(drawable);
}

// Silhouettes of curved surfaces: edges between a facet that faces the viewer and one that doesn't.
void Renderer::drawSilhouettes(Points vertices, std::span<const int> faces) {
  const OdGePoint3d* const seen = places_.data();
  looksHere_.resize(faces.size());  // indexed by the start of the facet in `faces`
  bool isAnyHere = false, isAnyAway = false;
  const auto note = [&](size_t facet, double area) {
    looksHere_[facet] = area > 0;
    (area > 0 ? isAnyHere : isAnyAway) = true;
  };
  const bool areTriangles = kept_ && kept_->isTriangles;
  for (size_t at = 0; areTriangles && at < faces.size(); at += 4) {
    const OdGePoint3d &a = seen[faces[at + 1]], &b = seen[faces[at + 2]], &c = seen[faces[at + 3]];
    note(at, a.x * b.y - b.x * a.y + (b.x * c.y - c.x * b.y) + (c.x * a.y - a.x * c.y));
  }
  for (size_t at = 0; !areTriangles && at < faces.size();) {
    const size_t facet = at;
    const int count = faces[at++];
    const std::span<const int> corners = faces.subspan(at, std::min(size_t(std::abs(count)), faces.size() - at));
    at += corners.size();
    if (count < 3 || std::ranges::any_of(corners, [&](int i) { return i < 0 || i >= int(vertices.size()); })) continue;
    double area = 0;
    for (size_t i = 0; i < corners.size(); ++i) {
      const OdGePoint3d &a = seen[corners[i]], &b = seen[corners[i + 1 < corners.size() ? i + 1 : 0]];
      area += a.x * b.y - b.x * a.y;
    }
    note(facet, area);
  }
  if (!isAnyHere || !isAnyAway) return;
  if (kept_)
    for (const int facet : kept_->foldedFacets()) looksHere_[size_t(facet)] = !looksHere_[size_t(facet)];
  const double width = lineWidth(look());
  setPen(argb(look()));
  if (depths) depths->darkOnFaces = false;
  const auto corner = [&](int facet, int place, int next) {
    const int first = facet + 1, count = faces[size_t(facet)];
    return size_t(faces[size_t(first + (place - first + next) % count)]);
  };
  // Width of the facet beside the edge, which limits how far it extends towards the viewer.
  const auto breadth = [&](int facet, int place) {
    const OdGePoint3d &a = seen[corner(facet, place, 0)], &b = seen[corner(facet, place, 1)];
    return (seen[corner(facet, place, 2)] - a).crossProduct((b - a).normal()).length();
  };
  const std::vector<FacetJoint> own = kept_ ? std::vector<FacetJoint>() : jointsOf(vertices, faces);
  for (const FacetJoint& joint : kept_ ? kept_->joints() : own) {
    if (looksHere_[size_t(joint.oneFacet)] == looksHere_[size_t(joint.otherFacet)]) continue;
    // Further facets may be within one pixel of the edge.
    const double lift = DepthCanvas::usualLift +
                        3 * std::max(breadth(joint.oneFacet, joint.one), breadth(joint.otherFacet, joint.other));
    const size_t from = corner(joint.oneFacet, joint.one, 0), to = corner(joint.oneFacet, joint.one, 1);
    if (depths && areWhole_) {
      const OdGePoint3d ends[] = {seen[from], seen[to]};
      depths->line(ends, pen_, int(std::lround(width)), lift);
      continue;
    }
    const OdGePoint3d ends[] = {vertices[from], vertices[to]};
    region_.forEachPiece(ends, [&](Points piece) {
      if (depths)
        depths->line(solidPoints(piece), pen_, int(std::lround(width)), lift);
      else
        drawLine(piece, false);
    });
  }
}

static size_t edgesOf(std::span<const int> faces) {
  size_t count = 0;
  for (size_t at = 0; at < faces.size(); at += size_t(std::abs(faces[at])) + 1) count += size_t(std::abs(faces[at]));
  return count;
}

void Renderer::drawCached(const ShellCache& faces) {
  kept_ = &faces;
  shell(faces.points, faces.faces);
  kept_ = nullptr;
}

void Renderer::placeFaces(Points vertices) {
  place(vertices, places_);
  areWhole_ = isBetweenDepths(region_, vertices);
  constexpr double far = 1e7, deep = 1e10;  // pixels
  isFarOff_ = std::ranges::any_of(
      places_, [](const OdGePoint3d& p) { return !(std::abs(p.x) + std::abs(p.y) < far && std::abs(p.z) < deep); });
}

void Renderer::fillFaces(Points vertices, std::span<const int> faces, const OdGiFaceData* faceData) {
  nameObject();
  const FaceStyle& style = *viewport().faces;
  Look how = look();
  const auto material = style.showsMaterials ? context()->materialColor(traits().material(), traits().layer())
                                             : std::optional<OdCmEntityColor>();
  how.color = material.value_or(how.color);
  Paint paint = paintOf(how, material.has_value());
  const bool isSmooth = paint.isLit && style.isSmooth;
  const bool isDrawn =
      !faceData && (drawTriangles(vertices, faces, paint, isSmooth) || (!paint.isLit && drawPlain(faces, paint.argb)));
  const CornerNormals corners(vertices, faces);
  std::vector<OdGePoint3dArray> loops;
  Normals normals;
  const auto draw = [&] {
    if (!loops.empty()) drawFace(loops, paint, normals);
    loops.clear();
    normals.clear();
  };
  size_t face = 0;
  for (size_t at = 0; at < faces.size() && !isDrawn; ++face) {
    const int count = faces[at++];
    if (count > 0) draw();  // a negative count is a hole in the preceding face
    if (faceData && face < faceData->colors.size()) {
      how.color = faceData->colors[face];
      paint = paintOf(how, false);
    }
    OdGePoint3dArray& loop = loops.emplace_back();
    for (int i = 0; i < std::abs(count) && at < faces.size(); ++i, ++at) {
      if (faces[at] < 0 || faces[at] >= int(vertices.size())) continue;
      loop.push_back(OdGePoint3d(vertices[size_t(faces[at])]));
      if (isSmooth) normals.push_back(corners.at(face, size_t(faces[at])));
    }
  }
  draw();
}

// Draws cached edges between faces whose normals have a smaller cosine than `flattest`.
void Renderer::drawKeptEdges(Points vertices, double flattest) {
  const std::vector<ShellCache::Edge>& lines = kept_->edges(flattest);
  Look how = look();
  if (depths && areWhole_ && !context()->linePattern(how.lineType) && !viewport().faces->overhang &&
      !viewport().faces->jitter) {  // like drawLine(), for all edges together
    const FaceStyle& style = *viewport().faces;
    how.color = style.edgeColor.value_or(how.color);
    setPen(readable(argb(how)));
    depths->darkOnFaces = isDarkOnFaces(how);
    const int width = int(std::lround(lineWidth(how)));
    for (const auto& [from, to] : lines) {
      const OdGePoint3d ends[] = {places_.data()[from], places_.data()[to]};
      depths->line(ends, pen_, width, style.edgesOnTop ? DepthCanvas::onTop : DepthCanvas::usualLift);
    }
    return;
  }
  for (const auto& [from, to] : lines) {
    const OdGePoint3d line[] = {vertices[size_t(from)], vertices[size_t(to)]};
    lineOut(line, true);
  }
}

void Renderer::facesOut(Points vertices, std::span<const int> faces, const OdGiEdgeData* edges,
                        const OdGiFaceData* faceData) {
  facesOf_ = path().empty() ? nullptr : path().back();
  if (depths && !(argb(look()) >> 24)) return;  // fully transparent
  if (dot_ && depths) isDotDrawn_ = true;
  // Bodies hide the edges of their facets.
  const bool isBody =
      kept_ ? kept_->isBody : edges && !edges->visible.empty() && std::ranges::count(edges->visible, 1) == 0;
  const bool outlines = depths ? viewport().faces->hasEdges && viewport().faces->colors == FaceStyle::kBackground
                               : outlinesBodies && isBody;
  if (depths || outlines) placeFaces(vertices);
  if (depths) fillFaces(vertices, faces, faceData);
  if (outlines) drawSilhouettes(vertices, faces);
  if (!showsEdges() || (isBody && (kept_ || edges->visible.size() >= edgesOf(faces)))) return;
  const double bend = depths ? viewport().faces->smoothBend : 0;
  const double cosine = std::cos(std::min(bend, 180.0) * OdaPI / 180);
  constexpr double everywhere = 2;
  if (kept_) return drawKeptEdges(vertices, bend > 0 ? cosine : everywhere);
  OdGiEdgeData sharp;
  if (bend > 0) {
    if (edges) sharp = *edges;
    hideSmoothEdges(vertices, faces, cosine, sharp.visible);
    edges = &sharp;
  }
  OdGiBaseVectorizer::facesOut(vertices, faces, edges, faceData);
}

// Bilinear interpolation.
static uint32_t sample(const Pixels& pixels, const OdGePoint2d& place) {
  const auto at = [&](int x, int y) {
    return pixels.at(std::clamp(x, 0, pixels.width - 1), std::clamp(y, 0, pixels.height - 1));
  };
  const double x = std::floor(place.x - 0.5), y = std::floor(place.y - 0.5);
  const double toRight = place.x - 0.5 - x, below = place.y - 0.5 - y;
  const uint32_t corners[] = {at(int(x), int(y)), at(int(x) + 1, int(y)), at(int(x), int(y) + 1),
                              at(int(x) + 1, int(y) + 1)};
  uint32_t argb = 0;
  for (int shift = 24; shift >= 0; shift -= 8) {
    const auto part = [&](int i) { return double(corners[i] >> shift & 255); };
    const double value = (part(0) * (1 - toRight) + part(1) * toRight) * (1 - below) +
                         (part(2) * (1 - toRight) + part(3) * toRight) * below;
    argb |= uint32_t(value + 0.5) << shift;
  }
  return argb;
}

// Mean of all image pixels within a screen pixel, so that thin lines stay continuous. `right` and `down` are the steps
// to the next screen pixels.
static uint32_t average(const Pixels& pixels, const OdGePoint2d& middle, const OdGeVector2d& right,
                        const OdGeVector2d& down) {
  const auto countOf = [](const OdGeVector2d& offset) {
    constexpr double most = 8;
    return int(std::ceil(std::max(1.0, std::min(most, std::max(std::abs(offset.x), std::abs(offset.y)) - 0.01))));
  };
  const int columns = countOf(right), rows = countOf(down), count = columns * rows;
  if (count == 1) return sample(pixels, middle);
  std::array<uint32_t, 4> sums{};
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const uint32_t argb =
          sample(pixels, middle + right * ((column + 0.5) / columns - 0.5) + down * ((row + 0.5) / rows - 0.5));
      for (size_t i = 0; i < 4; ++i) sums[i] += argb >> 8 * i & 255;
    }
  }
  uint32_t argb = 0;
  for (size_t i = 0; i < 4; ++i) argb |= (sums[i] + uint32_t(count) / 2) / uint32_t(count) << 8 * i;
  return argb;
}

// Draws an image like a face: it hides other objects and may be hidden by them.
void Renderer::drawImageAsFace(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v,
                               const std::shared_ptr<const Pixels>& picture) {
  const Pixels& pixels = *picture;
  const OdGePoint3dArray corners{origin, origin + u, origin + u + v, origin + v};
  const OdGePoint3dArray piece = isBetweenDepths(region_, corners) ? corners : region_.pieceOf(corners);
  if (piece.size() < 3 || pixels.isEmpty()) return;
  // Inverts the projection: the image position (s, t) along u and v appears on the screen at (x / w, y / w). In
  // perspective views w is less than 1 near the camera.
  const Perspective& eye = region_.perspective;
  const OdGePoint3d start = region_.toView * origin;
  const OdGeVector3d along = region_.toView * u, up = region_.toView * v;
  const double flatter = eye.distance ? 1 / eye.distance : 0;
  const double x0 = start.x - eye.eye.x, y0 = start.y - eye.eye.y, w0 = 1 - start.z * flatter;
  const double size = viewport().pixelSize(), middle = viewport().width() / 2.0, half = viewport().height() / 2.0;
  const OdGePoint3dArray seen = solidPoints(corners);
  const bool isEnlarged = seen[0].convert2d().distanceTo(seen[1].convert2d()) > 2 * pixels.width;
  const uint32_t opacity = look().alpha;
  const auto isSolid = [](uint32_t argb) { return argb >> 24 == 255; };
  const bool isOpaque = opacity == 255 && std::ranges::all_of(pixels.argb, isSolid);
  const bool isLamplit = lights && viewport().faces->lighting == FaceStyle::kLit;
  const OdGeVector3d normal = towardsViewer(middleOf(corners), u.crossProduct(v).normalize());
  const auto placeOf = [=, width = pixels.width, height = pixels.height](double x, double y) {
    const double right = (x - middle) * size - eye.eye.x, above = (half - y) * size - eye.eye.y;
    const double a = along.x + right * along.z * flatter, b = up.x + right * up.z * flatter, c = right * w0 - x0;
    const double d = along.y + above * along.z * flatter, e = up.y + above * up.z * flatter, f = above * w0 - y0;
    const double area = a * e - b * d;  // 0 if the image is seen edge-on
    return area == 0 ? OdGePoint2d()
                     : OdGePoint2d((c * e - b * f) / area * width, (1 - (a * f - c * d) / area) * height);
  };
  const auto color = [=, this](double x, double y) {  // captures by value: translucent images are drawn later
    const Pixels& pixels = *picture;
    const OdGePoint2d place = placeOf(x, y);
    const auto nearest = [&] {  // keeps sharp pixels in enlarged images
      return pixels.at(std::clamp(int(place.x), 0, pixels.width - 1), std::clamp(int(place.y), 0, pixels.height - 1));
    };
    const uint32_t argb = isEnlarged ? nearest()
                                     : average(pixels, place, placeOf(x + 0.5, y) - placeOf(x - 0.5, y),
                                               placeOf(x, y + 0.5) - placeOf(x, y - 0.5));
    const uint32_t alpha = argb >> 24;
    if (alpha == 0) return argb;
    const auto full = [&](int shift) { return std::min(255u, (argb >> shift & 255) * 255 / alpha) << shift; };
    const uint32_t own = alpha * opacity / 255 << 24 | full(16) | full(8) | full(0);
    if (!isLamplit) return own;
    return lit({own, true, 0}, origin + u * (place.x / pixels.width) + v * (1 - place.y / pixels.height), normal);
  };
  depths->picture(solidPoints(piece), isOpaque, color);
}
