// Prompts to select objects. The underlying functions distinguish a miss, Enter and a keyword only by ERRNO; these
// return an enum.
#pragma once
#include <functional>

#include "editor/selection.h"

enum class Picked { kObject, kMissed, kEnter, kKeyword, kNothing };  // kNothing: Esc, or end of input
Picked meaningOf(HostStatus status);                                 // result of the last pick or selection
HostStatus statusOf(Picked answer);  // RTNORM, RTNONE for Enter, RTKWORD, RTERROR for a miss, RTCAN

// Repeats the prompt until `accepts` returns true; it prints why it rejects an object. Without it, any object is
// accepted. `point` (UCS) is set before `accepts` is called. After kKeyword, get the keyword with chosenKeyword and
// call this again when the option is done.
struct ObjectQuestion {
  OdString prompt, missed{};  // `missed` is printed if there is no object at the picked point
  OdString keywords{};
  int bits = 0;              // for kvedInitGet
  bool endsProgram = false;  // after a miss or rejection, discard the remaining input of a program
  bool asksOnce = false;     // after a miss or rejection, return kMissed instead of asking again; `point` is set
};
Picked pickObject(const ObjectQuestion& question, const std::function<bool(OdDbObjectId)>& accepts, OdDbObjectId& id,
                  OdGePoint3d* point = nullptr);

// Result of picking the innermost object: a part of a block, an attribute, a vertex.
struct NestedPick {
  OdDbObjectId id;
  OdGePoint3d point;             // UCS
  OdGeMatrix3d toWorld;          // from the object's coordinates
  OdDbObjectIdArray containers;  // block references that contain it, innermost first
  OdDbObjectId outermost() const { return containers.isEmpty() ? id : containers.last(); }
  OdDbObjectId object() const;  // the polyline, if `id` is a vertex
};
Picked pickNested(const ObjectQuestion& question, const std::function<bool(const NestedPick&)>& accepts,
                  NestedPick& picked);

// Like pickObject for selection sets, with all selection methods that the mode of kvedSSGet allows. `accepts` may
// remove objects from the set.
struct SelectionQuestion {
  OdString mode;
  SelectionPrompts prompts{};
  OdString missed{};
  OdResBufList filter{};
  int bits = 0;  // kNoEnter: Enter is not accepted
};
Picked pickSet(const SelectionQuestion& question, const std::function<bool(SelectionSet&)>& accepts, SelectionSet& set);

// Like pickObject for a line, arc or similar, including segments of polylines. With inBlocks, also finds objects in
// blocks and through the viewports of a sheet.
Picked pickSegment(const ObjectQuestion& question, const std::function<bool(lmutads::PickedGeometry&)>& accepts,
                   lmutads::PickedGeometry& picked, bool inBlocks = true);

// RAII guard for commands that accept either an object or a point: if the user clicks an empty place, pickObject
// returns kMissed without an error, and the command uses the point, e.g. as the corner of a window.
class AcceptEmptyPick {
 public:
  AcceptEmptyPick();
  ~AcceptEmptyPick();
  AcceptEmptyPick(const AcceptEmptyPick&) = delete;
  static bool isActive();

 private:
  const bool before_;
};
