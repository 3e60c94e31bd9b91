/*
 * Derives shading normals, visible edges and facet adjacency from a face list in which each facet
 * is a corner count followed by point indices. ShellCache calculates a result when first asked and
 * keeps it, so the points and the list must not change afterwards. It takes normals from a
 * temporary CornerNormals, finds folded facets through the pairs of jointsOf(), and filters edges
 * with hideSmoothEdges(). CornerNormals numbers facets from 0, joints name them by list position,
 * and edge flags follow a running count that the loops must keep in step.
 */
#include "graphics/shell_cache.h"

#include <array>
#include <map>
#include <memory_resource>
#include <numeric>
#include <set>
#include <unordered_map>

// Adds the cross products of a fan of triangles from the first point, so that concave parts
// subtract. Fewer than three points give a zero vector.
OdGeVector3d normalOf(std::span<const OdGePoint3d> face) {
  OdGeVector3d normal;
  for (size_t i = 1; i + 1 < face.size(); ++i) normal += (face[i] - face[0]).crossProduct(face[i + 1] - face[0]);
  return normal;
}

OdGeVector3d CornerNormals::at(size_t facet, size_t corner) const {
  constexpr double sharp = 0.64;  // cosine of 50 degrees: facets that meet at a greater angle form an edge
  constexpr size_t most = 1000;   // facets per corner
  if (ends_.empty()) prepare();
  if (facet >= facets_.size()) return {};
  const auto& [own, length] = facets_[facet];
  const size_t begin = corner ? ends_[corner - 1] : 0;
  // Each of n facets at a corner would add up n normals, so the hub of a huge fan would cost n * n
  // steps. It is shaded flat instead.
  if (ends_[corner] - begin > most) return own.normal();
  OdGeVector3d normal;
  for (size_t k = begin; k < ends_[corner]; ++k) {
    const auto& [beside, besideLength] = facets_[size_t(around_[k])];
    const double bend = own.dotProduct(beside);
    // Multiplying the limit by both lengths avoids a division. A facet without area has length 0,
    // so 0 >= 0 holds and it takes the average of its neighbours. Larger facets weigh more, and a
    // normal that points the other way is reversed first, so that mixed winding doesn't cancel
    // out.
    if (std::abs(bend) >= sharp * length * besideLength) normal += bend < 0 ? -beside : beside;
  }
  return normal.normalize();
}

// The first pass counts the facets at each corner, the second files their numbers. Both use the
// same walk, which stops at a facet longer than the rest of the list, so the numbers agree.
void CornerNormals::prepare() const {
  const Points vertices = vertices_;
  const std::span<const int> faces = faces_;
  ends_.resize(vertices.size() + 1);
  const auto forEachFacet = [&](auto use) {
    for (size_t at = 0; at < faces.size();) {
      const size_t count = size_t(std::abs(faces[at++]));
      if (count > faces.size() - at) return;
      use(faces.subspan(at, count));
      at += count;
    }
  };
  const auto isKnown = [&](int corner) { return corner >= 0 && corner < int(vertices.size()); };
  OdGePoint3dArray points;
  points.reserve(4);
  facets_.reserve(faces.size() / 4);
  forEachFacet([&](std::span<const int> corners) {
    points.clear();
    for (int corner : corners) {
      if (!isKnown(corner)) continue;
      points.push_back(vertices[size_t(corner)]);
      ++ends_[size_t(corner) + 1];
    }
    const OdGeVector3d normal = points.empty() ? OdGeVector3d() : normalOf(points);
    facets_.push_back({normal, normal.length()});
  });
  // With two facets at corner 0 and one at corner 1, {0, 2, 1} becomes the starts {0, 2, 3}.
  // Filling moves each start to its range's end, {2, 3, 3}, which is what at() reads.
  std::partial_sum(ends_.begin(), ends_.end(), ends_.begin());
  around_.resize(ends_.back());
  int facet = 0;
  forEachFacet([&](std::span<const int> corners) {  // from here on ends_ counts what has been filled in
    for (int corner : corners)
      if (isKnown(corner)) around_[ends_[size_t(corner)]++] = facet;
    ++facet;
  });
}

bool areTriangles(std::span<const int> faces, size_t points) {
  if (faces.size() % 4) return false;
  for (size_t at = 0; at < faces.size(); at += 4) {
    const auto isKnown = [&](int corner) { return corner >= 0 && size_t(corner) < points; };
    if (faces[at] != 3 || !std::ranges::all_of(faces.subspan(at + 1, 3), isKnown)) return false;
  }
  return true;
}

