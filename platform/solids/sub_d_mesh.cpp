/*
 * Keeps a mesh as vertices and a flat list of faces, and derives from them whatever is drawn,
 * measured or turned into a body. The primitives lay out their points, mostly as rings, and end in
 * setSubDMesh(), which checks the list before it stores anything. Readers then get their faces
 * through facets(), which drops degenerate faces and subdivides by the stored level, while
 * toBody() can also start from the unsmoothed faces. Smoothed faces and the section body are kept
 * with a copy of their mesh, so a change is noticed by comparison and no setter has to clear them.
 */
#include "solids/sub_d_mesh.h"

#include "core/result_cache.h"
#include "core/units.h"
#include "database/filer.h"
#include "entities/facts.h"
#include "graphics/draw.h"
#include "solids/modeller.h"
#include "solids/section_plane.h"
#include "solids/solid3d.h"

ODRX_DEFINE(OdDbSubDMesh, OdDbEntity, L"MESH")

namespace {

using Edge = std::pair<int, int>;
// Puts the smaller index first, so that two faces that run along an edge in opposite directions
// find the same map entry: (7, 3) gives (3, 7).
Edge edgeOf(int a, int b) { return {std::min(a, b), std::max(a, b)}; }

// Steps from one corner count to the next, so each count must match the corners behind it. The
// span points into `faces`, which `take` must not resize.
template <class Take>
void forEachFace(const std::vector<int>& faces, Take take) {
  for (size_t at = 0; at < faces.size(); at += size_t(faces[at]) + 1) {
    take(std::span<const int>(&faces[at] + 1, size_t(faces[at])));
  }
}

OdGePoint3d middle(const OdGePoint3dArray& points, std::span<const int> corners) {
  OdGeVector3d sum;
  for (int corner : corners) sum += points[corner].asVector();
  return (sum / double(corners.size())).asPoint();
}

// Collects the points of a face after several subdivisions. Each subdivision replaces a face by four, of which the
// first contains its first corner.
class Net {
 public:
  explicit Net(const FacetList& split) : split_(split) {}
  // `side` must be a power of two, and the list the result of as many subdivisions as that power:
  // 8 needs three. `face` counts the faces before these subdivisions. The points are stored row by
  // row, side + 1 in each.
  OdGePoint3dArray of(int face, int side) {
    side_ = side;
    points_.resize(size_t(side + 1) * size_t(side + 1));
    fill(face, side, {0, 0}, {1, 0}, {0, 1});
    return points_;
  }

 private:
  struct Step {
    int x, y;
    Step operator+(Step o) const { return {x + o.x, y + o.y}; }
    Step operator-() const { return {-x, -y}; }
    Step operator*(int n) const { return {x * n, y * n}; }
  };
  // Descends from a face to the four that replaced it, 4 * face to 4 * face + 3, until `side` is
  // 1. There each face takes five numbers in the list, its count and four corners, so only
  // quadrilaterals work.
  void fill(int face, int side, Step start, Step right, Step up) {
    if (side == 1) {
      const Step places[] = {start, start + right, start + right + up, start + up};
      for (size_t i = 0; i < 4; ++i) {
        points_[size_t(places[i].y * (side_ + 1) + places[i].x)] =
            split_.points[split_.faces[size_t(face) * 5 + 1 + i]];
      }
      return;
    }
    const Step corners[] = {start, start + right * side, start + right * side + up * side, start + up * side};
    // smoothed() starts each new face at an old corner and runs on towards the next one, so the
    // axes turn by a quarter from corner to corner. At corner 1 the first edge leads along `up`
    // and the last along -right.
    const Step rights[] = {right, up, -right, -up}, ups[] = {up, -right, -up, right};
    for (int i = 0; i < 4; ++i) fill(4 * face + i, side / 2, corners[i], rights[i], ups[i]);
  }

