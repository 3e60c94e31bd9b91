// The grips of an associative array: points to drag that change how it is laid out.
#pragma once
#include <optional>

#include "modify/array/array_data.h"

struct ArrayGrip {
  enum Role { kMove, kItemSpacing, kItemCount, kRowSpacing, kRowCount, kItemAndRowCount } role;
  OdGePoint3d point;  // WCS
};
OdArray<ArrayGrip> arrayGrips(OdDbObjectId body);
// The one under a picked point, WCS.
std::optional<ArrayGrip> arrayGripAt(OdDbObjectId body, const OdGePoint3d& point);
// Asks where it shall go, and changes the array.
void editArrayGrip(OdDbObjectId body, const ArrayGrip& grip);
