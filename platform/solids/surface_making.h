// Parameters of the extrusion or revolution that made a surface, stored as its extended data. They allow the angle to
// be changed later, unless the surface was changed in another way.
#pragma once
#include <optional>

#include "geometry/point.h"

class OdDbBody;
class OdGeMatrix3d;

struct SurfaceMaking {
  enum Kind { kExtruded, kRevolved };
  Kind kind = kExtruded;
  OdGePoint3d base;    // a point on the axis, or in the plane of the profile
  OdGeVector3d along;  // the axis, or the vector of the extrusion
  OdGeVector3d start;  // from the axis to the profile, or the normal of the profile's plane
  double angle = 0;    // angle of revolution, or taper angle
};

void keepMaking(OdDbBody& surface, const SurfaceMaking& making);
std::optional<SurfaceMaking> makingOf(const OdDbBody& surface);
bool changeMakingAngle(OdDbBody& surface, double angle);  // false, and no change, if that isn't possible
void moveMaking(OdDbBody& surface, const OdGeMatrix3d& matrix);
