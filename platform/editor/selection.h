// Selecting objects. Typical use in an editing command:
//
//   RxSelectSet selection;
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

// Result of a callback that handles a keyword or other text.
struct SelectionReply {
  enum Action {
    kGoOn,    // handled; continue the selection
    kEnd,     // end the selection with RTERROR and ERRNO 2
    kRefuse,  // print `text` as an error and repeat the prompt
    kText,    // treat `text` as typed, e.g. a selection method
    kPoint,   // treat `point` (UCS) as picked
    kSet,     // add `set`
  };
  Action action = kGoOn;
  OdString text;
  OdGePoint3d point;
  SelectionSet set;
};

struct SelectionPrompts {
  OdString add, remove;                                    // used with mode :$; empty: the default prompts
  OdString keywords;                                       // used with :K
  std::function<SelectionReply(const OdString&)> keyword;  // with :K; gets the global keyword
  std::function<SelectionReply(const OdString&)> other;    // with :?; gets any other text
  SelectionSet start{};                                    // initial selection, which the user can change …
  bool removes = false;                                    // … by removing objects, until they type Add
};

// The mode string is [method][:option]…[-excluded method]…[+only these methods]….
// Methods: none = prompt, I pickfirst set, P previous, L last, A or ALL, X whole drawing; with points: C W F WP CP.
// Options: S single selection, L no locked layers, C current space only, P not the sheet's own viewport, R only inside
// the working set, E everything in the pick box, N nested objects, U and V faces and edges, B also edges of regions and
// meshes, A an object may be picked again to add further parts, T through the viewports of a sheet.
// Returns RTNORM, RTCAN, or RTERROR with the reason in ERRNO: 0 nothing, 2 keyword, 7 missed, 52 Enter, 56… invalid
// filter. After a keyword, `set` contains the objects selected before it.
HostStatus kvedSSGet(const OdString& mode, SelectionSet& set, const OdResBufList& filter = {});
HostStatus kvedSSGet(const OdString& mode, const SelectionPrompts& prompts, SelectionSet& set,
                     const OdResBufList& filter = {});
HostStatus kvedSSGet(const OdString& mode, const OdArray<OdGePoint3d>& points, SelectionSet& set,
                     const OdResBufList& filter = {});

// The pickfirst set: objects selected while no command is running.
const SelectionSet& kvedSSGetFirst();
HostStatus kvedSSSetFirst(const SelectionSet& set);
inline void clearPickfirst() { kvedSSSetFirst({}); }
// The most recent selection, even after a command has used it.
const SelectionSet& currentSelection();
HostStatus kvedGetFullSubentPathsForCurrentSelection(OdDbObjectId id, OdArray<OdDbFullSubentPath>& paths);
namespace lmutads {
void kvedSSSetPrevious(const SelectionSet& set);
}

// Selecting a single object -------------------------------------------------------------------------------------------

// Uses the keywords and bits of kvedInitGet. RTERROR with ERRNO 7 after a miss, with ERRNO 52 after Enter.
HostStatus kvedEntSel(const OdString& prompt, OdDbObjectId& id, OdGePoint3d& point);
// Selects the innermost object: a part of a block, an attribute, a vertex. toWorld transforms its coordinates to WCS;
// `containers` lists the enclosing block references, innermost first.
HostStatus kvedNEntSelP(const OdString& prompt, OdDbObjectId& id, OdGePoint3d& point, OdGeMatrix3d& toWorld,
                        OdDbObjectIdArray& containers);
// A single selection with any method except the excluded ones ("-W-C-A"). Returns RTNORM, RTNONE after Enter or if
// `take` handled a keyword, RTREJ if the prompt must be repeated, RTERROR, or RTCAN.
HostStatus kvedEntSelPlus(const OdString& prompt, const OdString& excluded, const OdString& badInputText,
                          SelectionSet& set, const OdString& keywords,
                          const std::function<bool(const OdString&)>& take);

// Repeats the prompt until `count` objects of these classes are picked. An empty list accepts any class.
namespace lmutads {
HostStatus pickEntitys(const OdString& prompt, const OdString& keywords, int count, const OdArray<OdRxClass*>& classes,
                       OdDbObjectIdArray& ids, OdArray<OdGePoint3d>& points);

// The geometry that a dimension refers to: a copy of the picked object; for polylines, the picked segment as a line or
// arc.
struct PickedGeometry {
  std::unique_ptr<OdDbEntity> entity;  // WCS
  OdGePoint3d point;                   // UCS
  OdDbObjectId id;                     // outermost object
  int64_t marker = -1;
  OdDbObjectIdArray path;     // outermost object first
  bool transSpatial = false;  // picked through a viewport of the sheet …
  double viewportFactor = 1;  // … with this scale factor for lengths
  OdGeMatrix3d toWorld;       // from the coordinates of the innermost object
};
// Returns the segment, edge or arc with this GS marker as a separate entity, or null if it is of none of the classes.
std::unique_ptr<OdDbEntity> kvGetSubEntityByGsMark(const OdDbEntity& entity, int64_t marker, const OdGePoint3d& point,
                                                   const OdArray<OdRxClass*>& classes);
HostStatus kvSelSubPathEntity(const OdString& prompt, const OdArray<OdRxClass*>& classes,
                              const OdString& wrongClassText, const OdString& nothingText, bool nested,
                              PickedGeometry& picked);
}  // namespace lmutads

