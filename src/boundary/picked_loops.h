// The boundaries that a hatch or boundary command gathers: loops around picked points, selected objects and objects
// drawn on the way. Each step can be taken back until clear() ends the run.
#pragma once
#include <chrono>
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <set>

#include "boundary/loop_finder.h"
#include "editor/output.h"

class OdDbHatch;
struct HatchSettings;

struct DrawnBoundary {
  OdDbObjectId id;
  bool isActive = true;
};

// One step of the user: it added boundaries, or removed some. At most one of the lists is filled; none: the pick found
// nothing new.
struct LoopRecord {
  std::vector<HatchLoopInfo*> loops;  // of the builder
  OdDbObjectIdArray selected;
  std::vector<DrawnBoundary*> drawn;  // of the builder
};

// How a pick ended. The hatch dialog knows the numbers.
enum class HatchPick {
  kDone = 0,
  kStopped = 1,  // by the user, or by the listener
  kEmptyScreen = 2,
  kNotEvaluated = 3,
  kFailed = 4,
  kOnObject = 5,
  kOutside = 6,
  kNothingNew = 7,
  kOutsideNearest = 8
};

class CKvHatchLoopBuilder : public CKvBoundLoopBuilder {
 public:
  explicit CKvHatchLoopBuilder(bool simpleText);
  ~CKvHatchLoopBuilder() override;
  // Forgets all boundaries and erases what was drawn to show them. Plane and boundary set stay.
  void clear();

  // Set by the commands for one run. The entity goes to the current space, polylines as PLINETYPE wants them.
  std::function<OdDbObjectId(std::unique_ptr<OdDbEntity>)> appendEntityFn;
  std::function<bool(OdDbHatch&)> hatchFn;  // gives a hatch its pattern; none: it stays as it is

  // ---- Loops around a point of the world ----
  // Of the objects that show, also beyond the screen, or of the boundary set. The ids of the outlines that show the new
  // loops are added to `outlines`; with the report, the command line tells why there are none.
  HatchPick pickHatchPoint(const OdGePoint3d& point, const OdGeVector3d& normal, OdDbObjectIdArray& outlines,
                           bool report);
  HatchPick pickBoundaryPoint(const OdGePoint3d& point, const OdGeVector3d& normal, OdDbObjectIdArray& outlines);
  // Of the objects that were added. Islands only: without the outermost loop.
  HatchPick findLoopsAtPoint(const OdGePoint3d& point, const OdGeVector3d& normal, double elevation,
                             OdDbObjectIdArray& outlines, bool islandsOnly, bool report);
  // The point is computed, whatever was picked last: like for a typed one, what lies within the pick box does not count
  // as being under it.
  bool pointIsExact = false;
  // Which loops count: all with their islands, or the one that is nearest, in any direction or along a ray.
  void setLoopChoiceByType() { choice_ = LoopChoice::kByType; }
  void setLoopChoiceNearestEdge() { choice_ = LoopChoice::kNearestEdge; }
  void setLoopChoiceAlongRay(double angle) { choice_ = LoopChoice::kAlongRay, rayAngle_ = angle; }
  void setBoundarySet(const OdDbObjectIdArray& ids);  // empty: everything on the screen
  // Starts anew with these objects, without the outlines that show loops. False when the user stopped it.
  bool addBoundaryObjects(const OdDbObjectIdArray& ids, const OdGeVector3d& normal);
  // The loops of a hatch that is edited; they can't be taken back. Adds the ids of their outlines.
  void loadHatchLoops(const OdDbHatch& hatch, double elevation, OdDbObjectIdArray& outlines);

  // ---- Results ----
  // Hatches what the boundaries enclose, or an edited hatch anew: hatchFn gives each hatch its pattern, or refuses it.
  // The ids of the hatches, or of the lines they were exploded into. None: it failed, and nothing has changed.
  OdDbObjectIdArray createHatch(HatchSettings& settings, OdDbObjectId edited = {});

  // Polylines or regions along the loops. Boxes of texts with one line only when asked for. A loop that is no polyline
  // ends the work with a message. Without lightweight ones they become 2D polylines.
  OdDbObjectIdArray createBoundaryObjects(const OdGeVector3d& normal, double elevation, bool asPolylines,
                                          bool keepsLightweight, bool aroundSingleLineTexts);
  bool loopsAreLinesAndArcs() const;  // so that each can be a polyline
  // New boundaries of a hatch, which may follow them from then on. Circles: full ones become no polylines.
  bool recreateBoundaryAsPolylines(OdDbObjectId hatch, OdDbObjectIdArray& ids, bool associate, bool circles);
  bool recreateBoundaryAsRegion(OdDbObjectId hatch, bool associate);