  const FacetList& split_;
  OdGePoint3dArray points_;
  int side_ = 0;
};

// One step of Catmull-Clark subdivision: adds a point for each face and each edge, and moves the old points towards
// their neighbours. Border edges only depend on the border.
FacetList smoothed(const FacetList& from) {
  struct EdgePoints {
    OdGeVector3d sum;  // sum of the adjacent faces' centres
    int faces = 0, point = 0;
  };
  struct Around {
    OdGeVector3d faces, edges, border;
    int faceCount = 0, edgeCount = 0, borderCount = 0;
  };
  FacetList to;
  // The new points stand in the order old points, face centres, edge points. The faces built at
  // the end find their centres by this order.
  to.points = from.points;
  std::map<Edge, EdgePoints> edges;
  std::vector<Around> around(from.points.size());
  forEachFace(from.faces, [&](std::span<const int> corners) {
    const OdGePoint3d point = middle(from.points, corners);
    to.points.append(point);
    for (size_t i = 0; i < corners.size(); ++i) {
      EdgePoints& edge = edges[edgeOf(corners[i], corners[(i + 1) % corners.size()])];
      edge.sum += point.asVector();
      ++edge.faces;
      around[size_t(corners[i])].faces += point.asVector();
      ++around[size_t(corners[i])].faceCount;
    }
  });
  for (auto& [ends, edge] : edges) {
    const OdGeVector3d ofEnds = from.points[ends.first].asVector() + from.points[ends.second].asVector();
    // An edge of two faces gets the average of its ends and both face centres. One with a single
    // face, or with more than two, counts as border and gets its midpoint.
    const bool isInner = edge.faces == 2;
    edge.point = int(to.points.size());
    to.points.append((isInner ? (ofEnds + edge.sum) / 4 : ofEnds / 2).asPoint());
    for (int end : {ends.first, ends.second}) {
      Around& at = around[size_t(end)];
      at.edges += ofEnds / 2;
      ++at.edgeCount;
      if (!isInner) {
        at.border += ofEnds / 2;
        ++at.borderCount;
      }
    }
  }
  for (size_t i = 0; i < around.size(); ++i) {
    const Around& at = around[i];
    const OdGeVector3d old = from.points[i].asVector();
    if (at.borderCount == 2) {
      // `border` is the sum of two midpoints, so the point becomes 3/4 of itself plus 1/8 of each
      // neighbour on the border. At 0 with neighbours at 8 and 0 it moves to 1.
      to.points[i] = (old / 2 + at.border / 4).asPoint();
    } else if (at.borderCount == 0 && at.edgeCount > 2) {
      // The average of the face centres, twice that of the edge midpoints and n - 3 times the old
      // position, all divided by n. Points that meet neither condition, such as those without
      // faces or with more than two border edges, stay where they are.
      const double n = at.edgeCount;
      to.points[i] = ((at.faces / at.faceCount + at.edges * (2 / n) + old * (n - 3)) / n).asPoint();
    }
  }
  int face = int(from.points.size());
  forEachFace(from.faces, [&](std::span<const int> corners) {
    const size_t count = corners.size();
    for (size_t i = 0; i < count; ++i) {
      // Keeps the winding of the old face and puts its corner first, which Net::fill() depends on.
      // A triangle gives three quadrilaterals.
      const int next = edges[edgeOf(corners[i], corners[(i + 1) % count])].point;
      const int before = edges[edgeOf(corners[i], corners[(i + count - 1) % count])].point;
      to.addFace({corners[i], next, face, before});
    }
    ++face;
  });
  return to;
}

// Counts the faces at each edge, whichever way they run along it. An empty list is not closed.
bool isClosed(const FacetList& list) {
  std::map<Edge, int> faces;
  forEachFace(list.faces, [&](std::span<const int> corners) {
    for (size_t i = 0; i < corners.size(); ++i) ++faces[edgeOf(corners[i], corners[(i + 1) % corners.size()])];
  });
  return !faces.empty() && std::all_of(faces.begin(), faces.end(), [](const auto& edge) { return edge.second == 2; });
}

}  // namespace

