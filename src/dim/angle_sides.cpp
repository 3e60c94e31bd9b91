#include "dim/angle_sides.h"

#include "annotation/angular_dimension.h"
#include "geometry/measure.h"
#include "geometry/plane.h"

// Determines the side of the angle on each line. If a line passes through the vertex, that is its end on the side of
// the dimension arc, otherwise its far end.
AngleSides sidesOf(const OdDb2LineAngularDimension& dimension) {
  const OdGePlane plane(dimension.xLine1Start(), dimension.normal());  // the lines may be at different elevations
  const OdGePoint3d lines[2][2] = {
      {dimension.xLine1Start(), plane.closestPointTo(dimension.xLine1End())},
      {plane.closestPointTo(dimension.xLine2Start()), plane.closestPointTo(dimension.xLine2End())}};
  AngleSides sides{lines[0][0], {lines[0][0], lines[1][0]}};
  if (kvdbInters(lines[0][0], lines[0][1], lines[1][0], lines[1][1], false, sides.vertex) != RTNORM) return sides;
  const OdGeVector3d normal = dimension.normal(), toArc = dimension.arcPoint() - sides.vertex;
  const auto sideOf = [&](const OdGeVector3d& line, const OdGeVector3d& direction) {
    return line.crossProduct(direction).dotProduct(normal);
  };
  for (int i : {0, 1}) {
    const OdGeVector3d start = lines[i][0] - sides.vertex, end = lines[i][1] - sides.vertex;
    const OdGeVector3d other = lines[1 - i][1] - lines[1 - i][0];
    const bool runsThrough = start.dotProduct(end) < 0;
    const bool isEnd = runsThrough ? sideOf(other, end) * sideOf(other, toArc) > 0 : end.length() > start.length();
    sides.ends[i] = lines[i][isEnd];
  }
  return sides;
}

OdGePoint3d vertexOf(const AngularDimension& dimension) {
  const auto* lines = castTo<OdDb2LineAngularDimension>(&dimension);
  return lines ? sidesOf(*lines).vertex : dynamic_cast<const ThreePointDimension&>(dimension).centerPoint();
}
