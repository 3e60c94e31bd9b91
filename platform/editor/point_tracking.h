// Cursor tracking while the user is asked for a point. In addition to object snaps, these guide the cursor:
//
//   marks     points where the mouse has rested: the cursor follows straight lines through them (object snap tracking,
//             F11), or the extension of the line or arc that ends there (extension snap)
//   parallel  the direction of a line where the mouse has rested, from the previous point
//   held      an angle typed as <45, and dynamic input fields that are already filled in
#pragma once
#include <functional>
#include <optional>

#include "editor/session.h"
#include "editor/snap.h"

struct PointRules {
  std::optional<UcsPoint> base;
  bool snaps = true, ortho = true, limits = true, orthoInZ = true;
  bool isLevel = false;   // without an object snap, the point gets the height of the base
  bool distances = true;  // a single number is a distance from the base toward the cursor
  bool dashed = false;    // dashed rubber band or window
  enum Gives { kPoint, kDistance, kAngle } gives = kPoint;
  // Distance or angle that a click at the cursor gives, such as a height; default: from the base to the cursor.
  std::optional<double> given;
};

// An alignment path: a line or an arc that the cursor follows. In UCS; heights are ignored.
struct AlignmentPath {
  enum Kind { kAxis, kTracking, kExtension, kParallel, kPolar, kHeld } kind = kTracking;
  OdGePoint3d from;        // centre of an arc
  OdGeVector2d direction;  // unit vector
  double radius = 0;       // of an arc, else 0
  bool isTwoSided = false;
  Snap mark = Snap::kNone;  // snap marker at its start

  OdGePoint2d nearest(const OdGePoint2d& point) const;
  OdArray<OdGePoint2d> crossings(const AlignmentPath& other) const;
};

// State of the current prompt for a point: its rules, the marks set by the user, and what has been typed so far.
struct PointQuestion {
  std::function<PointRules()> rules;

  struct Mark {
    OdGePoint3d point;  // WCS
    Snap snap = Snap::kNone;
    std::vector<AlignmentPath> extensions{};
    bool isTracked = true;
  };
  std::vector<Mark> marks;
  std::vector<OdGeVector3d> parallels;  // WCS

  std::optional<double> angle;  // angle typed as <45
  // Dynamic input fields already filled in: length and angle from the base, or coordinates.
  struct Fields {
    std::optional<double> length, angle, x, y;
    bool any() const { return length || angle || x || y; }
    bool operator==(const Fields&) const = default;
  } fields;

  struct ChosenSnap {
    OsnapPointRef snap;
    OdGePoint3d rawCursor;  // cursor position, UCS
  };
  std::optional<ChosenSnap> chosen;  // snap chosen with Tab when there are several near the cursor

  // Centres that were shown while the mouse was on their arcs. They remain available, since no geometry is at the
  // centre itself.
  struct Center {
    OsnapPointRef snap;
    int modes;  // snap modes that found it
  };
  std::vector<Center> centers;
};

// Directions of the snap grid and of ortho mode: rotated by SNAPANG and, for isometric snap, along the axes of the
// isometric plane.
struct SnapAxes {
  SnapAxes();
  OdGeVector2d parts(const OdGeVector2d& vector) const;  // components along the two axes
  OdGeVector2d vector(const OdGeVector2d& parts) const { return x * parts.x + y * parts.y; }
  OdGeVector2d x, y;
};
// True in a plan view of the UCS, where the mouse can't indicate a height.
bool isSeenFromAbove();
// ORTHOMODE, temporarily inverted by Shift.
bool isOrthoOn();
OdGePoint3d alongAxes(const OdGePoint3d& base, const OdGePoint3d& point, bool alsoInZ = true);
// The nearest point of the snap grid if snap mode is on, else the point itself.
OdGePoint3d onGrid(const OdGePoint3d& point);

// Stores where the last segment ended and its direction (WCS), for polar tracking relative to the last segment.
void storeLastSegment(const OdGePoint3d& end, const OdGeVector3d& direction);

struct TrackedPoint {
  OdGePoint3d point;                 // UCS
  std::vector<AlignmentPath> paths;  // paths through the point: one, or two that intersect there
};
// Point on alignment paths, the ortho axes or polar tracking rays near the cursor. Ignores object snaps.
TrackedPoint trackAlongPaths(const EditorSession& session, const PointRules& rules, const OdGePoint3d& rawCursor);

// The point that a click would give now.
OdGePoint3d underCursor(const EditorSession& session, const PointRules& rules);
// The point at this distance along the path that the cursor follows, else from the base toward the cursor. Null if
// there is no direction.
std::optional<OdGePoint3d> pointToward(const EditorSession& session, PointRules rules, double distance);

// Like snapNear, but prefers the snap chosen with Tab.
bool snapAtCursor(const EditorSession& session, const OdGePoint3d& ucs, int modes, OsnapPointRef& found);
// Chooses the next snap near the cursor. Returns false if there is only one.
bool chooseNextSnap(EditorSession& session, const OdGePoint3d& rawCursor, int step);

// Call when the mouse has stopped moving: sets a mark at the point there, or removes its mark.
void mouseRestedAt(EditorSession& session, const OdGePoint3d& rawCursor);
void markPoint(EditorSession& session, const OdGePoint3d& ucs);  // sets a mark explicitly