ShellCache::ShellCache(Points corners, std::span<const int> list, Edges shown,
                       std::shared_ptr<const OdGeExtents3d> closed)
    : points(corners),
      faces(list),
      isBody(shown == kNoEdges),
      isTriangles(areTriangles(list, corners.size())),
      closedBody(std::move(closed)) {}

// Keeps a pointer to the flags, which must therefore outlive this object. An empty vector means
// that all edges are visible.
ShellCache::ShellCache(Points corners, std::span<const int> list, const std::vector<uint8_t>& visible)
    : points(corners),
      faces(list),
      isBody(!visible.empty() && std::ranges::count(visible, 1) == 0),
      isTriangles(areTriangles(list, corners.size())),
      visible_(visible.empty() ? nullptr : &visible) {}

const std::vector<FacetJoint>& ShellCache::joints() const {
  if (!joints_) joints_ = jointsOf(points, faces);
  return *joints_;
}

const std::vector<int>& ShellCache::foldedFacets() const {
  if (folded_) return *folded_;
  std::vector<int>& folded = folded_.emplace();
  if (!isBody || !isTriangles) return folded;
  const auto normal = [&](int facet) {
    const auto corner = [&](int i) { return points[size_t(faces[size_t(facet + i)])]; };
    return (corner(2) - corner(1)).crossProduct(corner(3) - corner(1));
  };
  std::set<int> turned;
  const auto turn = [&](int facet) { return turned.contains(facet) ? -1 : 1; };
  // Starting at 1 lets the first round run with an empty set. The set only grows, up to the number
  // of facets, so the loop ends.
  for (size_t before = 1; before != turned.size();) {  // repeat: neighbours of a folded facet may be folded, too
    before = turned.size();
    for (const FacetJoint& joint : joints()) {
      const OdGeVector3d one = normal(joint.oneFacet), other = normal(joint.otherFacet);
      // Normals (0, 0, 4) and (0, 0, -1) give -4, so the smaller facet is marked. The next round
      // gives -4 * -1 = 4 and leaves the pair alone.
      if (one.dotProduct(other) * turn(joint.oneFacet) * turn(joint.otherFacet) < 0)
        turned.insert(one.lengthSqrd() < other.lengthSqrd() ? joint.oneFacet : joint.otherFacet);
    }
  }
  folded.assign(turned.begin(), turned.end());
  return folded;
}

const OdGeVector3d& ShellCache::normalAt(size_t place) const {
  if (normalOf_.empty()) {
    // Most facets share their normals with adjacent ones.
    const CornerNormals corners(points, faces);
    std::vector<int> last(points.size(), -1);
    normalOf_.resize(faces.size());
    size_t facet = 0;
    for (size_t at = 0; at < faces.size(); ++facet) {
      const size_t end = std::min(at + 1 + size_t(std::abs(faces[at])), faces.size());
      for (++at; at < end; ++at) {
        const size_t corner = size_t(faces[at]);
        if (corner >= points.size()) continue;
        const OdGeVector3d normal = corners.at(facet, corner);
        int& known = last[corner];
        const OdGeVector3d* const old = known < 0 ? nullptr : &normals_[size_t(known)];
        // Exact comparison is enough: facets that average the same neighbours add them in the same
        // order and get identical sums. Only the corner's latest normal is compared.
        if (!old || old->x != normal.x || old->y != normal.y || old->z != normal.z) {
          known = int(normals_.size());
          normals_.push_back(normal);
        }
        normalOf_[at] = known;
      }
    }
    normals_.shrink_to_fit();
  }
  return normals_[size_t(normalOf_[place])];
}

// Only the result for the latest cosine is kept. A call with another one refills the vector that
// earlier callers hold by reference.
const std::vector<ShellCache::Edge>& ShellCache::edges(double cosine) const {
  if (cosine == cosine_) return edges_;
  cosine_ = cosine;
  edges_.clear();
  // A copy, because hideSmoothEdges() clears flags and the caller's must stay as they are.
  std::vector<uint8_t> visible = visible_ ? *visible_ : std::vector<uint8_t>();
  if (cosine <= 1) hideSmoothEdges(points, faces, cosine, visible);
  std::set<Edge> known;
  size_t edge = 0;
  const auto isKnown = [&](int corner) { return corner >= 0 && corner < int(points.size()); };
  for (size_t at = 0; at < faces.size();) {
    const size_t count = size_t(std::abs(faces[at++]));
    if (count > faces.size() - at) break;
    for (size_t i = 0; i < count; ++i, ++edge) {
      const int a = faces[at + i], b = faces[at + (i + 1) % count];
      if ((edge < visible.size() && !visible[edge]) || !isKnown(a) || !isKnown(b)) continue;
      if (known.insert(std::minmax(a, b)).second) edges_.push_back({a, b});
    }
    at += count;
  }
  return edges_;
}