OdResult OdDbSubDMesh::setSubDMesh(const OdGePoint3dArray& vertices, const OdArray<int>& faces, int level) {
  // Checks the whole list before the first assignment, so a refused mesh leaves the old one as it
  // was. Comparing the count with the numbers that remain avoids an addition that could overflow.
  for (size_t at = 0; at < faces.size();) {
    const int count = faces[at++];
    if (count < 3 || size_t(count) > faces.size() - at) return eInvalidInput;
    for (int i = 0; i < count; ++i, ++at) {
      if (faces[at] < 0 || faces[at] >= int(vertices.size())) return eInvalidInput;
    }
  }
  if (faces.isEmpty() || level < 0) return eInvalidInput;
  assertWriteEnabled();
  vertices_ = vertices;
  faces_ = faces;
  level_ = level;
  // These refer to vertices of the previous mesh.
  edges_.clear();
  creases_.clear();
  return eOk;
}

OdResult OdDbSubDMesh::setSubDLevel(int level) {
  if (level < 0 || level > 255) return eInvalidInput;
  return change(level_, level);
}

// Connects consecutive rings by faces. A ring with a single point closes the mesh.
OdResult OdDbSubDMesh::setRings(const std::vector<Ring>& rings, bool closed, int level) {
  // Neighbouring rings must have equally many points, unless one of them is a single point, since
  // one index runs over both. In a convex shape they go round counter-clockwise, seen from the
  // side towards which they advance, to turn the faces outwards. Rings of 1, 4 and 1 points start
  // at 0, 1 and 5 and give eight triangles, the first (0, 2, 1) and the fifth (1, 2, 5).
  OdGePoint3dArray points;
  OdArray<int> faces;
  std::vector<int> first;
  for (const Ring& ring : rings) {
    first.push_back(int(points.size()));
    for (const OdGePoint3d& point : ring) points.append(point);
  }
  for (size_t k = 0; k + 1 < rings.size() + closed; ++k) {
    const size_t next = (k + 1) % rings.size();
    const int below = int(rings[k].size()), above = int(rings[next].size()), count = std::max(below, above);
    for (int i = 0; i < count; ++i) {
      const int j = (i + 1) % count;
      OdArray<int> corners;
      corners.append(first[k] + (below > 1 ? i : 0));
      if (below > 1) corners.append(first[k] + j);
      if (above > 1) corners.append(first[next] + j);
      corners.append(first[next] + (above > 1 ? i : 0));
      faces.append(int(corners.size()));
      for (int corner : corners) faces.append(corner);
    }
  }
  return setSubDMesh(points, faces, level);
}

// Rings from the centre of the base over its outline to the centre of the top, or to the apex.
std::vector<OdDbSubDMesh::Ring> OdDbSubDMesh::standing(const Ring& outline, double height, int up, int base,
                                                       double topRatio) {
  // Each ring is the outline scaled about the axis and set to its own height, so the z of
  // `outline` is ignored. For height 4, `up` 2 and topRatio 0.5 the sides get the scales 1, 0.75
  // and 0.5 at z -2, 0 and 2.
  std::vector<Ring> rings;
  const auto add = [&](double scale, double z) {
    Ring ring;
    for (const OdGePoint3d& p : outline) ring.append({p.x * scale, p.y * scale, z});
    rings.push_back(std::move(ring));
  };
  const double half = std::abs(height) / 2;
  rings.push_back({OdGePoint3d(0, 0, -half)});
  for (int i = 1; i < base; ++i) add(double(i) / base, -half);
  const bool isPointed = topRatio < 1e-9;
  // A pointed shape leaves out the last ring of the sides, which would shrink to the apex that
  // follows as a single point.
  for (int i = 0; i < up + !isPointed; ++i) add(1 + (topRatio - 1) * i / up, -half + 2 * half * i / up);
  if (!isPointed) {
    for (int i = base - 1; i > 0; --i) add(topRatio * i / base, half);
  }
  rings.push_back({OdGePoint3d(0, 0, half)});
  return rings;
}

