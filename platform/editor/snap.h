// Object snaps: points of objects near the cursor.
#pragma once
#include <memory>

#include "core/resbuf.h"
#include "database/id.h"

class OdDbEntity;

enum class Snap {
  kNone = 0,
  kEnd = 1,
  kMiddle = 2,
  kCenter = 3,
  kNode = 4,
  kQuadrant = 5,
  kIntersection = 6,
  kInsertion = 7,
  kPerpendicular = 8,
  kTangent = 9,
  kNearest = 10,
  kApparent = 11,
  kStart = 13,
  kGeometricCenter = 14,
};

// What gave the last point. False for a plain one.
struct OsnapPointRef {
  Snap snap = Snap::kNone;
  OdGePoint3d point;                 // WCS
  OdArray<OdDbObjectIdArray> paths;  // outermost first; two for intersections
  OdArray<int64_t> markers;
  OdArray<OdGeMatrix3d> transforms;
  bool isThroughViewport = false;  // then the point lies above or below the sheet

  OdGePoint3d place() const { return {point.x, point.y, isThroughViewport ? 0 : point.z}; }  // where one draws to
};
bool kvedOsnapPointRef(OsnapPointRef& ref);

// The snap of these modes nearest to a point: "END,MID", also of the one object that was picked there. RTERROR when
// there is none.
HostStatus kvedOsnap(const OdGePoint3d& point, const OdString& modes, OdGePoint3d& snapped, OdDbObjectId picked = {});

// A perpendicular or tangent snap that is settled only with the next point.
struct DeferredSnap {
  Snap snap = Snap::kNone;  // kPerpendicular, kTangent, or kNone for a settled point
  OdDbObjectId id;
  std::unique_ptr<OdDbEntity> entity;  // a copy
};
// kRefusedTangent: one can't be solved there. It comes only when asked for by name, to be refused.
enum class Deferred { kNone = 0, kPerpendicularOrTangent = 1, kTangentOnly = 2, kBoth = 3, kRefusedTangent = 4 };
HostStatus kvedGetPointEx(Deferred kind, const OdGePoint3d* base, const OdString& prompt, OdGePoint3d& point,
                          DeferredSnap& snap);
// The same around a drag.
void kvedBeginOsnapEx(Deferred kind);
DeferredSnap kvedGetOsnapEx(OdGePoint3d& point);
void kvedEndOsnapEx();
