// Visible and hidden edges of solids, seen from one direction.
#pragma once
#include <array>
#include <set>

#include "entities/curve.h"
#include "solids/modeller.h"

// Whether the entity is visible and its layer neither off nor frozen. While LayerVisibility is active, also checks the
// layers of nested blocks and those frozen in the current viewport.
bool isSeen(const OdDbEntity& entity);

// Solids, regions and smooth meshes that are seen; those inside blocks at their place in the drawing. False: blocks
// within this one hold too many of them.
bool collectBodies(const OdDbEntity& entity, const OdGeMatrix3d& toWorld, std::vector<BodyShape>& bodies);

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