OdResult OdDbSubDMesh::setCone(double xRadius, double yRadius, double height, int around, int up, int base,
                               double topRatio, int level) {
  if (around < 3 || up < 1 || base < 1 || topRatio < 0) return eInvalidInput;
  Ring circle;
  for (int i = 0; i < around; ++i) {
    const double angle = Oda2PI * i / around;
    circle.append({xRadius * std::cos(angle), yRadius * std::sin(angle), 0});
  }
  return setRings(standing(circle, height, up, base, topRatio), false, level);
}

OdResult OdDbSubDMesh::setPyramid(double radius, double height, int perSide, int up, int base, int sides,
                                  double topRatio, int level) {
  if (sides < 3 || perSide < 1 || up < 1 || base < 1 || topRatio < 0) return eInvalidInput;
  Ring outline;
  const auto corner = [&](int i) {
    return OdGePoint3d(radius * std::cos(Oda2PI * i / sides), radius * std::sin(Oda2PI * i / sides), 0);
  };
  for (int i = 0; i < sides * perSide; ++i) {
    // Integer division picks the side and the remainder the place on it: with perSide 2, i = 3
    // lies halfway between corners 1 and 2. Corner `sides` falls on corner 0 again and only serves
    // as the end of the last side.
    const OdGePoint3d from = corner(i / perSide), to = corner(i / perSide + 1);
    outline.append(from + (to - from) * (double(i % perSide) / perSide));
  }
  return setRings(standing(outline, height, up, base, topRatio), false, level);
}

OdResult OdDbSubDMesh::setWedge(double x, double y, double z, int xDivisions, int yDivisions, int zDivisions,
                                int slopeDivisions, int baseDivisions, int level) {
  if (std::min({xDivisions, yDivisions, zDivisions, slopeDivisions, baseDivisions}) < 1) return eInvalidInput;
  x = std::abs(x) / 2;
  y = std::abs(y) / 2;
  z = std::abs(z) / 2;
  // Concentric triangles on both sides of the wedge; the rings lead from one side to the other.
  const OdGePoint3d corners[] = {{-x, 0, -z}, {-x, 0, z}, {x, 0, -z}}, center(-x / 3, 0, -z / 3);
  // One number for each triangle edge in the order of `corners`: up at -X, down the slope, back
  // along the bottom. Seen from +Y this order is counter-clockwise, which suits rings that go from
  // -Y to +Y.
  const int divisions[] = {zDivisions, slopeDivisions, xDivisions};
  std::vector<Ring> rings;
  const auto add = [&](double scale, double side) {
    Ring ring;
    for (int edge = 0; edge < 3; ++edge) {
      const OdGePoint3d &from = corners[edge], &to = corners[(edge + 1) % 3];
      for (int i = 0; i < divisions[edge]; ++i) {
        const OdGePoint3d point = from + (to - from) * (double(i) / divisions[edge]);
        ring.append(center + (point - center) * scale + OdGeVector3d(0, side, 0));
      }
    }
    rings.push_back(std::move(ring));
  };
  rings.push_back({center - OdGeVector3d(0, y, 0)});
  for (int i = 1; i < baseDivisions; ++i) add(double(i) / baseDivisions, -y);
  for (int i = 0; i <= yDivisions; ++i) add(1, -y + 2 * y * i / yDivisions);
  for (int i = baseDivisions - 1; i > 0; --i) add(double(i) / baseDivisions, y);
  rings.push_back({center + OdGeVector3d(0, y, 0)});
  return setRings(rings, false, level);
}

