#include "solids/faceted_entity.h"

#include "core/result_cache.h"
#include "entities/face.h"
#include "geometry/linear3d.h"
#include "graphics/draw.h"
#include "graphics/face_display.h"
#include "graphics/shell_cache.h"

// Calls take(corners, isVisible) for each face; isVisible(i) returns whether the edge that starts at corner i is
// visible.
template <class Take>
static void forEachFace(const FacetList& list, Take&& take) {
  size_t edge = 0;
  for (size_t at = 0; at < list.faces.size(); at += size_t(list.faces[at]) + 1) {
    const std::span<const int> corners(&list.faces[at] + 1, size_t(list.faces[at]));
    take(corners, [&](size_t i) { return list.visible.empty() || list.visible[edge + i]; });
    edge += corners.size();
  }
}

OdResult FacetedEntity::subExplode(OdDbEntityArray& pieces) const {
  const FacetList list = facets();
  forEachFace(list, [&](std::span<const int> corners, auto isVisible) {
    const auto corner = [&](size_t i) { return list.points[corners[std::min(i, corners.size() - 1)]]; };
    auto face = std::make_unique<OdDbFace>(corner(0), corner(1), corner(2), corner(3));
    // A triangle repeats its third corner; its last edge starts at that copy.
    for (size_t i = 0; i < corners.size(); ++i)
      face->setEdgeVisibleAt(i + 1 == corners.size() ? 3 : int(i), isVisible(i));
    face->setPropertiesFrom(this);
    pieces.append(std::move(face));
  });
  return list.faces.empty() ? eNotApplicable : eOk;
}

void FacetedEntity::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool) const {
  const FacetList list = facets();
  std::set<std::pair<int, int>> known;
  forEachFace(list, [&](std::span<const int> corners, auto isVisible) {
    for (size_t i = 0; i < corners.size(); ++i) {
      const int from = corners[i], to = corners[(i + 1) % corners.size()];
      if (!isVisible(i) || !known.insert(std::minmax(from, to)).second) continue;
      const OdGePoint3d &start = list.points[from], &end = list.points[to];
      if (!(start == end)) curves.append(std::make_unique<OdGeLineSeg3d>(start, end));
    }
  });
}

OdResult FacetedEntity::getGripPoints(OdGePoint3dArray& points) const {
  for (const OdDbVertex* vertex : gripVertices()) points.append(vertex->position());
  return eOk;
}

OdResult FacetedEntity::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  assertWriteEnabled();
  std::set<const OdDbEntity*> moved;
  const OdArray<OdDbVertex*> vertices = gripVertices();
  for (int index : indices) {
    if (index >= 0 && index < int(vertices.size())) moved.insert(vertices[index]);
  }
  parts_.change([&](OdDbEntity& part) {
    if (moved.contains(&part)) part.transformBy(OdGeMatrix3d::translation(offset));
  });
  refit();
  return eOk;
}

OdResult FacetedEntity::subTransformBy(const OdGeMatrix3d& matrix) {
  parts_.change([&](OdDbEntity& part) {
    auto& vertex = static_cast<OdDbVertex&>(part);
    vertex.setPosition(matrix * vertex.position());
  });
  return eOk;
}

bool FacetedEntity::subWorldDraw(OdGiWorldDraw* draw) const {
  drawFacets(draw, facets());
  return true;
}

bool FacetedEntity::areSame(const OdGePoint3dArray& some, const OdGePoint3dArray& others) {
  return std::ranges::equal(
      some, others, [](const OdGePoint3d& a, const OdGePoint3d& b) { return a.x == b.x && a.y == b.y && a.z == b.z; });
}

struct FacetedEntity::Kept {
  explicit Kept(FacetList facets) : list(std::move(facets)), faces(list.points, list.faces, list.visible) {}
  Kept(const Kept&) = delete;
  bool shows(const FacetList& other) const {
    return list.faces == other.faces && list.visible == other.visible && areSame(list.points, other.points);
  }
  const FacetList list;
  const ShellCache faces;
};

void FacetedEntity::drawFacets(OdGiWorldDraw* draw, FacetList list, size_t group) const {
  auto* const display = dynamic_cast<FaceDisplay*>(draw);
  if (!display || !display->isPicture() || !display->showsFaces()) {
    OdGiEdgeData edges;
    edges.visible = list.visible;
    return draw->geometry().shell(list.points, list.faces, edges.visible.empty() ? nullptr : &edges);
  }
  kept_.resize(std::max(kept_.size(), group + 1));
  auto& place = kept_[group];
  if (place && place->shows(list)) return display->drawCached(place->faces);
  place.reset();
  const auto made = std::make_shared<Kept>(std::move(list));
  const size_t size = 5 * made->list.size();  // estimate with joints, normals and edges
  display->drawCached(cacheResult<Kept>(made, size, place)->faces);
}
