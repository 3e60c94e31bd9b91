// Types and functions for object snaps used by commands. The search itself is in editor/object_snap.h.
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

// Describes the object snap that gave a point. kvedOsnapPointRef returns false if the last point wasn't snapped.
struct OsnapPointRef {
  Snap snap = Snap::kNone;
  OdGePoint3d point;                 // WCS
  OdArray<OdDbObjectIdArray> paths;  // from the outermost to the innermost object; two for intersections
  OdArray<int64_t> markers;
  OdArray<OdGeMatrix3d> transforms;
  bool isThroughViewport = false;  // found through a viewport, so `point` may be above or below the sheet

  // Projected to the sheet if necessary.
  OdGePoint3d place() const { return {point.x, point.y, isThroughViewport ? 0 : point.z}; }
};
bool kvedOsnapPointRef(OsnapPointRef& ref);

// Snaps a point to the nearest snap point of these modes, e.g. "END,MID"; optionally only on the picked object. Returns
// RTERROR if there is none.
HostStatus kvedOsnap(const OdGePoint3d& point, const OdString& modes, OdGePoint3d& snapped, OdDbObjectId picked = {});

// A perpendicular or tangent snap whose exact point depends on the next point.
struct DeferredSnap {
  Snap snap = Snap::kNone;  // kPerpendicular or kTangent; kNone for a normal point
  OdDbObjectId id;
  std::unique_ptr<OdDbEntity> entity;  // copy of the object
};
// Which deferred snaps a command supports. kRefusedTangent: tangents aren't supported; the tangent snap is used only if
// requested by name, and then rejected with a message.
enum class Deferred { kNone = 0, kPerpendicularOrTangent = 1, kTangentOnly = 2, kBoth = 3, kRefusedTangent = 4 };
HostStatus kvedGetPointEx(Deferred kind, const OdGePoint3d* base, const OdString& prompt, OdGePoint3d& point,
                          DeferredSnap& snap);
// The same for use with a drag.
void kvedBeginOsnapEx(Deferred kind);
DeferredSnap kvedGetOsnapEx(OdGePoint3d& point);
void kvedEndOsnapEx();
