// Parameters of the extrusion or revolution that made a surface, stored as its extended data. They allow the angle to
// be changed later, unless the surface was changed in another way.
#pragma once
#include <optional>

#include "geometry/point.h"

class OdDbBody;
class OdGeMatrix3d;

struct SurfaceConstruction {
  enum Kind { kExtruded, kRevolved };
  Kind kind = kExtruded;
  OdGePoint3d base;    // a point on the axis, or in the plane of the profile
  OdGeVector3d along;  // the axis, or the vector of the extrusion
  OdGeVector3d start;  // from the axis to the profile, or the normal of the profile's plane
  double angle = 0;    // angle of revolution, or taper angle
};

void storeConstruction(OdDbBody& surface, const SurfaceConstruction& making);
std::optional<SurfaceConstruction> constructionOf(const OdDbBody& surface);
bool changeConstructionAngle(OdDbBody& surface, double angle);  // false, and no change, if that isn't possible
void transformConstruction(OdDbBody& surface, const OdGeMatrix3d& matrix);
