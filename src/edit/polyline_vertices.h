// The vertices of a stored polyline of any kind, changed one by one. Indices count those that the user made: what a fit
// has put between them follows along.
#pragma once
#include "entities/curve.h"
#include "entities/path_segment.h"

bool isFlatPolyline(OdDbObjectId id);
bool isSplinedPolyline(const OdDbCurve& curve);               // its vertices are the frame of a spline
OdGePoint3dArray verticesOf(OdDbObjectId id);                 // WCS
std::vector<PathSegment> segmentsOf(const OdDbCurve& curve);  // as drawn; none: it is no polyline

void moveVertex(OdDbObjectId id, int index, const OdGeVector3d& by);
bool insertVertexAfter(OdDbObjectId id, int index, const OdGePoint3d& point);
bool straightenBetween(OdDbObjectId id, int first, int last);  // the vertices between them go
// What lies between them goes; a second part becomes a polyline of its own. A closed one opens at its first vertex.
bool breakBetween(OdDbObjectId id, int first, int last);

// Of the segment behind the vertex. False for polylines in space.
bool vertexWidths(OdDbObjectId id, int index, double& start, double& end);
bool setVertexWidths(OdDbObjectId id, int index, double start, double end);

// The direction in which a fitted curve passes, WCS. False where none was given.
bool vertexTangent(OdDbObjectId id, int index, OdGeVector3d& tangent);
bool setVertexTangent(OdDbObjectId id, int index, const OdGeVector3d& tangent);
