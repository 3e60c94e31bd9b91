// What a pick does to one object, worked out before anything changes: previews show it, the command carries it out.
#pragma once
#include <memory>

#include "boundary/edited_loops.h"
#include "core/translation.h"
#include "editor/selection_set.h"
#include "entities/entity.h"
#include "trim/edges.h"

class OdDbCurve;

// Curves are split and lose pieces, hatches get other loops, dimensions another end.
struct TrimRecord {
  OdDbObjectId objectId;
  OdGeDoubleArray splitParams;     // as getSplitCurves takes them
  std::vector<int> removeIndices;  // of the pieces that it gives
  std::unique_ptr<CKvHatchLoops> hatchLoops;
  std::optional<OdGePoint3d> start, end;  // of what a dimension measures
};

// Why an object stays as it is. Previews are silent.
using TellReason = std::function<void(const Text&)>;

// Nothing when no piece can go.
std::optional<TrimRecord> planTrim(const SelectedObject& picked, const TrimEdges& edges, const EdgeRules& rules,
                                   const TellReason& tell);
// The pieces of a curve between its crossings that the picks lie on. False when there is none, or no other would stay.
bool choosePieces(const OdDbCurve& curve, OdGeDoubleArray crossings, const OdGeDoubleArray& picks, double tolerance,
                  TrimRecord& record);

// The ids of what is left, first that of the object; none when nothing changed.
OdDbObjectIdArray applyTrim(const TrimRecord& record);
// What would go, and what else would look different.
struct TrimPicture {
  OdDbEntityArray removed, changed;
};
void showTrim(const TrimRecord& record, TrimPicture& picture);

// Shared with extending ---------------------------------------------------------------------------------------------

// Where an object was picked: the point, the corners of the window, or where a fence crosses it. WCS.
OdGePoint3dArray pickPoints(const SelectedObject& picked);
// The points on the curve that are seen there.
OdGeDoubleArray pickParameters(const OdDbCurve& curve, const OdGePoint3dArray& points);

// What linear and ordinate dimensions measure, as a line. Null for all others.
std::unique_ptr<OdDbCurve> measuredLine(const OdDbEntity& dimension);
// What is cut or led on leaves the geometry that it followed there.
void detachMeasuredEnds(OdDbObjectId dimension, bool start, bool end);
void moveMeasuredEnds(OdDbEntity& dimension, const std::optional<OdGePoint3d>& start,
                      const std::optional<OdGePoint3d>& end);

// Replaces a stored object by pieces of it. The first keeps its id and place, the others come right above it.
OdDbObjectIdArray replaceByPieces(OdDbObjectId id, OdArray<std::unique_ptr<OdDbCurve>> pieces);
