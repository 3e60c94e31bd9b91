// Converts loops to and from polylines, curves, regions and hatch boundaries. Loops are in the plane with the given
// normal; `elevation` is its distance from the origin.
#pragma once
#include "boundary/loop.h"
#include "entities/curve.h"
#include "geometry/boolean_loop.h"

class CKvHatchLoopBuilder;
class OdDbHatch;
class OdDbPolyline;

// Converts consecutive curves of a closed loop. Repeats the first vertex at the end; `bulges` stays empty if all
// segments are straight. False, with empty results, if there are other curves than lines and arcs.
bool curvesToPolyline(const HatchLoopInfo::Curves& curves, OdGePoint2dArray& vertices, OdGeDoubleArray& bulges);
OdGeBoundBlock2d curvesBoundBlock(const HatchLoopInfo::Curves& curves);
bool isOnOneLine(const HatchLoopInfo::Curves& curves);  // for example an outline seen edge-on, which encloses nothing
bool overlap(const OdGeBoundBlock2d& a, const OdGeBoundBlock2d& b);  // false if they only touch
// Returns copies of the loop's curves, the segments of its polyline, or the box of its text.
HatchLoopInfo::Curves loopEdgeCurves(const HatchLoopInfo& loop, const OdGeVector3d& normal);
OdGeBooleanLoop booleanLoopFromLoop(const HatchLoopInfo& loop, const OdGeVector3d& normal);

// The outline that hatches leave free around a text, solid or trace.
HatchLoopInfo::Curves entityBoundaryEdges(const OdDbEntity& entity, const OdGeVector3d& normal);
OdGePoint2dArray textBoundaryEdges(const KeptTextBox& text, const OdGeVector3d& normal);  // corners of the box
bool textInsideLoop(const KeptTextBox& text, const OdGeVector3d& normal,
                    const HatchLoopInfo::Curves& loop);  // true even if only a part is inside

// These functions create entities. The curves of a polyline may have mixed directions; null if there are others than
// lines and arcs.
std::unique_ptr<OdDbPolyline> buildPolylineFromCurves2d(const HatchLoopInfo::Curves& curves, const OdGeVector3d& normal,
                                                        double elevation);
std::unique_ptr<OdDbCurve> curve2dToDbCurve(const OdGeCurve2d& curve, const OdGeVector3d& normal, double elevation);
// The outline of a loop as one polyline if `whole`, otherwise as one curve per edge. Empty if that isn't possible.
OdDbCurveArray buildLoopPolylines(const HatchLoopInfo& loop, const OdGeVector3d& normal, double elevation, bool whole);
// Creates the first region that the objects enclose, and adds it with the builder. Null if there is none.
OdDbObjectId regionFromObjects(CKvHatchLoopBuilder& builder, const OdDbObjectIdArray& ids);

// These functions append a loop to the hatch. An associative hatch will follow the objects in `ids`.
bool appendPolylineLoop(int type, const OdGePoint2dArray& vertices, const OdGeDoubleArray& bulges,
                        const OdDbObjectIdArray& ids, OdDbHatch& hatch);
bool appendEdgeLoop(int type, const HatchLoopInfo::Curves& curves, const OdDbObjectIdArray& ids, OdDbHatch& hatch);

// Which objects an associative hatch follows if the loop was found around a point: the existing ones, or a new one
// along the loop.
enum class KeepBoundary { kExisting, kNewPolyline, kNewRegion };
// Inserts the loop at `index`, or appends it. Adds the objects that the hatch follows to `ids`. New objects need the
// builder; if they can't be created, the user is told, and `keep` changes for the following loops.
bool appendLoopToHatch(const HatchLoopInfo& loop, OdDbHatch& hatch, CKvHatchLoopBuilder* builder, int index,
                       KeepBoundary& keep, OdDbObjectIdArray& ids);
// The hatch follows the existing objects.
bool appendLoopToHatch(const HatchLoopInfo& loop, OdDbHatch& hatch);
std::unique_ptr<HatchLoopInfo> hatchLoopToInfo(const OdDbHatch& hatch, int index);  // null if there is no such loop
void removeAllHatchLoops(OdDbHatch& hatch);                                         // also removes the seed points
