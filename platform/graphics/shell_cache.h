// View-independent data of a shell's faces: normals, edges and adjacency. Bodies and meshes cache them between redraws.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

// Two facets that share an edge. All four are positions in the face list: one/other of the shared side,
// oneFacet/otherFacet of the facets' start.
struct FacetJoint {
  int one, oneFacet, other, otherFacet;
};

// Vertex normals for smooth shading, calculated on first use.
class CornerNormals {
 public:
  using Points = std::span<const OdGePoint3d>;
  CornerNormals(Points vertices, std::span<const int> faces) : vertices_(vertices), faces_(faces) {}
  OdGeVector3d at(size_t facet, size_t corner) const;

 private:
  void prepare() const;

  const Points vertices_;
  const std::span<const int> faces_;
  struct Facet {
    OdGeVector3d normal;
    double length;
  };
  mutable std::vector<Facet> facets_;
  mutable std::vector<size_t> ends_;  // end of each corner's range in around_
  mutable std::vector<int> around_;
};

class ShellCache {
 public:
  using Points = std::span<const OdGePoint3d>;
  // `faces` contains, for each face, the number of corners followed by their indices. Both arguments must outlive this
  // object.
  enum Edges { kNoEdges, kAllEdges };
  ShellCache(Points points, std::span<const int> faces, Edges shown,
             std::shared_ptr<const OdGeExtents3d> closedBody = nullptr);
  // One flag per edge of each face.
  ShellCache(Points points, std::span<const int> faces, const std::vector<uint8_t>& visible);

  const Points points;
  const std::span<const int> faces;
  const bool isBody;       // shows no edges
  const bool isTriangles;  // only triangles, all with valid indices

  // Bounding box of the closed body that these faces belong to; null if not closed. From outside, its faces are
  // counter-clockwise.
  const std::shared_ptr<const OdGeExtents3d> closedBody;

  const std::vector<FacetJoint>& joints() const;
  // Narrow facets of a curved face that tessellation has flipped, as positions in the face list.
  const std::vector<int>& foldedFacets() const;
  const OdGeVector3d& normalAt(size_t place) const;  // by position in the face list
  using Edge = std::pair<int, int>;                  // two point indices
  // Visible edges without duplicates. Omits edges between facets whose normals have a greater cosine than this; above 1
  // omits none.
  const std::vector<Edge>& edges(double cosine) const;

 private:
  const std::vector<uint8_t>* const visible_ = nullptr;  // null: all are visible
  mutable std::optional<std::vector<FacetJoint>> joints_;
  mutable std::optional<std::vector<int>> folded_;
  mutable std::vector<int> normalOf_;
  mutable std::vector<OdGeVector3d> normals_;
  mutable double cosine_ = 0;  // of the cached edges_; 0: none yet
  mutable std::vector<Edge> edges_;
};

bool areTriangles(std::span<const int> faces, size_t points);  // and all indices are valid
OdGeVector3d normalOf(std::span<const OdGePoint3d> face);      // not normalised: its length is twice the area

// In face order, followed by the joints along the seams of closed surfaces, where both sides have points of their own.
std::vector<FacetJoint> jointsOf(std::span<const OdGePoint3d> vertices, std::span<const int> faces);

// Hides edges between facets with nearly the same normal.
void hideSmoothEdges(std::span<const OdGePoint3d> vertices, std::span<const int> faces, double cosine,
                     std::vector<uint8_t>& visible);