  // ---- Steps ----
  bool addSelectedObjects(const OdDbObjectIdArray& ids);                      // false: none is new
  void addDrawnBoundaries(const OdDbObjectIdArray& ids, bool keepsEntities);  // kept: clear() leaves them
  bool removeBoundaryObject(OdDbObjectId id);                                 // false: it bounds nothing
  bool undoLastAdd();                                                         // false: there is none
  void undoAddsToMark();                                                      // all but the edited hatch's own
  int undoableAddCount() const { return int(added_.size()) - mark_; }
  bool undoLastRemove();
  void undoAllRemoves();
  void discardRemoveRecords() { removed_.clear(); }  // what was removed stays so
  int removeRecordCount() const { return int(removed_.size()); }

  // ---- What there is ----
  int activeBoundaryCount() const;
  bool boundariesChanged() const;  // since the hatch was loaded
  const std::vector<LoopRecord>& addRecords() const { return added_; }
  int mark() const { return mark_; }  // so many of them stand for the edited hatch
  const HatchLoopList& derivedLoops() const { return loops_; }
  void adoptLoop(std::unique_ptr<HatchLoopInfo> loop) { loops_.push_back(std::move(loop)); }
  const std::set<OdDbObjectId>& selectedObjects() const { return selected_; }
  void clearSelectedObjects();
  OdDbObjectIdArray activeDrawnBoundaries() const;
  bool keepsDrawnEntities() const { return keepsDrawn_; }
  // Without the outlines of the loops. Beyond the screen only when there are no more than this in all; empty when it
  // shows nothing, null when it shows more.
  std::optional<OdDbObjectIdArray> unusedObjects(int most) const;
  HatchLoopInfo* findShownLoopWithObject(OdDbObjectId id) const;
  bool highlightBoundaryObject(OdDbObjectId id, bool on);  // the whole loop that it shows; false: it bounds nothing
  // The outline of a loop, drawn: one polyline, or a curve for each edge.
  OdDbObjectIdArray createLoopBoundaryEntities(const HatchLoopInfo& loop, const OdGeVector3d& normal, double elevation,
                                               bool asPolyline);

 private:
  enum class LoopChoice { kByType, kNearestEdge, kAlongRay };
  struct View {
    OdGePoint3d target;
    OdGeVector3d direction;
    OdGePoint2d center;
    double height = 0, twist = 0, gapTolerance = 0;
    bool operator==(const View&) const = default;
  };

  OdDbObjectIdArray withoutOutlines(const OdDbObjectIdArray& ids) const;
  void apply(const LoopRecord& record, bool present);
  HatchLoopInfo* showLoop(std::unique_ptr<HatchLoopInfo> loop, const OdDbObjectIdArray& outline);

  HatchPick pick(const OdGePoint3d& point, const OdGeVector3d& normal, OdDbObjectIdArray& outlines, bool withTexts,
                 bool report);
  HatchPick gatherAround(const OdGePoint3d& point, const OdGeVector3d& normal, bool withTexts);
  bool holdsCellAround(const OdGePoint3d& point) const;
  bool viewChanged();
  HatchPick tellOutside(bool report) const;
  int referenceLoop(OdGePoint2d point, const HatchLoopList& found) const;
  using LoopsByStart = std::multimap<double, HatchLoopInfo*>;  // the x of their first point
  bool isNewLoop(HatchLoopInfo& loop, const LoopsByStart& shown, bool& nothingNew);
  void addTextBoxLoops(const HatchLoopInfo* cell, std::vector<HatchLoopInfo*>& added);

  HatchLoopList loops_;  // found around points, or of the edited hatch
  std::set<OdDbObjectId> selected_;
  std::deque<DrawnBoundary> drawn_;
  bool keepsDrawn_ = false;
  std::vector<LoopRecord> added_, removed_;  // the newest last
  int mark_ = 0;
  LoopChoice choice_ = LoopChoice::kByType;
  double rayAngle_ = 0;

  // Esc ends a search. One that takes longer than a second says what it does.
  class Patience final : public OdGeHatchInterrupt {
   public:
    void begin() { since_ = std::chrono::steady_clock::now(), hasSpoken_ = false; }

   private:
    bool isInterrupted(int index) override;
    std::chrono::steady_clock::time_point since_;
    bool hasSpoken_ = true;
  } patience_;
  bool needsEvaluation_ = true;
  bool holdsScreen_ = false;  // the hatch builder has the objects of the screen, else those that a command gave
  double heldGap_ = -1;       // and closes gaps up to this; -1: they aren't all there
  View view_;                 // when the screen was looked through
  OdGeExtents2d gathered_;    // the part of it whose objects are there, display coordinates
};

OdDbObjectId convertPolylineType(std::unique_ptr<OdDbEntity> entity);  // stored as PLINETYPE wants it
double getUcsPlaneElevation();                                         // of the current drawing plane

// kBelowReference when the first is drawn before the second, else kAboveReference.
DrawOrder drawOrderRelation(OdDbObjectId first, OdDbObjectId second);
// Behind or in front of all objects of their boundary, but never behind a picture that one of them reaches into.
void putBesideBoundary(const OdDbObjectIdArray& hatches, OdDbObjectIdArray boundary, DrawOrder relation);
OdDbObjectIdArray outlinesOf(OdDbObjectIdArray boundary);  // without pictures