OdResult OdDbSubDMesh::setSphere(double radius, int around, int up, int level) {
  if (around < 3 || up < 2) return eInvalidInput;
  std::vector<Ring> rings{{OdGePoint3d(0, 0, -radius)}};
  for (int k = 1; k < up; ++k) {
    // Latitude of the ring; k = 0 and k = up would be the poles, which are single points. With
    // `up` 4 the rings lie at -45, 0 and 45 degrees.
    const double height = OdaPI * k / up - OdaPI2;
    Ring ring;
    for (int i = 0; i < around; ++i) {
      const double angle = Oda2PI * i / around;
      ring.append({radius * std::cos(height) * std::cos(angle), radius * std::cos(height) * std::sin(angle),
                   radius * std::sin(height)});
    }
    rings.push_back(std::move(ring));
  }
  rings.push_back({OdGePoint3d(0, 0, radius)});
  return setRings(rings, false, level);
}

OdResult OdDbSubDMesh::setTorus(double radius, int aroundTube, int alongRing, double tubeRatio, double turned,
                                int level) {
  const double tube = radius * tubeRatio;
  if (aroundTube < 3 || alongRing < 3 || !(tube > 0) || radius <= -tube) return eInvalidInput;
  // If the tube reaches the axis, only its outer part is used, from pole to pole.
  const bool isRing = radius > tube;
  // The section angle at which the tube meets the axis, where radius + tube * cos(reach) is 0.
  // Radius 1 with tube 2 gives 120 degrees and poles at z -1.73 and 1.73. The clamp keeps rounding
  // from leaving the range of acos().
  const double reach = isRing ? OdaPI : std::acos(std::clamp(-radius / tube, -1.0, 1.0));
  std::vector<Ring> rings;
  if (!isRing) rings.push_back({OdGePoint3d(0, 0, -tube * std::sin(reach))});
  for (int k = isRing ? 0 : 1; k < aroundTube; ++k) {
    // A full ring goes round the whole tube, and `turned` only has an effect there. Otherwise the
    // sections run from -reach to reach without the ends, which are the poles: aroundTube 4 and
    // reach 120 degrees give -60, 0 and 60.
    const double section = isRing ? Oda2PI * k / aroundTube + turned : reach * (2.0 * k / aroundTube - 1);
    Ring ring;
    for (int i = 0; i < alongRing; ++i) {
      const double angle = Oda2PI * i / alongRing, distance = radius + tube * std::cos(section);
      ring.append({distance * std::cos(angle), distance * std::sin(angle), tube * std::sin(section)});
    }
    rings.push_back(std::move(ring));
  }
  if (!isRing) rings.push_back({OdGePoint3d(0, 0, tube * std::sin(reach))});
  return setRings(rings, isRing, level);
}

OdResult OdDbSubDMesh::setBox(double x, double y, double z, int xDivisions, int yDivisions, int zDivisions, int level) {
  const int divisions[3] = {xDivisions, yDivisions, zDivisions};
  const double sizes[3] = {std::abs(x), std::abs(y), std::abs(z)};
  if (std::min({xDivisions, yDivisions, zDivisions}) < 1) return eInvalidInput;
  // Vertices are told apart by their whole grid coordinates, so faces that meet at an edge share
  // them without comparing rounded positions. Only places on the surface are asked for: 2 x 1 x 1
  // divisions give 12 points and 10 faces.
  std::map<std::array<int, 3>, int> known;
  OdGePoint3dArray points;
  OdArray<int> faces;
  const auto at = [&](const std::array<int, 3>& place) {
    const auto [entry, isNew] = known.try_emplace(place, int(points.size()));
    if (isNew) {
      double p[3];
      for (int i = 0; i < 3; ++i) p[i] = sizes[i] * (double(place[size_t(i)]) / divisions[i] - 0.5);
      points.append({p[0], p[1], p[2]});
    }
    return entry->second;
  };
  for (size_t axis = 0; axis < 3; ++axis) {
    // Taken in cyclic order, u, v and axis are right-handed, so (0, 0), (1, 0), (1, 1), (0, 1) is
    // counter-clockwise seen from outside the far side. The near side needs the reverse.
    const size_t u = (axis + 1) % 3, v = (axis + 2) % 3;
    for (const bool far : {false, true}) {
      for (int i = 0; i < divisions[u]; ++i) {
        for (int j = 0; j < divisions[v]; ++j) {
          const auto corner = [&](int du, int dv) {
            std::array<int, 3> place{};
            place[axis] = far ? divisions[axis] : 0;
            place[u] = i + du;
            place[v] = j + dv;
            return at(place);
          };
          faces.append(4);
          for (int k :
               {corner(0, 0), far ? corner(1, 0) : corner(0, 1), corner(1, 1), far ? corner(0, 1) : corner(1, 0)})
            faces.append(k);
        }
      }
    }
  }
  return setSubDMesh(points, faces, level);
}

