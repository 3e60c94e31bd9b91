// The geometry of found loops: as polylines, as curves and regions of the drawing, and in and out of hatches.
// Loops lie in the plane with the normal; the elevation is its distance from the origin.
#pragma once
#include "boundary/loop.h"
#include "entities/curve.h"
#include "geometry/boolean_loop.h"

class CKvHatchLoopBuilder;
class OdDbHatch;
class OdDbPolyline;

// Of a closed loop, head to tail: the first vertex comes again at the end, without bulges when all is straight. False,
// and nothing, for others than lines and arcs.
bool curvesToPolyline(const HatchLoopInfo::Curves& curves, OdGePoint2dArray& vertices, OdGeDoubleArray& bulges);
OdGeBoundBlock2d curvesBoundBlock(const HatchLoopInfo::Curves& curves);
bool isOnOneLine(const HatchLoopInfo::Curves& curves);  // such as an outline seen from its edge: it encloses nothing
bool overlap(const OdGeBoundBlock2d& a, const OdGeBoundBlock2d& b);  // not when they only touch
// Copies of its curves, the segments of its polyline or the box of its text.
HatchLoopInfo::Curves loopEdgeCurves(const HatchLoopInfo& loop, const OdGeVector3d& normal);
OdGeBooleanLoop booleanLoopFromLoop(const HatchLoopInfo& loop, const OdGeVector3d& normal);

// The outline that hatches leave free around a text, solid or trace.
HatchLoopInfo::Curves entityBoundaryEdges(const OdDbEntity& entity, const OdGeVector3d& normal);
OdGePoint2dArray textBoundaryEdges(const KeptTextBox& text, const OdGeVector3d& normal);  // its corners
bool textInsideLoop(const KeptTextBox& text, const OdGeVector3d& normal,
                    const HatchLoopInfo::Curves& loop);  // any part of it

// New entities. The curves of a polyline may run in mixed directions; null for others than lines and arcs.
std::unique_ptr<OdDbPolyline> buildPolylineFromCurves2d(const HatchLoopInfo::Curves& curves, const OdGeVector3d& normal,
                                                        double elevation);
std::unique_ptr<OdDbCurve> curve2dToDbCurve(const OdGeCurve2d& curve, const OdGeVector3d& normal, double elevation);
// The outline of a loop as one polyline, or as a curve for each edge. Empty when it can't be had so.
OdDbCurveArray buildLoopPolylines(const HatchLoopInfo& loop, const OdGeVector3d& normal, double elevation, bool whole);
// The first region that the objects bound, stored through the builder. Null: there is none.
OdDbObjectId regionFromObjects(CKvHatchLoopBuilder& builder, const OdDbObjectIdArray& ids);

// All write the loop behind the last one. An associative hatch will follow the objects.
bool appendPolylineLoop(int type, const OdGePoint2dArray& vertices, const OdGeDoubleArray& bulges,
                        const OdDbObjectIdArray& ids, OdDbHatch& hatch);
bool appendEdgeLoop(int type, const HatchLoopInfo::Curves& curves, const OdDbObjectIdArray& ids, OdDbHatch& hatch);

// What the hatch follows where the loop was found around a point: the objects there are, or a new one along the loop.
enum class KeepBoundary { kExisting, kNewPolyline, kNewRegion };
// At a place among the loops, or behind the last. The objects that the hatch follows are added to the ids. New ones
// need the builder; where they can't be made the command line says so, and `keep` changes for the loops to come.
bool appendLoopToHatch(const HatchLoopInfo& loop, OdDbHatch& hatch, CKvHatchLoopBuilder* builder, int index,
                       KeepBoundary& keep, OdDbObjectIdArray& ids);
bool appendLoopToHatch(const HatchLoopInfo& loop, OdDbHatch& hatch);                // follows the existing objects
std::unique_ptr<HatchLoopInfo> hatchLoopToInfo(const OdDbHatch& hatch, int index);  // null: no such loop
void removeAllHatchLoops(OdDbHatch& hatch);                                         // and the seed points
