// What was picked of bodies, for commands to which more than the face matters.
#pragma once
#include "entities/entity.h"
#include "geometry/point.h"

const OdGePoint3d& firstPickOfFaces();  // WCS; of the last KvEdSolidSubentitySelector
struct SelectedObject;
OdDbEntityArray copiesOfParts(const SelectedObject& object);  // of its picked faces and edges, each by itself
