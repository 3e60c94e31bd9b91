// Where the items of an associative array lie.
#pragma once
#include <vector>

#include "blocks/array_parameters.h"
#include "geometry/matrix.h"

// The source objects in the space of the array's block: their base point, the direction of the columns, the one of the
// levels. Rows go to the left of the columns.
struct ArrayFrame {
  OdGePoint3d base;
  OdGeVector3d x{1, 0, 0}, normal{0, 0, 1};
};

struct ItemPlace {
  OdGeMatrix3d move;    // from the source objects to the item
  bool isShown = true;  // false behind the end of a path
};

// Item by item, then row by row, then level by level. None where they would be more than mostArrayObjects().
std::vector<ItemPlace> itemPlaces(const OdDbAssocArrayParameters& parameters, const ArrayFrame& frame);
// The first one alone.
OdGeMatrix3d firstItemPlace(const OdDbAssocArrayParameters& parameters, const ArrayFrame& frame);
