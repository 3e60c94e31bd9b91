// Where the mouse leads while a point is asked for. Besides object snaps these help:
//
//   marks     points of objects where the mouse has rested: from there it follows straight ways (object snap tracking,
//             F11), or the line or arc that ends there (the extension snap)
//   parallel  the direction of a line that the mouse has rested on, from the point before
//   held      an angle typed as <45, and fields of the dynamic input that are filled in already
#pragma once
#include <functional>
#include <optional>

#include "editor/session.h"
#include "editor/snap.h"

struct PointRules {
  std::optional<UcsPoint> base;
  bool snaps = true, ortho = true, limits = true, orthoInZ = true;
  bool isLevel = false;   // where nothing snaps: as high as the base
  bool distances = true;  // a number alone goes from the base toward the cursor
  bool dashed = false;    // the line from the base, or the window
  enum Gives { kPoint, kDistance, kAngle } gives = kPoint;
};

// A line or an arc that the cursor follows. UCS; heights don't matter.
struct Way {
  enum Kind { kAxis, kTracking, kExtension, kParallel, kPolar, kHeld } kind = kTracking;
  OdGePoint3d from;        // of an arc the center
  OdGeVector2d direction;  // of length 1
  double radius = 0;       // of an arc
  bool isTwoSided = false;
  Snap mark = Snap::kNone;  // where it begins

  OdGePoint2d nearest(const OdGePoint2d& point) const;
  OdArray<OdGePoint2d> crossings(const Way& other) const;
};

// The point that is asked for, and what has been said about it so far.
struct PointQuestion {
  std::function<PointRules()> rules;

  struct Mark {
    OdGePoint3d point;  // WCS
    Snap snap = Snap::kNone;
    std::vector<Way> extensions{};
    bool isTracked = true;
  };
  std::vector<Mark> marks;
  std::vector<OdGeVector3d> parallels;  // WCS

  std::optional<double> angle;  // held
  // Filled in already, while others are typed: from the base, or coordinates.
  struct Fields {
    std::optional<double> length, angle, x, y;
    bool any() const { return length || angle || x || y; }
    bool operator==(const Fields&) const = default;
  } fields;

  struct ChosenSnap {
    OsnapPointRef snap;
    OdGePoint3d hand;  // UCS
  };
  std::optional<ChosenSnap> chosen;  // with Tab, of several at the cursor

  // Shown while the mouse was on their arcs. Nothing else lies where they are.
  struct Center {
    OsnapPointRef snap;
    int modes;  // that found it
  };
  std::vector<Center> centers;
};

// The directions of the grid and of ortho: turned by SNAPANG, and leaning as the isometric plane does.
struct SnapAxes {
  SnapAxes();
  OdGeVector2d parts(const OdGeVector2d& way) const;  // how far it leads along each
  OdGeVector2d way(const OdGeVector2d& parts) const { return x * parts.x + y * parts.y; }
  OdGeVector2d x, y;
};
// Straight down on the plane of the UCS: nobody can show a height there.
bool isSeenFromAbove();
// ORTHOMODE, which Shift turns round for a moment.
bool keepsToAxes();
OdGePoint3d alongAxes(const OdGePoint3d& base, const OdGePoint3d& point, bool alsoInZ = true);
// The nearest point of the snap grid, while that is on.
OdGePoint3d onGrid(const OdGePoint3d& point);

// WCS. Polar tracking may count from the direction of the segment before: it goes on where that ends.
void noteLastWay(const OdGePoint3d& end, const OdGeVector3d& direction);

struct Aim {
  OdGePoint3d point;      // UCS
  std::vector<Way> ways;  // that lead there: one, or two that cross
};
// Without object snaps: along marked ways, the axes with ORTHOMODE, and rays with polar tracking.
Aim aimAlongWays(const EditorSession& session, const PointRules& rules, const OdGePoint3d& hand);

// Where a click would land now.
OdGePoint3d underCursor(const EditorSession& session, const PointRules& rules);
// Where a distance leads: along the way that the cursor follows, else from the base toward it. Null: it leads nowhere.
std::optional<OdGePoint3d> pointToward(const EditorSession& session, PointRules rules, double distance);

// As snapNear, with the one that Tab has chosen.
bool snapAtHand(const EditorSession& session, const OdGePoint3d& ucs, int modes, OsnapPointRef& found);
// The next of those at the mouse. False: there aren't several.
bool chooseNextSnap(EditorSession& session, const OdGePoint3d& hand, int step);

// The mouse has come to rest: marks the point there, or takes its mark away.
void restAt(EditorSession& session, const OdGePoint3d& hand);
void markPoint(EditorSession& session, const OdGePoint3d& ucs);  // by hand
