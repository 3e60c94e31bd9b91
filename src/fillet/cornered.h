// Objects that meet at a corner: which part of each was picked, and how they are cut back and joined there.
#pragma once
#include "entities/curve.h"
#include "fillet/corner.h"
#include "graphics/draw.h"

struct CorneredObject {
  OdDbObjectId id;
  CornerLeg leg;
  int segment = -1;  // of a polyline

  bool isPolyline() const { return segment >= 0; }
};
// The pick lies on the curve, WCS. False for a curve without a shape there.
bool readCorneredObject(const OdDbCurve& curve, const OdGePoint3d& pick, CorneredObject& object);

// Ends both objects at the corner. A polyline takes in what it is joined to, with the corner as a segment of its own:
// the other object is gone then. False when the drawing refused; what was done before stays.
bool joinAtCorner(const CorneredObject& first, const CorneredObject& second, const Corner& corner);
// The corner as an object of its own: an arc or a line, free.
std::unique_ptr<OdDbCurve> cornerCurve(const Corner& corner);

// Two segments of one polyline --------------------------------------------------------------------------------------

CornerLeg legOf(const OdGiPolyline& shape, int segment, const OdGePoint3d& pick);
OdGePoint3d middleOf(const OdGiPolyline& shape, int segment);

enum class Neighbours {
  kNone,           // too far apart
  kAdjacent,       // with a common vertex
  kOneBetween,     // the segment between them goes
  kAroundOpening,  // the first and the last of an open polyline: it closes
};
Neighbours neighboursOf(const OdGiPolyline& shape, int first, int second);
// Replaces what lies between the ends of the corner. False when both segments run away from each other, and with
// inOrder also when the second doesn't go on where the first ends: all others would be lost.
bool cutCorner(OdGiPolyline& shape, int first, int second, const Corner& corner, bool inOrder);
