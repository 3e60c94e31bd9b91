// Points and blocks set along a curve: what DIVIDE and MEASURE have in common.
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
// A curve with two ends or none, no ray, and where it was picked (WCS). What can't be marked ends the command.
HostStatus pickCurveToMark(const CurveQuestion& question, OdDbObjectId& id, OdGePoint3d& point);

struct BlockQuestions {
  Text askName, invalidName, unknownBlock, askAligned;
};
// A block of the drawing, and whether it turns with the curve. RTCAN on Esc.
HostStatus askBlock(const BlockQuestions& questions, OdDbObjectId& block, bool& aligned);

double stepsAlong(const OdDbCurve& curve, double step);  // how many fit
// The places at these distances from the start, which a curve of thousands of vertices is measured once for.
OdGePoint3dArray pointsAlong(const OdDbCurve& curve, const OdArray<double>& distances);
// New objects in the current space, at these distances from the start of the curve.
OdDbObjectIdArray markWithPoints(const OdDbCurve& curve, const OdArray<double>& distances);
OdDbObjectIdArray markWithBlocks(const OdDbCurve& curve, const OdArray<double>& distances, OdDbObjectId block,
                                 bool aligned);
