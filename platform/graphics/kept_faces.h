// What follows from the faces of a shell whichever way one looks at them. Bodies and meshes keep it from picture to
// picture.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

// Two facets at one edge: where their sides of it begin in the list of faces, and where the facets do.
struct FacetJoint {
  int one, oneFacet, other, otherFacet;
};

// The normals of curved surfaces at the corners of their facets, worked out once the first one is asked for.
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
  mutable std::vector<size_t> ends_;  // of the facets at each corner
  mutable std::vector<int> around_;
};

class KeptFaces {
 public:
  using Points = std::span<const OdGePoint3d>;
  // For each face a count, then as many indices. Both stay where they are as long as this lives.
  enum Edges { kNoEdges, kAllEdges };
  KeptFaces(Points points, std::span<const int> faces, Edges shown,
            std::shared_ptr<const OdGeExtents3d> closedBody = nullptr);
  KeptFaces(Points points, std::span<const int> faces, const std::vector<uint8_t>& visible);  // each edge of each face

  const Points points;
  const std::span<const int> faces;
  const bool isBody;       // none of its edges shows
  const bool isTriangles;  // and nothing else, with sound corners

  // The box of the body that they close together with others; from outside they are seen anticlockwise.
  const std::shared_ptr<const OdGeExtents3d> closedBody;

  const std::vector<FacetJoint>& joints() const;
  // Narrow facets of a curved face that turned over when it was divided: where they begin.
  const std::vector<int>& foldedFacets() const;
  const OdGeVector3d& normalAt(size_t place) const;  // in the list of faces
  using Edge = std::pair<int, int>;                  // from point to point
  // What shows, each once. Between facets that bend less than so nothing does; above 1: everywhere.
  const std::vector<Edge>& edges(double cosine) const;

 private:
  const std::vector<uint8_t>* const visible_ = nullptr;  // null: all
  mutable std::optional<std::vector<FacetJoint>> joints_;
  mutable std::optional<std::vector<int>> folded_;
  mutable std::vector<int> normalOf_;
  mutable std::vector<OdGeVector3d> normals_;
  mutable double cosine_ = 0;  // none yet
  mutable std::vector<Edge> edges_;
};

bool areTriangles(std::span<const int> faces, size_t points);  // with sound corners
OdGeVector3d normalOf(std::span<const OdGePoint3d> face);      // as long as its area is large, twice

// In the order of the faces, then those of surfaces that close in themselves: these have corners of their own on both
// sides of the seam.
std::vector<FacetJoint> jointsOf(std::span<const OdGePoint3d> vertices, std::span<const int> faces);

// Edges between two facets with nearly the same normal no longer show.
void hideSmoothEdges(std::span<const OdGePoint3d> vertices, std::span<const int> faces, double cosine,
                     std::vector<uint8_t>& visible);
