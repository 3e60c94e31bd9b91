// Object snap: finds endpoints, midpoints, centres, intersections and similar points near the cursor.
#pragma once
#include <span>

#include "core/translation.h"
#include "editor/session.h"

// Bits of OSMODE; those of OSMODE2 are shifted left by 20.
enum SnapMode {
  kEndSnap = 1,
  kQuadrantSnap = 16,
  kIntersectionSnap = 32,
  kTangentSnap = 256,
  // In OSMODE this bit means that OSMODE2 applies too. It has no other effect, since finding the nearest point is as
  // quick as finding any.
  kQuickSnap = 1024,
  kApparentSnap = 2048,
  kExtensionSnap = 4096,  // this and kParallelSnap depend on where the mouse has rested: editor/point_tracking.h
  kParallelSnap = 8192,
  kSuspendedSnaps = 16384,
  kDistanceSnap = 1 << 20,
  kDivisionSnap = 1 << 21,
};
struct ObjectSnap {
  int mode;
  const wchar_t* word;  // keyword; its first three letters suffice
  Text name;
  const wchar_t* caption = nullptr;  // menu caption
  Snap snap = Snap::kNone;
};
std::span<const ObjectSnap> objectSnaps();                  // in the order of their bits
const ObjectSnap* objectSnapNamed(std::wstring_view word);  // null if there is none
// Parses snap names such as "end" or "mid,int". Returns -1 for "non", 0 if the text isn't a snap name.
int snapModes(std::wstring_view text);
int chosenSnaps();
void chooseSnaps(int modes);
int runningSnaps();    // the chosen snaps, or 0 if object snap is suspended
int suspendedSnaps();  // value of OSMODE that turns object snap off for a prompt; the status bar shows this
// Finds the nearest snap point of these modes near a point (WCS), among all objects or only `picked`.
bool snapNear(const EditorSession& session, const OdGePoint3d& point, int modes, OsnapPointRef& found,
              OdDbObjectId picked = {});
std::vector<OsnapPointRef> snapsNear(const EditorSession& session, const OdGePoint3d& point,
                                     int modes);  // sorted by distance
// Intersections of a line with the objects near a point, projected along the UCS Z axis. WCS.
OdGePoint3dArray crossingsNear(const EditorSession& session, const OdGePoint3d& point, const OdDbEntity& line);
std::unique_ptr<OdDbEntity> entityOf(
    const OsnapPointRef& snap);  // a copy; for an object in a block, transformed to where the drawing shows it
// The line or arc segment of a polyline at a point; null if the entity has no segments.
std::unique_ptr<OdDbEntity> sideAt(const OdDbEntity& entity, const OdGePoint3d& point);
// Whether the snap point can be computed only after the next point is known, as for tangents. Until then the picked
// point is used.
bool isDeferred(Deferred kind, Snap snap);
