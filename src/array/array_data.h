// The settings of an associative array as plain values, which the command options read and write. Angles are in
// radians.
#pragma once
#include "blocks/associative_array.h"
#include "core/result.h"

enum ArrayType { kRectangularArray = 0, kPathArray = 1, kPolarArray = 2 };  // values of ARRAYTYPE

// State of one run of an array command.
struct ArrayRun {
  bool associative = false;
  int arrayType = kRectangularArray;
  bool tangentApplied = false;  // the sources of a path array have been rotated to the path's start direction
};

struct ArrayData {
  // itemCount is per row, for rectangular arrays the number of columns.
  int rowCount = 1, itemCount = 1, levelCount = 1;
  // itemSpacing is an angle in polar arrays.
  double rowSpacing = 0, itemSpacing = 0, levelSpacing = 0, rowElevation = 0;
  OdGePoint3d sourceBasePoint;  // WCS
};
struct RectArrayData : ArrayData {};
struct PolarArrayData : ArrayData {
  int direction = 1;
  bool rotateItems = true;
  double fillAngle = 0;
};
struct PathArrayData : ArrayData {
  bool alignItems = true, maintainZ = true, fillPath = false;
  int method = 0;
  double tangentOrientationAngle = 0;
  int orientation = 0;
};
enum PathOrientation { kByTwoPoints = 1, kNormalToPath = 2 };

// Return RTERROR, with `data` unchanged, if the array has another type or no longer exists.
HostStatus readRectArrayData(OdDbObjectId body, RectArrayData& data);
HostStatus readPolarArrayData(OdDbObjectId body, PolarArrayData& data);
HostStatus readPathArrayData(OdDbObjectId body, PathArrayData& data);

// Write the settings and update the array at once.
HostStatus applyRectArrayData(OdDbObjectId body, const RectArrayData& data);
HostStatus applyPolarArrayData(OdDbObjectId body, const PolarArrayData& data);
// Returns the calculated item count if the path is filled.
HostStatus applyPathArrayData(OdDbObjectId body, PathArrayData& data);
// The parameters that the array would have with these settings, for previews.
std::unique_ptr<OdDbAssocArrayParameters> parametersWith(const OdDbAssocArrayActionBody& body,
                                                         const RectArrayData& data);
std::unique_ptr<OdDbAssocArrayParameters> parametersWith(const OdDbAssocArrayActionBody& body, const PolarArrayData&);
std::unique_ptr<OdDbAssocArrayParameters> parametersWith(const OdDbAssocArrayActionBody& body, PathArrayData& data);
// Writes the settings common to all types. Sets `kind` to the ArrayType, unless the array no longer exists.
HostStatus applyArrayRowsLevels(OdDbObjectId body, const ArrayData& data, int& kind);
HostStatus applyArrayBasePoint(OdDbObjectId body, const OdGePoint3d& point);  // WCS

// The length available for items: that of the path without its offsets. 0 and open if there is no path.
HostStatus getPathUsableLength(OdDbObjectId body, double& length, bool& closed);
