// Places points or blocks along a curve; shared by DIVIDE and MEASURE.
#pragma once
#include "core/array.h"
#include "core/translation.h"
#include "database/id.h"
#include "editor/input.h"
#include "geometry/point.h"

class OdDbCurve;

struct CurveQuestion {
  Text ask, noAnswer, onLockedLayer, hasNoLength;
};
// Asks for a bounded curve and returns the picked point in WCS. Fails if the curve can't be divided.
HostStatus pickCurveToMark(const CurveQuestion& question, OdDbObjectId& id, OdGePoint3d& point);

struct BlockQuestions {
  Text askName, invalidName, unknownBlock, askAligned;
};
// Asks for a block and whether it is aligned with the curve. RTCAN after Esc.
HostStatus askBlock(const BlockQuestions& questions, OdDbObjectId& block, bool& aligned);

double stepsAlong(const OdDbCurve& curve, double step);  // number of whole steps
// Points at these distances from the start. Measures the curve once for all of them.
OdGePoint3dArray pointsAlong(const OdDbCurve& curve, const OdArray<double>& distances);
// Add objects to the current space at these distances from the start of the curve.
OdDbObjectIdArray markWithPoints(const OdDbCurve& curve, const OdArray<double>& distances);
OdDbObjectIdArray markWithBlocks(const OdDbCurve& curve, const OdArray<double>& distances, OdDbObjectId block,
                                 bool aligned);
