// How a surface was made, kept with it as extended data: its angle can be changed later. Once something else has
// changed the surface, nobody knows any more.
#pragma once
#include <optional>

#include "geometry/point.h"

class OdDbBody;
class OdGeMatrix3d;

struct SurfaceMaking {
  enum Kind { kExtruded, kRevolved };
  Kind kind = kExtruded;
  OdGePoint3d base;    // on the axis, or in the plane of the profile
  OdGeVector3d along;  // the axis, or as far as the profile went
  OdGeVector3d start;  // from the axis towards the profile, or the normal of its plane
  double angle = 0;    // of the revolution, or the taper
};

void keepMaking(OdDbBody& surface, const SurfaceMaking& making);
std::optional<SurfaceMaking> makingOf(const OdDbBody& surface);
bool changeMakingAngle(OdDbBody& surface, double angle);  // false: it can't be; nothing has changed
void moveMaking(OdDbBody& surface, const OdGeMatrix3d& matrix);
