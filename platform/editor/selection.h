// Selecting objects.
//
//   RxSelectSet selection;                          // what nearly every editing command does
//   selection.setFilterLockedLayer(true, true);
//   if (selection.impliedSelect() != kSelected && selection.userSelect() != kSelected) return;
//   selection.transformBy(matrix);
#pragma once
#include <functional>

#include "core/resbuf.h"
#include "editor/selection_set.h"

class KvApDocument;
class OdDbDatabase;
class OdDbEntity;
class OdDbFullSubentPath;
class OdDbIdMapping;

// What a callback answers about a keyword or another text.
struct SelectionReply {
  enum Action {
    kGoOn,    // the callback did the work: ask on
    kEnd,     // the selection ends with RTERROR and ERRNO 2
    kRefuse,  // a message, then asked again
    kText,    // as if this had been typed: a method, for example
    kPoint,   // as if picked there, UCS
    kSet,     // as if selected
  };
  Action action = kGoOn;
  OdString text;
  OdGePoint3d point;
  SelectionSet set;
};

struct SelectionPrompts {
  OdString add, remove;                                    // mode :$ shows these; empty: the usual ones
  OdString keywords;                                       // with :K
  std::function<SelectionReply(const OdString&)> keyword;  // with :K, the global keyword
  std::function<SelectionReply(const OdString&)> other;    // with :?, any text that means nothing else
  SelectionSet start{};                                    // what is selected already, to be changed …
  bool removes = false;                                    // … by taking objects out, until the user types Add
};

// The mode is [method][:option]…[-method not offered]…[+only these methods]….
// Methods: none by prompt, I pick-first set, P previous, L last, A or ALL, X the whole drawing, and with points C W F
// WP CP. Options: S one selection, L no locked layers, C current space only, P not the sheet's own viewport, R inside
// the working set only, E everything in the pick box, N with nesting, U and V faces and edges, A the same object again,
// T through the viewports of a sheet.
// RTNORM, RTERROR with the reason in ERRNO (0 nothing, 2 keyword, 7 missed, 52 Enter, 56… filter), or RTCAN. What was
// selected before a keyword comes with it.
HostStatus kvedSSGet(const OdString& mode, SelectionSet& set, const OdResBufList& filter = {});
HostStatus kvedSSGet(const OdString& mode, const SelectionPrompts& prompts, SelectionSet& set,
                     const OdResBufList& filter = {});
HostStatus kvedSSGet(const OdString& mode, const OdArray<OdGePoint3d>& points, SelectionSet& set,
                     const OdResBufList& filter = {});

// The pick-first set: what is selected while no command runs.
const SelectionSet& kvedSSGetFirst();
HostStatus kvedSSSetFirst(const SelectionSet& set);
inline void clearPickfirst() { kvedSSSetFirst({}); }
// The last selection made, also after it was used.
const SelectionSet& currentSelection();
HostStatus kvedGetFullSubentPathsForCurrentSelection(OdDbObjectId id, OdArray<OdDbFullSubentPath>& paths);
namespace lmutads {
void kvedSSSetPrevious(const SelectionSet& set);
}

// One object ------------------------------------------------------------------------------------------------------

// Keywords and bits come from kvedInitGet. Missed: RTERROR with ERRNO 7; Enter: RTERROR with ERRNO 52.
HostStatus kvedEntSel(const OdString& prompt, OdDbObjectId& id, OdGePoint3d& point);
// The innermost object: a part of a block, an attribute, a vertex. The matrix takes its coordinates to the WCS;
// containers are named innermost first.
HostStatus kvedNEntSelP(const OdString& prompt, OdDbObjectId& id, OdGePoint3d& point, OdGeMatrix3d& toWorld,
                        OdDbObjectIdArray& containers);
// One selection by any method but those in `excluded` ("-W-C-A"). RTNORM, RTNONE when the callback took the keyword or
// on Enter, RTREJ to ask again, RTERROR, RTCAN.
HostStatus kvedEntSelPlus(const OdString& prompt, const OdString& excluded, const OdString& badInputText,
                          SelectionSet& set, const OdString& keywords,
                          const std::function<bool(const OdString&)>& take);

// Asks until `count` objects of the classes are picked. No classes: any.
namespace lmutads {
HostStatus pickEntitys(const OdString& prompt, const OdString& keywords, int count, const OdArray<OdRxClass*>& classes,
                       OdDbObjectIdArray& ids, OdArray<OdGePoint3d>& points);

// What a dimension is attached to: a copy of the object, the segment of a polyline as a line or arc.
struct PickedGeometry {
  std::unique_ptr<OdDbEntity> entity;  // WCS
  OdGePoint3d point;                   // UCS
  OdDbObjectId id;                     // the outermost object
  int64_t marker = -1;
  OdDbObjectIdArray path;     // outermost first
  bool transSpatial = false;  // picked through a layout viewport …
  double viewportFactor = 1;  // … with this length factor
  OdGeMatrix3d toWorld;       // from the coordinates of the innermost object
};
// The segment, edge or arc under a marker as an entity of its own; null when it is of none of the classes.
std::unique_ptr<OdDbEntity> kvGetSubEntityByGsMark(const OdDbEntity& entity, int64_t marker, const OdGePoint3d& point,
                                                   const OdArray<OdRxClass*>& classes);
HostStatus kvSelSubPathEntity(const OdString& prompt, const OdArray<OdRxClass*>& classes,
                              const OdString& wrongClassText, const OdString& nothingText, bool nested,
                              PickedGeometry& picked);
}  // namespace lmutads

