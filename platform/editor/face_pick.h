// Where the user clicked on a body, for commands to which more than the face matters.
#pragma once
#include "geometry/point.h"

const OdGePoint3d& firstPickOfFaces();  // WCS; of the last KvEdSolidSubentitySelector
