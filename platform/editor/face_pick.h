// Details of the last selection of faces, for commands that need more than the faces themselves.
#pragma once
#include "entities/entity.h"
#include "geometry/point.h"

const OdGePoint3d& firstPickOfFaces();  // WCS; first point picked with the last KvEdSolidSubentitySelector
struct SelectedObject;
// Copies of the picked faces and edges, as separate entities.
OdDbEntityArray copiesOfParts(const SelectedObject& object);
