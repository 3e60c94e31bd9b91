// What an associative array is set to, as one value that options read and write back. Angles are in radians.
#pragma once
#include "blocks/associative_array.h"
#include "core/result.h"

enum ArrayType { kRectangularArray = 0, kPathArray = 1, kPolarArray = 2 };  // as ARRAYTYPE tells them

// What one run of an array command has decided so far.
struct ArrayRun {
  bool associative = false;
  int arrayType = kRectangularArray;
  bool tangentApplied = false;  // the sources of a path array were turned along its start
};

struct ArrayData {
  int rowCount = 1, itemCount = 1, levelCount = 1;  // items in a row: the columns of a rectangular array
  double rowSpacing = 0, itemSpacing = 0, levelSpacing = 0, rowElevation = 0;  // around a centre an angle between items
  OdGePoint3d sourceBasePoint;                                                 // WCS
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

// RTERROR, and nothing read, when the array is of another kind or gone.
HostStatus readRectArrayData(OdDbObjectId body, RectArrayData& data);
HostStatus readPolarArrayData(OdDbObjectId body, PolarArrayData& data);
HostStatus readPathArrayData(OdDbObjectId body, PathArrayData& data);

// Written and laid out anew at once.
HostStatus applyRectArrayData(OdDbObjectId body, const RectArrayData& data);
HostStatus applyPolarArrayData(OdDbObjectId body, const PolarArrayData& data);
HostStatus applyPathArrayData(OdDbObjectId body, PathArrayData& data);  // an item count that fills the path comes back
// How the array would be laid out then. The data are those of its kind.
std::unique_ptr<OdDbAssocArrayParameters> parametersWith(const OdDbAssocArrayActionBody& body,
                                                         const RectArrayData& data);
std::unique_ptr<OdDbAssocArrayParameters> parametersWith(const OdDbAssocArrayActionBody& body, const PolarArrayData&);
std::unique_ptr<OdDbAssocArrayParameters> parametersWith(const OdDbAssocArrayActionBody& body, PathArrayData& data);
// What all kinds have in common. Tells the kind, an ArrayType; it stays when the array is gone.
HostStatus applyArrayRowsLevels(OdDbObjectId body, const ArrayData& data, int& kind);
HostStatus applyArrayBasePoint(OdDbObjectId body, const OdGePoint3d& point);  // WCS

// How far items can lie along the path: without its offsets. 0 and open when there is none.
HostStatus getPathUsableLength(OdDbObjectId body, double& length, bool& closed);
