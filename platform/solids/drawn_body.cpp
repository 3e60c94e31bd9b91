#include "solids/drawn_body.h"

#include <map>
#include <unordered_set>

#include "graphics/shell_cache.h"
#include "graphics/vectorizer.h"
#include "graphics/view.h"
#include "solids/draw_edge.h"

namespace {

class LineTaker final : public OdGiBaseVectorizer {
 public:
  LineTaker(const OdGsView& view, double deviation) : OdGiBaseVectorizer(view) { setDeviation(deviation); }
  void take(const OdGeCurve3d& curve, int part, std::vector<BodyLines::Line>& to) {
    part_ = part;
    to_ = &to;
    drawEdge(curve, this);
  }

 private:
  void lineOut(Points points, bool) override { to_->push_back({part_, {points.begin(), points.end()}}); }
  void fillOut(std::span<const OdGePoint3dArray>, const Fill&) override {}

  int part_ = 0;
  std::vector<BodyLines::Line>* to_ = nullptr;
};

}  // namespace

std::shared_ptr<const BodyLines> linesOf(const BodyShape& body, double deviation, int isolineCount) {
  std::vector<std::shared_ptr<const BodyLines>>& all = modeller().lines(body);
  for (const auto& lines : all)
    if (lines->deviation == deviation && (isolineCount < 0 || lines->isolineCount == isolineCount)) return lines;
  const OdGsView view;
  LineTaker taker(view, deviation);
  auto lines = std::make_shared<BodyLines>();
  lines->deviation = deviation;
  lines->isolineCount = isolineCount;
  int part = 0;
  for (const BodyParts::Edge& edge : modeller().parts(body).edges) taker.take(*edge.curve, part++, lines->edges);
  part = 0;
  if (isolineCount > 0) {
    for (const auto& face : modeller().isolines(body, isolineCount)) {
      for (const BodyCurve& line : face) taker.take(*line, part, lines->isolines);
      ++part;
    }
  }
  constexpr size_t most = 2;  // two viewports may show the body at different scales
  std::erase_if(all, [&](const auto& one) { return one->deviation == deviation; });
  if (all.size() >= most) all.erase(all.begin());
  all.push_back(lines);
  return lines;
}

// Whether the surface is closed: for each side of a triangle there is one in the opposite direction, and all triangles
// are counter-clockwise seen from outside.
static bool isClosed(const std::vector<BodyTriangles>& parts) {
  // Merges the points of adjacent faces, which have their own copies.
  std::map<std::array<double, 3>, uint32_t> corners;
  std::unordered_set<uint64_t> sides;
  double volume = 0;
  size_t count = 0;
  for (const BodyTriangles& part : parts) {
    if (part.points.isEmpty()) return false;  // the face is damaged
    std::vector<uint64_t> ids;
    for (const OdGePoint3d& p : part.points)
      ids.push_back(corners.try_emplace({p.x, p.y, p.z}, uint32_t(corners.size())).first->second);
    for (size_t at = 0; at < part.faces.size(); at += 4) {
      const int* const triangle = &part.faces[at + 1];
      const OdGeVector3d a = part.points[size_t(triangle[0])] - parts[0].points[0],
                         b = part.points[size_t(triangle[1])] - parts[0].points[0],
                         c = part.points[size_t(triangle[2])] - parts[0].points[0];
      volume += a.dotProduct(b.crossProduct(c));
      const uint64_t own[] = {ids[size_t(triangle[0])], ids[size_t(triangle[1])], ids[size_t(triangle[2])]};
      if (own[0] == own[1] || own[1] == own[2] || own[2] == own[0]) continue;  // degenerate, at the pole of a sphere
      for (int i = 0; i < 3; ++i, ++count) sides.insert(own[i] << 32 | own[(i + 1) % 3]);
    }
  }
  return volume > 0 && sides.size() == count &&
         std::ranges::all_of(sides, [&](uint64_t side) { return sides.contains(side << 32 | side >> 32); });
}

static void keep(const std::vector<BodyTriangles>& parts, const std::shared_ptr<const OdGeExtents3d>& closed) {
  for (const BodyTriangles& part : parts)
    part.kept = std::make_shared<ShellCache>(part.points, part.faces, ShellCache::kNoEdges, closed);
}

const std::vector<BodyTriangles>& drawnTriangles(const BodyShape& body, double deviation) {
  const std::vector<BodyTriangles>& parts = modeller().triangles(body, deviation);
  if (parts.empty() || parts[0].kept) return parts;
  keep(parts, isClosed(parts) ? std::make_shared<const OdGeExtents3d>(modeller().extents(body)) : nullptr);
  return parts;
}

static bool isAngular(const BodyParts& parts) {
  return std::ranges::all_of(parts.faces, &BodyParts::Face::isPlanar) &&
         std::ranges::all_of(parts.edges, [](const auto& edge) { return edge.curve->type() == OdGeType::lineSeg; });
}

std::vector<BodyTriangles> trianglesInSight(const BodyShape& body, double deviation, OdGiWorldDraw& draw) {
  const OdGeExtents3d box = modeller().extents(body);
  const double size = box.minPoint.distanceTo(box.maxPoint);
  if (!draw.region() || deviation >= size * Modeller::finestTriangles || isAngular(modeller().parts(body))) return {};
  constexpr double rounding = 1e-9;
  const ViewPrism region = draw.region()->within(draw.geometry().getModelToWorldTransform());
  std::vector<BodyTriangles> parts = modeller().trianglesInSight(body, [&](const OdGePoint3d& middle, double radius) {
    const double larger = region.magnification(middle, radius);
    return larger > 0 ? std::max(deviation / larger, size * rounding) : outOfSight;
  });
  const std::vector<BodyTriangles>& whole = drawnTriangles(body, size);
  keep(parts, whole.empty() ? nullptr : whole[0].kept->closedBody);
  return parts;
}
