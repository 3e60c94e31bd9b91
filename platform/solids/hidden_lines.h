// Visible and hidden edges of solids, seen from one direction.
#pragma once
#include <array>
#include <set>

#include "entities/curve.h"
#include "solids/modeller.h"

// Whether the entity is visible and its layer neither off nor frozen. While SeenLayers is active, also checks the
// layers of nested blocks and those frozen in the current viewport.
bool isSeen(const OdDbEntity& entity);

// Adds all visible solids, regions and smooth meshes, including those in nested blocks, in world coordinates. False if
// there are too many.
bool collectBodies(const OdDbEntity& entity, const OdGeMatrix3d& toWorld, std::vector<BodyShape>& bodies,
                   IdSet* layers = nullptr);  // returns the layers that they are on

// Projects an edge onto the plane through `center` that faces the viewer. A curve seen edge-on becomes a line.
std::unique_ptr<OdDbCurve> curveInView(const ProjectedEdge& edge, const OdGeVector3d& towardViewer,
                                       const OdGePoint3d& center);

struct SeenLines {
  OdDbEntityArray visible, hidden;  // in world coordinates
  int leftOut = 0;                  // number of invalid bodies without edges
};
struct LinesWanted {
  bool hidden = true;
  bool smooth = false;  // include edges between tangent faces
  // Project onto the plane through `center` that faces the viewer; otherwise keep the curves in space.
  bool flat = true;
};
SeenLines linesInView(const std::vector<BodyShape>& bodies, const OdGeVector3d& towardViewer, const OdGeVector3d& up,
                      const OdGePoint3d& center, const LinesWanted& wanted);

// Removes duplicates: edges behind each other become equal curves when projected.
class DistinctCurves {
 public:
  bool add(const OdDbCurve& curve);  // false if there is an equal one, or if the curve is as short as a point

 private:
  using Places = std::array<std::array<int64_t, 3>, 4>;
  std::set<Places> known_;
};
