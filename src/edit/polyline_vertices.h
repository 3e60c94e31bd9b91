// Edits single vertices of stored polylines of any class. Indexes count the vertices that the user created; those added
// by fitting are updated automatically.
#pragma once
#include "entities/curve.h"
#include "entities/path_segment.h"

bool isFlatPolyline(OdDbObjectId id);
bool isSplinedPolyline(const OdDbCurve& curve);               // spline-fit: its vertices are control points
OdGePoint3dArray verticesOf(OdDbObjectId id);                 // WCS
std::vector<PathSegment> segmentsOf(const OdDbCurve& curve);  // as drawn; empty if it isn't a polyline

void moveVertex(OdDbObjectId id, int index, const OdGeVector3d& by);
bool insertVertexAfter(OdDbObjectId id, int index, const OdGePoint3d& point);
bool straightenBetween(OdDbObjectId id, int first, int last);  // removes the vertices between them
// Removes everything between the vertices. A second part becomes a polyline of its own; a closed polyline is opened at
// its first vertex.
bool breakBetween(OdDbObjectId id, int first, int last);

// Widths of the segment that starts at the vertex. False for 3D polylines.
bool vertexWidths(OdDbObjectId id, int index, double& start, double& end);
bool setVertexWidths(OdDbObjectId id, int index, double start, double end);

// Tangent direction for curve fitting, WCS. False if none is set.
bool vertexTangent(OdDbObjectId id, int index, OdGeVector3d& tangent);
bool setVertexTangent(OdDbObjectId id, int index, const OdGeVector3d& tangent);