// Limits the number of subdivisions: with more than four, faces are smaller than pixels.
FacetList OdDbSubDMesh::facets() const {
  if (level_ == 0) return facets(0);
  if (smoothed_ && isStill(smoothed_->source)) return smoothed_->facets;
  smoothed_.reset();
  const auto made = std::make_shared<Smoothed>(Smoothed{{vertices_, faces_, level_}, facets(level_)});
  return cacheResult<Smoothed>(made, made->facets.size(), smoothed_)->facets;
}

// Compares contents, since grip moves and transformations write straight into vertices_ without
// any notice to the stored results.
bool OdDbSubDMesh::isStill(const Source& source) const {
  return source.level == level_ && source.faces == faces_ && areSame(source.vertices, vertices_);
}

FacetList OdDbSubDMesh::facets(int level) const {
  FacetList list;
  list.points = vertices_;
  // `at` differs from face to face, so this needs no reset between them. Corners 5, 5, 6, 7 become
  // the triangle 5, 6, 7; what is left with fewer than three corners is skipped.
  std::vector<size_t> seenIn(vertices_.size(), SIZE_MAX);  // index of the last face that uses this vertex
  for (size_t at = 0; at < faces_.size(); at += size_t(faces_[at]) + 1) {
    std::vector<int> corners;  // repeated corners count once
    for (int i = 1; i <= faces_[at]; ++i) {
      const int corner = faces_[at + size_t(i)];
      if (std::exchange(seenIn[size_t(corner)], at) != at) corners.push_back(corner);
    }
    if (corners.size() < 3) continue;
    list.faces.push_back(int(corners.size()));
    list.faces.insert(list.faces.end(), corners.begin(), corners.end());
  }
  constexpr size_t mostNumbers = 4'000'000;
  // A step turns each quadrilateral into four, so the length grows fourfold and is checked before
  // the step is made. 200,000 quadrilaterals take 1,000,000 numbers and are not divided again.
  for (int i = 0; i < std::min(level, 4) && list.faces.size() * 4 < mostNumbers; ++i) list = smoothed(list);
  return list;
}

int OdDbSubDMesh::numOfSubDividedFaces() const {
  int count = 0;
  // Counts what facets() really makes, so a box of six faces has 1536 at level 4 and also at level
  // 5.
  forEachFace(facets().faces, [&](std::span<const int>) { ++count; });
  return count;
}

void OdDbSubDMesh::forEachTriangle(
    const std::function<void(const OdGePoint3d&, const OdGePoint3d&, const OdGePoint3d&)>& take) const {
  const FacetList list = facets();
  forEachFace(list.faces, [&](std::span<const int> corners) {
    for (size_t i = 2; i < corners.size(); ++i)
      take(list.points[corners[0]], list.points[corners[i - 1]], list.points[corners[i]]);
  });
}