std::vector<FacetJoint> jointsOf(std::span<const OdGePoint3d> vertices, std::span<const int> faces) {
  struct Side {
    int place, facet;
    int from, to;
    bool hasNeighbor = false;
  };
  std::vector<FacetJoint> joints;
  // Both maps take their memory from here, so it must be declared before them to outlive them.
  std::pmr::monotonic_buffer_resource memory(64 * faces.size());
  std::pmr::unordered_map<uint64_t, Side> sides(&memory);  // by edge
  const auto join = [&](const Side& one, const Side& other) {
    joints.push_back({one.place, one.facet, other.place, other.facet});
  };
  for (size_t at = 0; at < faces.size();) {
    const int facet = int(at), count = faces[at++];
    const std::span<const int> corners = faces.subspan(at, std::min(size_t(std::abs(count)), faces.size() - at));
    const int first = int(at);
    at += corners.size();
    if (count < 3 || std::ranges::any_of(corners, [&](int i) { return i < 0 || i >= int(vertices.size()); })) continue;
    for (size_t i = 0; i < corners.size(); ++i) {
      const int a = corners[i], b = corners[(i + 1) % corners.size()];
      const Side side{first + int(i), facet, a, b};
      const auto [other, isNew] = sides.try_emplace(uint64_t(std::min(a, b)) << 32 | uint64_t(std::max(a, b)), side);
      // The first facet at an edge stays the partner of all later ones: three facets give two
      // joints, both with the first.
      if (isNew) continue;
      other->second.hasNeighbor = true;
      join(side, other->second);
    }
  }
  // Sides still alone are matched by the exact coordinates of their ends. The smaller of both
  // directions is the key, so that sides running in opposite directions meet. The pointers hold
  // because `sides` no longer changes.
  std::pmr::map<std::array<double, 6>, const Side*> seams(&memory);
  for (const auto& [edge, side] : sides) {
    if (side.hasNeighbor) continue;
    const OdGePoint3d &a = vertices[size_t(side.from)], &b = vertices[size_t(side.to)];
    const std::array ahead{a.x, a.y, a.z, b.x, b.y, b.z}, back{b.x, b.y, b.z, a.x, a.y, a.z};
    const auto [other, isNew] = seams.try_emplace(std::min(ahead, back), &side);
    if (!isNew) join(side, *other->second);
  }
  joints.shrink_to_fit();
  return joints;
}

void hideSmoothEdges(std::span<const OdGePoint3d> vertices, std::span<const int> faces, double cosine,
                     std::vector<uint8_t>& visible) {
  // The first facet at each edge, and the edge's index there.
  std::unordered_map<uint64_t, std::pair<OdGeVector3d, size_t>> known;
  size_t edge = 0;
  // An invalid index is replaced by the nearest valid one, so that the facet still counts its
  // edges and the flags stay aligned with those in edges().
  const auto at = [&](int corner) { return vertices[size_t(std::clamp(corner, 0, int(vertices.size()) - 1))]; };
  for (size_t place = 0; place < faces.size() && !vertices.empty();) {
    const size_t count = size_t(std::abs(faces[place++]));
    if (count > faces.size() - place) break;
    const std::span<const int> corners = faces.subspan(place, count);
    place += count;
    OdGePoint3dArray points;
    for (int corner : corners) points.push_back(at(corner));
    const OdGeVector3d normal = normalOf(points).normalize();
    visible.resize(std::max(visible.size(), edge + count), 1);
    for (size_t i = 0; i < count; ++i, ++edge) {
      const auto [a, b] = std::minmax(corners[i], corners[(i + 1) % count]);
      const auto [other, isNew] = known.try_emplace(uint64_t(a) << 32 | uint32_t(b), normal, edge);
      // With a cosine of 0.9, facets at 20 degrees (0.94) lose their edge and those at 30 degrees
      // (0.87) keep it. The absolute value ignores winding. Both sides are cleared, since edges()
      // shows an edge if either is visible.
      if (isNew || std::abs(other->second.first.dotProduct(normal)) < cosine) continue;
      visible[edge] = visible[other->second.second] = 0;
    }
  }
}
