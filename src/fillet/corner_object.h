// The objects that meet at a corner: which part was picked, and how they are trimmed and joined.
#pragma once
#include "entities/curve.h"
#include "fillet/corner.h"
#include "graphics/draw.h"

struct CornerObject {
  OdDbObjectId id;
  CornerLeg leg;
  int segment = -1;  // index of the picked polyline segment, otherwise -1

  bool isPolyline() const { return segment >= 0; }
};
// `pick` must be on the curve; WCS. Returns false if the curve has no geometry there.
bool readCornerObject(const OdDbCurve& curve, const OdGePoint3d& pick, CornerObject& object);

// Trims or extends both objects to the corner. If one is a polyline, it takes over the other object and the corner as
// segments, and the other object is erased. Returns false on failure, possibly after partial changes.
bool joinAtCorner(const CornerObject& first, const CornerObject& second, const Corner& corner);
// The corner as a new free arc or line.
std::unique_ptr<OdDbCurve> cornerCurve(const Corner& corner);

// Two segments of one polyline --------------------------------------------------------------------------------------

CornerLeg legOf(const OdGiPolyline& shape, int segment, const OdGePoint3d& pick);
OdGePoint3d middleOf(const OdGiPolyline& shape, int segment);

enum class Neighbours {
  kNone,           // too far apart
  kAdjacent,       // share a vertex
  kOneBetween,     // the segment between them is removed
  kAroundOpening,  // first and last segment of an open polyline, which is then closed
};
Neighbours neighboursOf(const OdGiPolyline& shape, int first, int second);
// Replaces what is between the two ends of the corner. Returns false if the segments lead away from each other, which
// would remove all others. With inOrder also if the second segment doesn't follow the first.
bool cutCorner(OdGiPolyline& shape, int first, int second, const Corner& corner, bool inOrder);
