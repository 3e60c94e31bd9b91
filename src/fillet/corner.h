// Calculates the corner of two coplanar curves for FILLET and CHAMFER: rounded, bevelled or sharp. Pure geometry;
// doesn't change objects.
#pragma once
#include <optional>

#include "geometry/curve3d.h"
#include "geometry/tolerances.h"

// One of the two curves, or the picked segment of a polyline.
struct CornerLeg {
  OdGeCurve3dPtr part;     // as drawn
  OdGeCurve3dPtr carrier;  // extended: an unbounded line, full circle or full ellipse; splines aren't extended
  OdGePoint3d pick;        // on `part`

  bool isStraight() const;
  // Tangent direction at a point of the carrier.
  OdGeVector3d directionAt(const OdGePoint3d& point) const;
  bool isRay() const;  // can't be extended beyond its start
  bool isPickedBeyond(const OdGePoint3d& point, const OdGeVector3d& outwards) const;
  // Always false for full circles and ellipses.
  bool reachesBeyond(const OdGePoint3d& point, const OdGeVector3d& outwards) const;
};

struct Corner {
  struct End {
    OdGePoint3d at;
    OdGeVector3d outwards;  // tangent to the leg, away from the corner
  };
  End ends[2];
  double bulge = 0;  // of the segment from the first to the second end, about the normal
  OdGeVector3d normal;

  bool isSharp() const { return isSamePlace(ends[0].at, ends[1].at); }
};

// The common plane of both legs; its normal points to the same side as `up`. Returns false if they aren't coplanar.
bool planeOfCorner(const CornerLeg& first, const CornerLeg& second, const OdGeVector3d& up, OdGeVector3d& normal);

// Extends the legs to their intersection and keeps the picked sides. Chooses the intersection nearest to the picks;
// nullopt if there is none.
std::optional<Corner> sharpCorner(const CornerLeg& first, const CornerLeg& second, const OdGeVector3d& normal);

// The tangent arc with this radius between the picked sides; nullopt if there is none.
std::optional<Corner> roundCorner(const CornerLeg& first, const CornerLeg& second, double radius,
                                  const OdGeVector3d& normal);
