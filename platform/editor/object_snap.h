// Finding the points that object snaps mean.
#pragma once
#include "editor/session.h"

// The last two follow a resting mouse: editor/aim.h.
enum SnapBits { kEndSnap = 1, kIntersectionSnap = 32, kExtensionSnap = 4096, kParallelSnap = 8192 };
// OSMODE bits for names like "end" or "mid,int"; -1 for "non", 0 when the text names no snap.
int snapModes(std::wstring_view text);
int runningSnaps();    // OSMODE, unless suspended
int suspendedSnaps();  // OSMODE for questions without snaps: switched off, and the status line says so
// The nearest point of these kinds around a point, of all objects or of one that was picked there. WCS.
bool snapNear(const EditorSession& session, const OdGePoint3d& point, int modes, OsnapPointRef& found,
              OdDbObjectId picked = {});
std::vector<OsnapPointRef> snapsNear(const EditorSession& session, const OdGePoint3d& point,
                                     int modes);  // nearest first
// Where a line meets objects at a point of the drawing, seen along the Z axis of the UCS. WCS.
OdGePoint3dArray crossingsNear(const EditorSession& session, const OdGePoint3d& point, const OdDbEntity& line);
std::unique_ptr<OdDbEntity> entityOf(
    const OsnapPointRef& snap);  // a copy; one in a block lies where the drawing shows it
// Of a polyline the line or arc at a point. Null: it is none.
std::unique_ptr<OdDbEntity> sideAt(const OdDbEntity& entity, const OdGePoint3d& point);
// Such a snap gives the raw pick until the next point settles it.
bool isDeferred(Deferred kind, Snap snap);