// Faces of one solid, asked until Enter. RTNORM, RTNONE on Enter, RTCAN.
class KvEdSolidSubentitySelector {
 public:
  explicit KvEdSolidSubentitySelector(OdString prompt = {}) : prompt_(std::move(prompt)) {}
  HostStatus selectFaces(OdDbObjectId& solid, OdArray<OdDbFullSubentPath>& faces);

 private:
  OdString prompt_;
};

// Objects that a command could not change: it says so at the end of the scope.
//
//   UnchangedObjects unchanged;
//   for (…) unchanged.note(entity && entity->transformBy(matrix) == eOk);
class UnchangedObjects {
 public:
  UnchangedObjects() = default;
  ~UnchangedObjects();
  UnchangedObjects(const UnchangedObjects&) = delete;
  void note(bool changed) { count_ += !changed; }

 private:
  int count_ = 0;
};

// A selection with its rules ----------------------------------------------------------------------------------------

enum SelectResult { kSelected = 0, kNothingSelected = 1, kSelectCancelled = 2, kSelectFailed = 3 };

class RxSelectSet : public SelectionSet {
 public:
  RxSelectSet() = default;
  // With the rules of commands that change objects: none on locked layers or of another space, no viewport of the sheet
  // itself; faces and edges can be selected.
  static RxSelectSet editable();
  RxSelectSet(const SelectionSet& set) : SelectionSet(set) {}

  // Rules, to be set before selecting.
  void setFilterLockedLayer(bool on, bool = true) { lockedLayers_ = on; }  // and says how many it left out
  void setRejectNonCurrentSpace(bool on) { otherSpaces_ = on; }
  void setRejectPaperSpaceViewport(bool on) { sheetViewport_ = on; }
  void setSubentity(bool on) { subentities_ = on; }
  void setOnceOnly(bool on) { once_ = on; }
  void setSingleOnly(bool on, bool = false) { single_ = on; }
  void SetViewportEntity(bool on) { throughViewports_ = on; }

  // Takes the pick-first set, if there is any.
  SelectResult impliedSelect(const OdResBufList& filter = {});
  // Asks. Right after impliedSelect has filled the set, a call without texts keeps that and asks nothing.
  SelectResult userSelect(const OdResBufList& filter = {});
  SelectResult userSelect(const OdString& prompt, const OdString& removePrompt = {}, const OdResBufList& filter = {});
  // Everything that shows in the current view.
  SelectResult screenSelect(const OdResBufList& filter = {});

  OdDbObjectId objectIdAt(int i) const { return (*this)[i].id; }
  OdDbObjectIdArray asIdArray() const { return ids(); }
  HostStatus pickPointAt(int i, OdGePoint3d& point) const;  // WCS; RTERROR when the object was not picked
  HostStatus pickPointAndDirAt(int i, OdGePoint3d& point, OdGeVector3d& direction) const;
  HostStatus gsMarkAt(int i, int64_t& marker) const;
  HostStatus getEntitySubPaths(int i, int type, OdArray<OdDbFullSubentPath>& paths) const;

  void hilight(bool on) const;
  void transformBy(const OdGeMatrix3d& matrix) const;  // says how many could not be changed
  // One deep clone of the whole set into the owner, then the matrix on the copies. Those of a whole group are one, too.
  OdResult deepClone(OdDbObjectId owner, OdDbObjectIdArray& copies, const OdGeMatrix3d& matrix = {}) const;
  // New groups for the copies of group members.
  static void cloneObjGroup(OdDbDatabase* from, OdDbDatabase* to, const OdDbIdMapping& mapping);
  void addAssocViewportToSSget();  // the viewports clipped by selected objects, and what clips selected ones

 private:
  OdString mode() const;

  SelectionPrompts prompts_;
  bool lockedLayers_ = false, otherSpaces_ = false, sheetViewport_ = false, subentities_ = false;
  bool once_ = false, single_ = false, throughViewports_ = false, implied_ = false;
};

// The objects stand out until the end of the scope.
class Highlighted {
 public:
  explicit Highlighted(const SelectionSet& set) : set_(set) { set_.hilight(true); }
  ~Highlighted() { set_.hilight(false); }
  Highlighted(const Highlighted&) = delete;

 private:
  const RxSelectSet set_;
};

// Filters by commands -------------------------------------------------------------------------------------------------

enum FailedSelection {
  kFailedPick = 0,
  kFailedOtherwise = 1,
  kFailedCrossing = 2,
  kFailedPolygon = 9,
  kFailedGroup = 13
};

// Sees every batch before it joins the selection, and may take objects out of it.
class KvEdSSGetFilter {
 public:
  virtual ~KvEdSSGetFilter() = default;
  virtual void ssgetAddFilter(const SelectionSet& current, SelectionSet& added) = 0;
  // An attempt to select something found nothing, or was given up; the selection itself goes on or ends with RTERROR.
  virtual void selectionFailed(FailedSelection /*method*/) {}
};
void addSSgetFilterInputContextReactor(KvApDocument* document, KvEdSSGetFilter* filter);
void removeSSgetFilterInputContextReactor(KvApDocument* document, KvEdSSGetFilter* filter);
