// Computes the positions of items in an associative array.
#pragma once
#include <vector>

#include "blocks/array_parameters.h"
#include "geometry/matrix.h"

// Position of the source objects in the array's block: base point, direction of columns and direction of levels. Rows
// are added to the left of the column direction.
struct ArrayFrame {
  OdGePoint3d base;
  OdGeVector3d x{1, 0, 0}, normal{0, 0, 1};
};

struct ItemPlace {
  OdGeMatrix3d move;    // from the source objects to the item
  bool isShown = true;  // false past the end of a path
};

// Ordered by levels, then rows, then items. Empty if there would be more than mostArrayObjects().
std::vector<ItemPlace> itemPlaces(const OdDbAssocArrayParameters& parameters, const ArrayFrame& frame);
// Only the first position.
OdGeMatrix3d firstItemPlace(const OdDbAssocArrayParameters& parameters, const ArrayFrame& frame);
