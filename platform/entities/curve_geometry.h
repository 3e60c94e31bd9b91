// Conversion between curve entities and plain geometry, and queries shared by FILLET, CHAMFER, TRIM, EXTEND and
// LENGTHEN. The HostStatus results are those of the editor: RTNORM for success, RTERROR for a failure, RTREJ if no
// result exists.
#pragma once
#include "entities/curve.h"

class OdDb2dPolyline;
class OdDbCircle;
class OdDbEllipse;
class OdDbPolyline;
class OdGeNurbCurve3d;
class OdGeRay3d;

namespace lmutads {
// The exact geometry: an arc stays an arc. Null if there is none.
std::unique_ptr<OdGeCurve3d> AcDbCurve2AcGeCurve(const OdDbCurve* curve);
// The carrier that a tangent-tangent-radius circle may touch: the full circle or ellipse of an arc, or a line extended
// far beyond its ends. False for other entities.
bool kvDbCurve2kvGeCurveForTTR(const OdDbCurve* curve, std::unique_ptr<OdGeCurve3d>& carrier);

// The circle of this radius that is tangent to two rays with a common start point.
HostStatus ray2RayTTR(const OdGeRay3d& ray1, const OdGeRay3d& ray2, double radius, OdGePoint3d& center,
                      OdGePoint3d& tangent1, OdGePoint3d& tangent2);
// The candidate nearest to the reference point, measured along the curve (the shorter way round on a closed one). The
// first one wins a tie.
HostStatus findColsestPnt(const OdGeCurve3d& curve, const OdGePoint3dArray& candidates, const OdGePoint3d& reference,
                          OdGePoint3d& nearest);

HostStatus getCurveLength(const OdDbCurve* curve, double& length);  // RTERROR if unbounded
// Start and end point; for rays and construction lines the base point and the point one unit along them.
HostStatus getCurvePoints(const OdDbCurve* curve, OdGePoint3d& first, OdGePoint3d& second);
bool isColinearTo(const OdDbCurve* line1, const OdDbCurve* line2);
bool isOnSamePlane(const OdDbCurve* curve1, const OdDbCurve* curve2);

// Turns a closed polyline into an open one that ends with a vertex at its start point, so that the closing segment
// stays.
OdResult makePolyLineOpen(OdDbPolyline* polyline);
OdResult makePolyLineOpen(OdDb2dPolyline* polyline);
bool isPolylineHasWidth(const OdDbCurve* polyline);
}  // namespace lmutads

double lengthOf(const OdDbCurve& curve);  // 0 if unbounded
// Whether two parameters denote the same point of the curve, with zero length between them.
bool isSamePoint(const OdDbCurve& curve, double param, double other);