bool OdDbSubDMesh::subWorldDraw(OdGiWorldDraw* draw) const {
  const auto whole = [&] {
    // Also keeps a null body, so a failed conversion isn't repeated until the mesh changes.
    if (!cutBody_ || !isStill(cutBody_->source))
      cutBody_ = std::make_shared<CutBody>(CutBody{{vertices_, faces_, level_}, toBody(false)});
    return cutBody_->body;
  };
  const auto drawPart = [&](const BodyShape& part, const std::vector<int>&, const auto&) {
    OdDbBody piece;
    piece.setPropertiesFrom(this);
    piece.setShape(part);
    draw->geometry().draw(&piece);
  };
  return OdDbSection::drawCut(draw, *this, whole, drawPart) || FacetedEntity::subWorldDraw(draw);
}

BodyShape OdDbSubDMesh::toBody(bool isSmooth) const {
  constexpr int mostFaces = 3000;
  int count = 0;
  bool hasFourCorners = true;
  FacetList list = facets(0);
  const auto look = [&] {
    count = 0;
    hasFourCorners = true;
    forEachFace(list.faces, [&](std::span<const int> corners) {
      ++count;
      hasFourCorners &= corners.size() == 4;
    });
  };
  look();
  // Nets need quadrilaterals, so a mesh with other faces spends one of three subdivisions on
  // getting them. A box of six faces gives 6 nets of 9 x 9 points, a tetrahedron 12 of 5 x 5. This
  // has to be decided before the second look(), which finds four corners everywhere.
  const int steps = hasFourCorners ? 3 : 2;
  if (!hasFourCorners) {
    list = smoothed(list);
    look();
  }
  if (isSmooth && level_ > 0 && count <= mostFaces) {
    for (int i = 0; i < steps; ++i) list = smoothed(list);
    std::vector<OdGePoint3dArray> nets;
    Net net(list);
    for (int face = 0; face < count; ++face) nets.push_back(net.of(face, 1 << steps));
    if (const BodyShape body = modeller().fromNets(nets)) return body;
  }
  // Reached for planar results and for level 0, and also when there are too many faces or
  // fromNets() fails. The triangles follow the current level and don't come from `list`.
  OdGePoint3dArray points;
  std::vector<int> faces;
  forEachTriangle([&](const OdGePoint3d& a, const OdGePoint3d& b, const OdGePoint3d& c) {
    const int first = points.length();
    points.append(a);
    points.append(b);
    points.append(c);
    faces.insert(faces.end(), {3, first, first + 1, first + 2});
  });
  return modeller().fromFacets(points, faces, true);
}

OdResult OdDbSubDMesh::isWatertight(bool& closed) const {
  closed = isClosed(facets());
  return eOk;
}

OdResult OdDbSubDMesh::computeVolume(double& volume) const {
  const FacetList list = facets();
  volume = 0;
  if (!isClosed(list)) return eOk;
  forEachFace(list.faces, [&](std::span<const int> corners) {
    const OdGeVector3d center = middle(list.points, corners).asVector();
    for (size_t i = 0; i < corners.size(); ++i) {
      const OdGeVector3d a = list.points[corners[i]].asVector();
      // Adds the signed tetrahedra between the origin and the triangles around each face centre;
      // parts outside the mesh cancel out if all faces are wound alike. A unit cube at level 0 has
      // 24 of them with 1/24 each. Faces wound inwards make the sum negative, hence the abs()
      // below.
      volume += center.dotProduct(a.crossProduct(list.points[corners[(i + 1) % corners.size()]].asVector())) / 6;
    }
  });
  volume = std::abs(volume);
  return eOk;
}

OdResult OdDbSubDMesh::computeSurfaceArea(double& area) const {
  const FacetList list = facets();
  area = 0;
  forEachFace(list.faces, [&](std::span<const int> corners) {
    const OdGePoint3d center = middle(list.points, corners);
    for (size_t i = 0; i < corners.size(); ++i) {
      const OdGePoint3d &a = list.points[corners[i]], &b = list.points[corners[(i + 1) % corners.size()]];
      area += (a - center).crossProduct(b - center).length() / 2;
    }
  });
  return eOk;
}

