// Where bodies overlap: pairs of them, also of those within blocks, and the volumes that they share.
#pragma once
#include <memory>

#include "database/id.h"
#include "entities/entity.h"

// Copies of parts of blocks where they lie in the world, for this command only.
class PassingCopies {
 public:
  ~PassingCopies() { erase(); }
  OdDbObjectId add(const OdDbEntity& part, const OdGeMatrix3d& toWorld, bool isVisible);  // null: it failed
  const OdDbObjectIdArray& ids() const { return ids_; }
  void erase();

 private:
  OdDbObjectIdArray ids_;
};

bool holdsBody(OdDbObjectId id);  // a solid or a surface, or a block with a solid at any depth

class InterferenceSet {
 public:
  enum Result { kChecked, kFailed, kOnlyOne };
  // An empty second set: those of the first with each other.
  Result check(const OdDbObjectIdArray& first, const OdDbObjectIdArray& second);
  ~InterferenceSet() { clearHighlight(); }  // what was added stays

  int pairCount() const { return int(pairs_.size()); }
  int firstCount() const { return firstCount_; }  // bodies compared
  int secondCount() const { return secondCount_; }
  std::pair<int, int> involvedCounts() const;  // solids that take part in a pair
  int current() const { return current_; }     // -1: all of them
  int failedCount() const { return failed_; }  // pairs that couldn't be compared

  bool addToDrawing();  // all of the volumes or none
  void deleteObjects();
  // Round and round; with zoom there is a view of all pairs between the last one and the first.
  void step(bool forward, bool zooms);

  bool highlightsPairs = true;  // the two solids, else the volume between them

 private:
  struct Pair {
    OdDbObjectId first, second;
    OdDbObjectIdArray objects;                    // what they share; surfaces can cross in several curves
    OdArray<std::unique_ptr<OdDbEntity>> common;  // the same, until it is in the drawing
  };
  bool expand(const OdDbObjectIdArray& ids, OdDbObjectIdArray& solids);
  void highlight(const Pair& pair);
  void clearHighlight();

  std::vector<Pair> pairs_;
  PassingCopies copies_;
  OdDbObjectIdArray highlighted_;
  int firstCount_ = 0, secondCount_ = 0, current_ = -1, failed_ = 0;
  bool isInDrawing_ = false;
};

void zoomToObjects(const OdDbObjectIdArray& ids);