// Prompts for faces of a solid until Enter. Returns RTNORM, RTNONE if no face was selected, or RTCAN.
class KvEdSolidSubentitySelector {
 public:
  explicit KvEdSolidSubentitySelector(OdString prompt = {}) : prompt_(std::move(prompt)) {}
  HostStatus selectFaces(OdDbObjectId& solid, OdArray<OdDbFullSubentPath>& faces);

 private:
  OdString prompt_;
};
const OdGePoint3d& firstPickOfFaces();  // WCS; first point picked with the last KvEdSolidSubentitySelector
// Copies of the picked faces and edges, as separate entities.
OdArray<std::unique_ptr<OdDbEntity>> copiesOfParts(const SelectedObject& object);

// Counts objects that a command could not change, and reports the number in its destructor.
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

// RxSelectSet: a selection with filter rules --------------------------------------------------------------------------

enum SelectResult { kSelected = 0, kNothingSelected = 1, kSelectCancelled = 2, kSelectFailed = 3 };

class RxSelectSet : public SelectionSet {
 public:
  RxSelectSet() = default;
  // With the rules for editing commands: no objects on locked layers or in another space, and not the sheet's own
  // viewport. Faces and edges can be selected.
  static RxSelectSet editable();
  RxSelectSet(const SelectionSet& set) : SelectionSet(set) {}

  // Rules; set them before selecting.
  // Also reports how many objects were left out.
  void setFilterLockedLayer(bool on, bool = true) { lockedLayers_ = on; }
  void setRejectNonCurrentSpace(bool on) { otherSpaces_ = on; }
  void setRejectPaperSpaceViewport(bool on) { paperSpaceViewport_ = on; }
  void setSubentity(bool on) { subentities_ = on; }
  void setAnyEdges(bool on) { anyEdges_ = on; }  // with setSubentity: also edges of regions and meshes
  void setOnceOnly(bool on) { once_ = on; }
  void setSingleOnly(bool on, bool = false) { single_ = on; }
  void SetViewportEntity(bool on) { throughViewports_ = on; }

  // Uses the pickfirst set, if there is one.
  SelectResult impliedSelect(const OdResBufList& filter = {});
  // Prompts for objects. Directly after a successful impliedSelect, the overload without prompts keeps that selection
  // and doesn't ask.
  SelectResult userSelect(const OdResBufList& filter = {});
  SelectResult userSelect(const OdString& prompt, const OdString& removePrompt = {}, const OdResBufList& filter = {});
  // All objects visible in the current view.
  SelectResult screenSelect(const OdResBufList& filter = {});

  OdDbObjectId objectIdAt(int i) const { return (*this)[i].id; }
  OdDbObjectIdArray asIdArray() const { return ids(); }
  HostStatus pickPointAt(int i, OdGePoint3d& point) const;  // WCS; RTERROR if the object wasn't picked with a click
  HostStatus pickPointAndDirAt(int i, OdGePoint3d& point, OdGeVector3d& direction) const;
  HostStatus gsMarkAt(int i, int64_t& marker) const;
  HostStatus getEntitySubPaths(int i, int type, OdArray<OdDbFullSubentPath>& paths) const;

  void hilight(bool on) const;
  void transformBy(const OdGeMatrix3d& matrix) const;  // reports how many objects could not be changed
  // Clones the whole set into `owner`, then transforms the copies. If all members of a group are copied, the copies
  // form a new group.
  OdResult deepClone(OdDbObjectId owner, OdDbObjectIdArray& copies, const OdGeMatrix3d& matrix = {}) const;
  // Creates new groups for the copies of group members.
  static void cloneObjGroup(OdDbDatabase* from, OdDbDatabase* to, const OdDbIdMapping& mapping);
  // Adds viewports clipped by selected objects, and the clipping objects of selected viewports.
  void addAssocViewportToSSget();

 private:
  OdString mode() const;

  SelectionPrompts prompts_;
  bool lockedLayers_ = false, otherSpaces_ = false, paperSpaceViewport_ = false, subentities_ = false;
  bool anyEdges_ = false, once_ = false, single_ = false, throughViewports_ = false, implied_ = false;
};

// RAII guard that highlights objects.
class Highlighted {
 public:
  explicit Highlighted(const SelectionSet& set) : set_(set) { set_.hilight(true); }
  ~Highlighted() { set_.hilight(false); }
  Highlighted(const Highlighted&) = delete;

 private:
  const RxSelectSet set_;
};

// Selection filters set by commands -----------------------------------------------------------------------------------

enum FailedSelection {
  kFailedPick = 0,
  kFailedOtherwise = 1,
  kFailedCrossing = 2,
  kFailedPolygon = 9,
  kFailedGroup = 13
};

// Called with each batch of objects before they are added to the selection; may remove some.
class KvEdSSGetFilter {
 public:
  virtual ~KvEdSSGetFilter() = default;
  virtual void ssgetAddFilter(const SelectionSet& current, SelectionSet& added) = 0;
  // A selection attempt found nothing or was cancelled. The prompt continues, or ends with RTERROR.
  virtual void selectionFailed(FailedSelection /*method*/) {}
};
void addSSgetFilterInputContextReactor(KvApDocument* document, KvEdSSGetFilter* filter);
void removeSSgetFilterInputContextReactor(KvApDocument* document, KvEdSSGetFilter* filter);
