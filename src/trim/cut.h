// Determines how picked objects are trimmed, without changing them. The preview displays the result, the command
// applies it.
#pragma once
#include <memory>

#include "boundary/edited_loops.h"
#include "core/translation.h"
#include "editor/selection_set.h"
#include "entities/entity.h"
#include "trim/edges.h"

class OdDbCurve;

// Result for one object. Curves are split and some pieces removed, hatches get new loops, dimensions new end points.
struct TrimRecord {
  OdDbObjectId objectId;
  OdGeDoubleArray splitParams;     // parameters for getSplitCurves()
  std::vector<int> removeIndices;  // indices of the resulting pieces to remove
  std::unique_ptr<CKvHatchLoops> hatchLoops;
  std::optional<OdGePoint3d> start, end;  // new end points of the measured distance
};

// Reports why an object can't be trimmed or extended. Does nothing in previews.
using ReportReason = std::function<void(const Text&)>;

// Returns nullopt if the object can't be trimmed.
std::optional<TrimRecord> planTrim(const SelectedObject& picked, const TrimEdges& edges, const EdgeRules& rules,
                                   const ReportReason& report);
// Selects the pieces that contain the picked points, to remove them. Returns false if there are none, or if nothing
// would remain.
bool choosePieces(const OdDbCurve& curve, OdGeDoubleArray crossings, const OdGeDoubleArray& picks, double tolerance,
                  TrimRecord& record);

// Returns the ids of the remaining pieces, starting with the original object. Returns none if nothing changed.
OdDbObjectIdArray applyTrim(const TrimRecord& record);
// Preview: the parts to remove, and copies of objects that change their appearance.
struct TrimPicture {
  OdDbEntityArray removed, changed;
};
void showTrim(const TrimRecord& record, TrimPicture& picture);

// ---- Shared with EXTEND ----

// Where the object was picked, in WCS: the point, the corners of the window, or the intersections with a fence.
OdGePoint3dArray pickPoints(const SelectedObject& picked);
// Projects these points to the curve along the view direction.
OdGeDoubleArray pickParameters(const OdDbCurve& curve, const OdGePoint3dArray& points);

// Returns the measured distance of a linear or ordinate dimension as a line, or null for other objects.
std::unique_ptr<OdDbCurve> measuredLine(const OdDbEntity& dimension);
// Removes the associativity of trimmed or extended ends.
void detachMeasuredEnds(OdDbObjectId dimension, bool start, bool end);
void moveMeasuredEnds(OdDbEntity& dimension, const std::optional<OdGePoint3d>& start,
                      const std::optional<OdGePoint3d>& end);

// Replaces an object with pieces of it. The first piece keeps its id; the others are placed directly above it in draw
// order.
OdDbObjectIdArray replaceByPieces(OdDbObjectId id, OdArray<std::unique_ptr<OdDbCurve>> pieces);
