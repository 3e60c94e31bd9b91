// Where two curves of one plane are joined at a corner: rounded, cut off or sharp. Pure geometry, nothing is changed.
#pragma once
#include <optional>

#include "geometry/curve3d.h"
#include "geometry/same_place.h"

// A curve that takes part, or the segment of a polyline that was picked.
struct CornerLeg {
  OdGeCurve3dPtr part;     // as it is
  OdGeCurve3dPtr carrier;  // without ends: a whole line, circle or ellipse; splines stay as they are
  OdGePoint3d pick;        // on the part

  bool isStraight() const;
  // Along the carrier at a point on it.
  OdGeVector3d directionAt(const OdGePoint3d& point) const;
  bool isRay() const;  // which can't be led on beyond its start
  bool isPickedBeyond(const OdGePoint3d& point, const OdGeVector3d& outwards) const;
  // Whole circles and ellipses have no end.
  bool reachesBeyond(const OdGePoint3d& point, const OdGeVector3d& outwards) const;
};

struct Corner {
  struct End {
    OdGePoint3d at;
    OdGeVector3d outwards;  // along the leg, away from the corner
  };
  End ends[2];
  double bulge = 0;  // of what leads from the first end to the second, about the normal
  OdGeVector3d normal;

  bool isSharp() const { return isSamePlace(ends[0].at, ends[1].at); }
};

// The plane of both legs, its normal on the side of the UCS. False when they don't lie in one.
bool planeOfCorner(const CornerLeg& first, const CornerLeg& second, const OdGeVector3d& up, OdGeVector3d& normal);

// The legs go on until they meet, and keep the sides that were picked. Of several such points the one nearest to the
// picks. Nothing when they never meet.
std::optional<Corner> sharpCorner(const CornerLeg& first, const CornerLeg& second, const OdGeVector3d& normal);

// The arc of this radius that touches both, between the picked sides. Nothing when there is none.
std::optional<Corner> roundCorner(const CornerLeg& first, const CornerLeg& second, double radius,
                                  const OdGeVector3d& normal);
