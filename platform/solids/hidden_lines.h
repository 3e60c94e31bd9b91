// The edges of solids as a viewer sees them.
#pragma once
#include "entities/curve.h"
#include "solids/modeller.h"

// Solids, regions and smooth meshes; those inside blocks at their place in the drawing.
void collectBodies(const OdDbEntity& entity, const OdGeMatrix3d& toWorld, std::vector<BodyShape>& bodies);

// An edge of the modeller's picture, in the plane through `center` that faces the viewer; seen from its side, a line.
std::unique_ptr<OdDbCurve> curveInView(const ProjectedEdge& edge, const OdGeVector3d& towardViewer,
                                       const OdGePoint3d& center);

struct SeenLines {
  OdDbEntityArray visible, hidden;
};
// Flat, in the plane through `center` that faces the viewer. WCS. Edges where faces go over into each other are left
// out unless they are wanted.
SeenLines linesInView(const std::vector<BodyShape>& bodies, const OdGeVector3d& towardViewer, const OdGeVector3d& up,
                      const OdGePoint3d& center, bool withHidden, bool withSmoothEdges);
