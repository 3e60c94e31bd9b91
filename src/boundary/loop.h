// One closed loop: found by the loop builders, written into hatches or turned into boundary objects.
#pragma once
#include <memory>
#include <vector>

#include "database/id.h"
#include "geometry/curve2d.h"

class OdDbEntity;

// A text that hatches leave free: a copy of it, and the object that it stands for or lies in.
struct KeptTextBox {
  KeptTextBox(OdDbObjectId id, std::unique_ptr<OdDbEntity> clone);
  ~KeptTextBox();
  OdDbObjectId id;
  std::unique_ptr<OdDbEntity> clone;
};

// Curves, or vertices and bulges, or a text: the other forms stay empty. All points lie in the plane of the builder.
struct HatchLoopInfo {
  using Curves = OdArray<OdGeCurve2dPtr>;

  HatchLoopInfo(int loopType, Curves curves, OdArray<int> edgeTypes);
  HatchLoopInfo(int loopType, std::unique_ptr<KeptTextBox> text);
  HatchLoopInfo(int loopType, OdGePoint2dArray vertices, OdGeDoubleArray bulges);
  ~HatchLoopInfo();

  int loopType;               // bits of OdDbHatch::LoopType
  Curves curves;              // head to tail
  OdArray<int> edgeTypes;     // OdDbHatch::EdgeType of each curve
  OdGePoint2dArray vertices;  // a closed polyline repeats its first one
  OdGeDoubleArray bulges;     // none, or one for each vertex
  std::unique_ptr<KeptTextBox> text;
  OdDbObjectIdArray boundaryIds;  // the objects that the loop runs along, each once
  OdDbObjectIdArray displayIds;   // the outlines that show the loop while points are picked
  OdGePoint2d seedPoint;          // the internal point that it was found from
  bool isShown = true;
  bool isClosed = true;
  double widestGap = 0;  // that it runs across
};
using HatchLoopList = std::vector<std::unique_ptr<HatchLoopInfo>>;

// The same geometry; types, ids and seed points don't count.
bool isSameHatchLoop(const HatchLoopInfo& a, const HatchLoopInfo* b);
bool sameCurve(const OdGeCurve2d& a, const OdGeCurve2d& b);
bool sameEdgeCurves(const HatchLoopInfo::Curves& a, const HatchLoopInfo::Curves& b);
bool samePoints2d(const OdGePoint2dArray& a, const OdGePoint2dArray& b);
bool sameReals(const OdGeDoubleArray& a, const OdGeDoubleArray& b);
// Two copies of one text, with the same box; null for a loop without a text.
bool collectTextBoundaryEdges(const KeptTextBox* a, const KeptTextBox* b);

// Appends the positions of all shown loops like this one, and tells how many they are.
int collectSameShownLoops(const HatchLoopList& loops, const HatchLoopInfo& loop, OdArray<int>& positions);
// The loop runs along an object that isn't one of these.
bool hasIdOutside(const HatchLoopInfo& loop, const OdDbObjectIdArray& ids);

void normalizeAngle(double& angle);  // into 0 to 2 pi, both included
// False at the first curve that a hatch can't have; the types of those before it are there.
bool edgeTypesOfCurves(const HatchLoopInfo::Curves& curves, OdArray<int>& types);
int loopTypeFromBuilderType(int level);  // of OdGeHatchLoop
