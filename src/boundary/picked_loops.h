// Collects the boundaries for hatch and boundary commands: loops around picked points, selected objects, and boundaries
// drawn during the command. Each step can be undone until clear() is called.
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

// One step of the user, which added or removed boundaries. At most one of the lists is filled; all are empty if the
// pick found nothing new.
struct LoopRecord {
  std::vector<HatchLoopInfo*> loops;  // owned by the builder
  OdDbObjectIdArray selected;
  std::vector<DrawnBoundary*> drawn;  // owned by the builder
};

// Result of a pick. The hatch dialog depends on the values.
enum class HatchPick {
  kDone = 0,
  kStopped = 1,  // by the user or the listener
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
  // Removes all boundaries and erases the objects that show them. Keeps the plane and the boundary set.
  void clear();

  // Callbacks, set by the command. This one adds an entity to the current space, and converts polylines as PLINETYPE
  // requires.
  std::function<OdDbObjectId(std::unique_ptr<OdDbEntity>)> appendEntityFn;
  std::function<bool(OdDbHatch&)> hatchFn;  // sets the pattern of a hatch; if empty, the pattern doesn't change

  // ---- Loops around a point in world coordinates ----
  // Uses the boundary set or, without one, all visible objects, including those outside the view. Adds the ids of the
  // objects that show the new loops to `outlines`. With `report`, tells the user why there are none.
  HatchPick pickHatchPoint(const OdGePoint3d& point, const OdGeVector3d& normal, OdDbObjectIdArray& outlines,
                           bool report);
  HatchPick pickBoundaryPoint(const OdGePoint3d& point, const OdGeVector3d& normal, OdDbObjectIdArray& outlines);
  // Uses the objects that were added before. With islandsOnly, leaves out the outermost loop.
  HatchPick findLoopsAtPoint(const OdGePoint3d& point, const OdGeVector3d& normal, double elevation,
                             OdDbObjectIdArray& outlines, bool islandsOnly, bool report);
  // Set if the point was computed or typed rather than picked: objects within the pick box then don't count as being at
  // the point.
  bool pointIsExact = false;
  // Which loops to use: the outline with its islands, or only the nearest one, in any direction or along a ray.
  void setLoopChoiceByType() { choice_ = LoopChoice::kByType; }
  void setLoopChoiceNearestEdge() { choice_ = LoopChoice::kNearestEdge; }
  void setLoopChoiceAlongRay(double angle) {
    choice_ = LoopChoice::kAlongRay;
    rayAngle_ = angle;
  }
  void setBoundarySet(const OdDbObjectIdArray& ids);  // if empty, uses all visible objects
  // Restarts with these objects; ignores the temporary ones that show loops. False if the user cancelled.
  bool addBoundaryObjects(const OdDbObjectIdArray& ids, const OdGeVector3d& normal);
  // Loads the loops of an existing hatch, which can't be undone. Adds the ids of the objects that show them.
  void loadHatchLoops(const OdDbHatch& hatch, double elevation, OdDbObjectIdArray& outlines);

  // ---- Results ----
  // Creates hatches inside the boundaries, or updates the edited hatch. hatchFn sets the pattern of each hatch, or
  // refuses it. Returns the ids of the hatches, or of the lines that they were exploded into. Empty if it failed; then
  // nothing has changed.
  OdDbObjectIdArray createHatch(HatchSettings& settings, OdDbObjectId edited = {});

  // Creates polylines or regions along the loops. Boxes of single-line texts are only included if requested. Stops with
  // a message at a loop that can't be a polyline. Without keepsLightweight, polylines are converted to 2D polylines.
  OdDbObjectIdArray createBoundaryObjects(const OdGeVector3d& normal, double elevation, bool asPolylines,
                                          bool keepsLightweight, bool aroundSingleLineTexts);
  bool loopsAreLinesAndArcs() const;  // whether each loop can be a polyline
  // Creates new boundary objects for a hatch; with `associate`, it follows them. With `circles`, full circles become
  // circles rather than polylines.
  bool recreateBoundaryAsPolylines(OdDbObjectId hatch, OdDbObjectIdArray& ids, bool associate, bool circles);
  bool recreateBoundaryAsRegion(OdDbObjectId hatch, bool associate);

