// Objects in the order they were selected, each once, with how it was selected. A plain value: copies are independent.
#pragma once
#include <memory>
#include <unordered_map>

#include "core/array.h"
#include "database/id.h"
#include "geometry/matrix.h"

enum class SelectedBy { kOther = 0, kPick = 1, kWindow = 2, kCrossing = 3, kFence = 4, kSubentity = 5 };

struct PickedPart {  // a face or an edge
  int type;          // 1 face, 2 edge
  int64_t marker;
  OdGePoint3d point;  // WCS
};

struct SelectedObject {
  OdDbObjectId id;
  SelectedBy by = SelectedBy::kOther;
  int64_t marker = -1;              // of the part under the pick
  OdGePoint3d point;                // WCS; of a pick
  OdGeVector3d direction{0, 0, 1};  // toward the viewer
  OdArray<OdGePoint3d> points;      // WCS; where the fence crosses it, or the corners of the window or polygon
  OdArray<PickedPart> parts;        // empty: the whole object
  OdDbObjectIdArray path;           // of a nested pick: the object first, the innermost part last
  OdGeMatrix3d transform;           // from the coordinates of that innermost part's block to the WCS
};

class SelectionSet {
 public:
  SelectionSet() = default;
  SelectionSet(const OdDbObjectIdArray& ids) {
    for (OdDbObjectId id : ids) add(id);
  }

  int length() const { return members_.length(); }
  bool isEmpty() const { return members_.isEmpty(); }
  const SelectedObject& operator[](int i) const { return members_[size_t(i)]; }
  auto begin() const { return members_.begin(); }
  auto end() const { return members_.end(); }
  OdDbObjectIdArray ids() const;
  bool contains(OdDbObjectId id) const { return places_.count(id); }

  bool add(OdDbObjectId id) { return add(SelectedObject{id, {}, -1, {}, {0, 0, 1}, {}, {}, {}, {}}); }
  bool add(SelectedObject object);  // false when it was there: then only its further parts are taken over
  void add(const SelectionSet& others);
  bool remove(OdDbObjectId id);  // later members move down
  void remove(const SelectionSet& others);
  void clear() { members_.clear(), places_.clear(); }

 private:
  OdArray<SelectedObject> members_;
  std::unordered_map<OdDbObjectId, int> places_;
};
