// Outlines around texts that hatches and boundaries avoid.
#pragma once
#include <memory>
#include <optional>

#include "geometry/curve2d.h"
#include "geometry/matrix.h"

class OdDbEntity;
class OdGePlane;

// Connected lines in plane coordinates: the outline of a solid or trace, the frame of a tolerance, or the box of a text
// enlarged by a quarter of its height. `asEdges` is ignored. Returns false and no edges for other entities.
bool oddbCreateEdgesFromEntity(const OdDbEntity* entity, const OdGePlane& plane, bool asEdges,
                               std::vector<std::unique_ptr<OdGeCurve2d>>& edges);

// The corners of that box in order; empty if it isn't a text.
OdGePoint3dArray cornersAroundText(const OdDbEntity& entity);

// Position, rotation and size of an entity's text, as a matrix. Its outline is transformed with it.
std::optional<OdGeMatrix3d> placeOfText(const OdDbEntity& entity);
