// The outline that hatches and boundaries keep clear around texts.
#pragma once
#include <memory>
#include <optional>

#include "geometry/curve2d.h"
#include "geometry/matrix.h"

class OdDbEntity;
class OdGePlane;

// Lines head to tail in the coordinates of the plane: the outline of a solid or trace, the frame of a tolerance, the
// box of a text pushed out by a quarter of its height. The flag makes no difference. False, and no edges, for any other
// entity.
bool oddbCreateEdgesFromEntity(const OdDbEntity* entity, const OdGePlane& plane, bool asEdges,
                               std::vector<std::unique_ptr<OdGeCurve2d>>& edges);

// The corners of that box, one after the other; none for what is no text.
OdGePoint3dArray cornersAroundText(const OdDbEntity& entity);

// Where the text of an object lies, how it is turned and how large it is. Its outline goes along with that.
std::optional<OdGeMatrix3d> placeOfText(const OdDbEntity& entity);