  // ---- Steps ----
  bool addSelectedObjects(const OdDbObjectIdArray& ids);  // false if none is new
  // With keepsEntities, clear() doesn't erase them.
  void addDrawnBoundaries(const OdDbObjectIdArray& ids, bool keepsEntities);
  bool removeBoundaryObject(OdDbObjectId id);  // false if it isn't part of a boundary
  bool undoLastAdd();                          // false if there is nothing to undo
  // All except the loops of the edited hatch.
  void undoAddsToMark();
  int undoableAddCount() const { return int(added_.size()) - mark_; }
  bool undoLastRemove();
  void undoAllRemoves();
  void discardRemoveRecords() { removed_.clear(); }  // makes removals permanent
  int removeRecordCount() const { return int(removed_.size()); }

  // ---- Queries ----
  int activeBoundaryCount() const;
  bool boundariesChanged() const;  // since the hatch was loaded
  const std::vector<LoopRecord>& addRecords() const { return added_; }
  int mark() const { return mark_; }  // number of the records that belong to the edited hatch
  const HatchLoopList& derivedLoops() const { return loops_; }
  void adoptLoop(std::unique_ptr<HatchLoopInfo> loop) { loops_.push_back(std::move(loop)); }
  const std::set<OdDbObjectId>& selectedObjects() const { return selected_; }
  void clearSelectedObjects();
  OdDbObjectIdArray activeDrawnBoundaries() const;
  bool keepsDrawnEntities() const { return keepsDrawn_; }
  // Objects that aren't boundaries yet, without those that show loops. Objects outside the view are included only if
  // there are no more than `most` in total. Empty if the view shows none; nothing if it shows more than `most`.
  std::optional<OdDbObjectIdArray> unusedObjects(int most) const;
  HatchLoopInfo* findShownLoopWithObject(OdDbObjectId id) const;
  // Highlights the whole loop; false if the object isn't part of one.
  bool highlightBoundaryObject(OdDbObjectId id, bool on);
  // Adds the outline of a loop to the drawing: one polyline, or a curve for each edge.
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
  HatchPick reportOutside(bool report) const;
  int referenceLoop(OdGePoint2d point, const HatchLoopList& found) const;
  using LoopsByStart = std::multimap<double, HatchLoopInfo*>;  // by the X coordinate of their first point
  bool isNewLoop(HatchLoopInfo& loop, const LoopsByStart& shown, bool& nothingNew);
  void addTextBoxLoops(const HatchLoopInfo* cell, std::vector<HatchLoopInfo*>& added);

  HatchLoopList loops_;  // found around points, or loaded from a hatch
  std::set<OdDbObjectId> selected_;
  std::deque<DrawnBoundary> drawn_;
  bool keepsDrawn_ = false;
  std::vector<LoopRecord> added_, removed_;  // the newest last
  int mark_ = 0;
  LoopChoice choice_ = LoopChoice::kByType;
  double rayAngle_ = 0;

  // Lets the user cancel a search with Esc. Shows a message if it takes longer than a second.
  class SearchInterrupt final : public OdGeHatchInterrupt {
   public:
    void begin() {
      since_ = std::chrono::steady_clock::now();
      hasShownMessage_ = false;
    }

   private:
    bool isInterrupted(int index) override;
    std::chrono::steady_clock::time_point since_;
    bool hasShownMessage_ = true;
  } patience_;
  bool needsEvaluation_ = true;
  bool holdsScreen_ = false;  // the hatch builder has the objects of the screen, else those that a command gave
  double heldGap_ = -1;       // and closes gaps up to this; -1: they aren't all there
  View view_;                 // when the screen was looked through
  OdGeExtents2d gathered_;    // the part of it whose objects are there, display coordinates
};

// Adds the entity with the type that PLINETYPE requires.
OdDbObjectId convertPolylineType(std::unique_ptr<OdDbEntity> entity);
double getUcsPlaneElevation();  // distance of the UCS plane from the origin

// Returns kBelowReference if the first is drawn before the second, otherwise kAboveReference.
DrawOrder drawOrderRelation(OdDbObjectId first, OdDbObjectId second);
// Puts hatches in the draw order behind or in front of all their boundary objects, but never behind an image that would
// hide them.
void putBesideBoundary(const OdDbObjectIdArray& hatches, OdDbObjectIdArray boundary, DrawOrder relation);
OdDbObjectIdArray outlinesOf(OdDbObjectIdArray boundary);  // removes images
