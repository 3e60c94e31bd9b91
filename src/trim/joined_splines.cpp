#include "trim/joined_splines.h"

#include "entities/spline.h"

bool joinSplinePair(OdDbSpline& spline, OdDbSpline& further) {
  OdGePoint3d start, end, otherStart, otherEnd;
  if (spline.getStartPoint(start) || spline.getEndPoint(end) || further.getStartPoint(otherStart) ||
      further.getEndPoint(otherEnd)) {
    return false;
  }
  const bool atEnd = end.isEqualTo(otherStart) || end.isEqualTo(otherEnd);
  if (!atEnd && !start.isEqualTo(otherStart) && !start.isEqualTo(otherEnd)) return false;
  OdGeNurbCurve3d joined = spline.curve(), second = further.curve();
  if (atEnd ? !end.isEqualTo(otherStart) : !start.isEqualTo(otherStart)) second.reverseParam();
  if (!atEnd) joined.reverseParam();
  joined.purgeFitData();
  second.purgeFitData();
  const int degree = std::max(joined.degree(), second.degree());
  if (joined.degree() < degree) joined.elevateDegree(degree);
  if (second.degree() < degree) second.elevateDegree(degree);
  if (!joined.joinWith(second)) return false;
  if (!atEnd) joined.reverseParam();
  return spline.setCurve(joined) == eOk;
}
