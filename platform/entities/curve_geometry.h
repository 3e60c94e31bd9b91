// Between curve entities and plain geometry, and what the corner, trim and length commands ask of curves.
// Statuses are the editor's: RTNORM when done, RTERROR for a failure, RTREJ where no result exists.
#pragma once
#include "entities/curve.h"

class OdDb2dPolyline;
class OdDbCircle;
class OdDbEllipse;
class OdDbPolyline;
class OdGeNurbCurve3d;
class OdGeRay3d;

namespace lmutads {
// The exact extent: an arc stays an arc. Null when there is no geometry.
std::unique_ptr<OdGeCurve3d> AcDbCurve2AcGeCurve(const OdDbCurve* curve);
// What a tangent circle may touch: whole circles and ellipses, lines lengthened far beyond their ends. False for
// others.
bool kvDbCurve2kvGeCurveForTTR(const OdDbCurve* curve, std::unique_ptr<OdGeCurve3d>& carrier);

// The circle that touches two rays from the same corner.
HostStatus ray2RayTTR(const OdGeRay3d& ray1, const OdGeRay3d& ray2, double radius, OdGePoint3d& center,
                      OdGePoint3d& tangent1, OdGePoint3d& tangent2);
// The candidate nearest to the reference point along the curve, the shorter way round on a closed one; the first of
// equals.
HostStatus findColsestPnt(const OdGeCurve3d& curve, const OdGePoint3dArray& candidates, const OdGePoint3d& reference,
                          OdGePoint3d& nearest);

HostStatus getCurveLength(const OdDbCurve* curve, double& length);  // RTERROR for an unbounded one
// Start and end; of rays and construction lines the base point and the point one unit ahead.
HostStatus getCurvePoints(const OdDbCurve* curve, OdGePoint3d& first, OdGePoint3d& second);
bool isColinearTo(const OdDbCurve* line1, const OdDbCurve* line2);
bool isOnSamePlane(const OdDbCurve* curve1, const OdDbCurve* curve2);

// A closed polyline becomes open without losing its last segment.
OdResult makePolyLineOpen(OdDbPolyline* polyline);
OdResult makePolyLineOpen(OdDb2dPolyline* polyline);
bool isPolylineHasWidth(const OdDbCurve* polyline);
}  // namespace lmutads

double lengthOf(const OdDbCurve& curve);  // 0 for an unbounded one
// Whether nothing lies between two parameters, along the curve.
bool isOnePlace(const OdDbCurve& curve, double param, double other);
