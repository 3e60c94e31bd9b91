// A closed loop, as found by the loop builders. It can be added to a hatch or converted to boundary objects.
#pragma once
#include <memory>
#include <vector>

#include "database/id.h"
#include "geometry/curve2d.h"

class OdDbEntity;

// A text that hatches leave free: a copy of it, and the id of the text or of the object that contains it.
struct KeptTextBox {
  KeptTextBox(OdDbObjectId id, std::unique_ptr<OdDbEntity> clone);
  ~KeptTextBox();
  OdDbObjectId id;
  std::unique_ptr<OdDbEntity> clone;
};

// Contains either curves, or vertices and bulges, or a text. Points are in the plane of the builder.
struct HatchLoopInfo {
  using Curves = OdArray<OdGeCurve2dPtr>;

  HatchLoopInfo(int loopType, Curves curves, OdArray<int> edgeTypes);
  HatchLoopInfo(int loopType, std::unique_ptr<KeptTextBox> text);
  HatchLoopInfo(int loopType, OdGePoint2dArray vertices, OdGeDoubleArray bulges);
  ~HatchLoopInfo();

  int loopType;               // bits of OdDbHatch::LoopType
  Curves curves;              // consecutive, end to end
  OdArray<int> edgeTypes;     // by curve: an OdDbHatch::EdgeType
  OdGePoint2dArray vertices;  // a closed polyline repeats its first vertex
  OdGeDoubleArray bulges;     // empty, or one for each vertex
  std::unique_ptr<KeptTextBox> text;
  OdDbObjectIdArray boundaryIds;  // the objects along the loop, without duplicates
  OdDbObjectIdArray displayIds;   // temporary objects that show the loop while the user picks points
  OdGePoint2d seedPoint;          // the internal point from which the loop was found
  bool isShown = true;
  bool isClosed = true;
  double widestGap = 0;  // that was closed along the loop
};
using HatchLoopList = std::vector<std::unique_ptr<HatchLoopInfo>>;

// Compares the geometry only, not types, ids and seed points.
bool isSameHatchLoop(const HatchLoopInfo& a, const HatchLoopInfo* b);
bool sameCurve(const OdGeCurve2d& a, const OdGeCurve2d& b);
bool sameEdgeCurves(const HatchLoopInfo::Curves& a, const HatchLoopInfo::Curves& b);
bool samePoints2d(const OdGePoint2dArray& a, const OdGePoint2dArray& b);
bool sameReals(const OdGeDoubleArray& a, const OdGeDoubleArray& b);
// Whether both are copies of the same text with the same box. False for loops without a text.
bool collectTextBoundaryEdges(const KeptTextBox* a, const KeptTextBox* b);

// Appends the indices of all visible loops that are equal to this one, and returns their number.
int collectSameShownLoops(const HatchLoopList& loops, const HatchLoopInfo& loop, OdArray<int>& positions);
// Whether the loop runs along an object that isn't in `ids`.
bool hasIdOutside(const HatchLoopInfo& loop, const OdDbObjectIdArray& ids);

void normalizeAngle(double& angle);  // into 0 to 2 pi, both included
// False at the first curve type that hatches don't support; `types` then has those of the curves before it.
bool edgeTypesOfCurves(const HatchLoopInfo::Curves& curves, OdArray<int>& types);
int loopTypeFromBuilderType(int level);  // `level` is that of OdGeHatchLoop
