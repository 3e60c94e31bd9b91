// Finding the points that object snaps mean.
#pragma once
#include <span>

#include "core/translation.h"
#include "editor/session.h"

// Modes: the bits of OSMODE, and 20 bits higher those of OSMODE2.
enum SnapMode {
  kEndSnap = 1,
  kQuadrantSnap = 16,
  kIntersectionSnap = 32,
  kTangentSnap = 256,
  kQuickSnap = 1024,  // the first found will do: the nearest is as quick. Without it OSMODE2 doesn't count
  kApparentSnap = 2048,
  kExtensionSnap = 4096,  // this and the next follow a resting mouse: editor/aim.h
  kParallelSnap = 8192,
  kSuspendedSnaps = 16384,
  kDistanceSnap = 1 << 20,
  kDivisionSnap = 1 << 21,
};
struct ObjectSnap {
  int mode;
  const wchar_t* word;  // typed: its first three letters will do
  Text name;
  const wchar_t* caption = nullptr;  // in menus
  Snap snap = Snap::kNone;
};
std::span<const ObjectSnap> objectSnaps();                  // in the order of their modes
const ObjectSnap* objectSnapNamed(std::wstring_view word);  // null: none
// The modes that names like "end" or "mid,int" mean; -1 for "non", 0 when the text names no snap.
int snapModes(std::wstring_view text);
int chosenSnaps();
void chooseSnaps(int modes);
int runningSnaps();    // those chosen, unless they are suspended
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