OdResult OdDbSubDMesh::subTransformBy(const OdGeMatrix3d& matrix) {
  for (OdGePoint3d& vertex : vertices_) vertex = matrix * vertex;
  if (matrix.det() >= 0) return eOk;
  // Reverse the faces of a mirrored mesh, to keep their outside.
  for (size_t at = 0; at < faces_.size(); at += size_t(faces_[at]) + 1) {
    // Leaves the count in front of the corners in place. Vertex indices stay the same, so edges_
    // and creases_ need no change.
    std::reverse(&faces_[at] + 1, &faces_[at] + 1 + faces_[at]);
  }
  return eOk;
}

OdResult OdDbSubDMesh::getGripPoints(OdGePoint3dArray& points) const {
  // One grip per vertex in the order of vertices_, because moveGripPointsAt() takes the grip index
  // for the vertex index.
  for (const OdGePoint3d& vertex : vertices_) points.append(vertex);
  return eOk;
}

OdResult OdDbSubDMesh::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  assertWriteEnabled();
  for (int index : indices) {
    if (index >= 0 && index < int(vertices_.size())) vertices_[index] += offset;
  }
  return eOk;
}

void OdDbSubDMesh::describe(Facts& facts) const {
  bool closed = false;
  isWatertight(closed);
  facts.append({L"smoothness", formatText(L"%d", level_)});
  facts.append({L"vertices", formatText(L"%d", int(vertices_.size()))});
  facts.append({L"watertight", yesText(closed)});
}

OdResult OdDbSubDMesh::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbSubDMesh");
  filer.wrInt16(71, 2);
  filer.wrInt16(72, 0);
  filer.wrInt32(91, level_);
  filer.wrInt32(92, int(vertices_.size()));
  for (const OdGePoint3d& vertex : vertices_) filer.wrPoint3d(10, vertex);
  // The length of the list including the counts, not the number of faces: six quadrilaterals give
  // 30. dxfInFields() needs it to tell faces from edges, as both use group 90.
  filer.wrInt32(93, int(faces_.size()));
  for (int number : faces_) filer.wrInt32(90, number);
  filer.wrInt32(94, int(edges_.size() / 2));
  for (int vertex : edges_) filer.wrInt32(90, vertex);
  filer.wrInt32(95, int(creases_.size()));
  for (double crease : creases_) filer.wrDouble(140, crease);
  filer.wrInt32(90, 0);  // no faces with their own colours
  return eOk;
}

OdResult OdDbSubDMesh::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbSubDMesh")) return eBadDxfSequence;
  OdGePoint3dArray vertices;
  OdArray<int> faces;
  std::vector<int> edges;
  std::vector<double> creases;
  int level = 0;
  int64_t facesLeft = 0, edgesLeft = 0;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 91:
        // Takes group 91 as the level only before the first vertex. The clamp keeps a level out of
        // range from making setSubDMesh() refuse the mesh.
        if (vertices.isEmpty()) level = std::clamp(filer.rdInt32(), 0, 255);
        break;
      case 10:
        vertices.append(filer.rdPoint3d());
        break;
      case 93:
        facesLeft = filer.rdInt32();
        break;
      case 94:
        edgesLeft = 2 * int64_t(filer.rdInt32());
        break;
      case 90:
        // The faces are filled first, then the edges; when both counts are used up, further
        // numbers such as the closing 0 are dropped.
        if (facesLeft > 0) {
          faces.append(filer.rdInt32());
          --facesLeft;
        } else if (edgesLeft > 0) {
          edges.push_back(filer.rdInt32());
          --edgesLeft;
        }
        break;
      case 140:
        creases.push_back(filer.rdDouble());
        break;
    }
  }
  // Has to come before the two assignments, because it clears edges_ and creases_. If it fails,
  // the old mesh stays.
  if (OdResult result = setSubDMesh(vertices, faces, level)) return result;
  edges_ = std::move(edges);
  creases_ = std::move(creases);
  return eOk;
}
