// Finding the points that object snaps mean.
#pragma once
#include "editor/session.h"

// OSMODE bits for names like "end" or "mid,int"; -1 for "non", 0 when the text names no snap.
int snapModes(std::wstring_view text);
bool needsRestingCursor(std::wstring_view text);  // extension, parallel and tracking: not at a command line
int runningSnaps();                               // OSMODE, unless suspended
// The nearest point of these kinds around a point, of all objects or of one that was picked there. WCS.
bool snapNear(const EditorSession& session, const OdGePoint3d& point, int modes, OsnapPointRef& found,
              OdDbObjectId picked = {});
// Such a snap gives the raw pick until the next point settles it.
bool isDeferred(Deferred kind, Snap snap);
