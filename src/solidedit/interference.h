// Interference check: finds pairs of overlapping bodies, including those inside blocks, and their common volumes.
#pragma once
#include <memory>

#include "database/id.h"
#include "entities/entity.h"

// Temporary copies of parts of blocks, at their place in the world.
class TemporaryCopies {
 public:
  ~TemporaryCopies() { erase(); }
  OdDbObjectId add(const OdDbEntity& part, const OdGeMatrix3d& toWorld, bool isVisible);  // null if it failed
  const OdDbObjectIdArray& ids() const { return ids_; }
  void erase();

 private:
  OdDbObjectIdArray ids_;
};

bool holdsBody(OdDbObjectId id);  // a solid, a surface, or a block that contains a solid at any depth

class InterferenceSet {
 public:
  enum Result { kChecked, kFailed, kOnlyOne };
  // If the second set is empty, compares the bodies of the first with each other.
  Result check(const OdDbObjectIdArray& first, const OdDbObjectIdArray& second);
  ~InterferenceSet() { clearHighlight(); }  // added objects stay in the drawing

  int pairCount() const { return int(pairs_.size()); }
  int firstCount() const { return firstCount_; }  // number of compared bodies
  int secondCount() const { return secondCount_; }
  std::pair<int, int> involvedCounts() const;  // number of solids that are part of a pair
  int current() const { return current_; }     // index of the current pair; -1 if all are shown
  int failedCount() const { return failed_; }  // number of pairs that couldn't be compared

  bool addToDrawing();  // adds either all volumes or none
  void deleteObjects();
  // Steps to the next or previous pair, cyclically. With `zooms`, there is a view of all pairs between the last and the
  // first.
  void step(bool forward, bool zooms);

  bool highlightsPairs = true;  // highlight both solids, otherwise their common volume

 private:
  struct Pair {
    OdDbObjectId first, second;
    OdDbObjectIdArray objects;                    // their intersection; surfaces may have several curves
    OdArray<std::unique_ptr<OdDbEntity>> common;  // the same objects, until they are in the drawing
  };
  bool expand(const OdDbObjectIdArray& ids, OdDbObjectIdArray& solids);
  void highlight(const Pair& pair);
  void clearHighlight();

  std::vector<Pair> pairs_;
  TemporaryCopies copies_;
  OdDbObjectIdArray highlighted_;
  int firstCount_ = 0, secondCount_ = 0, current_ = -1, failed_ = 0;
  bool isInDrawing_ = false;
};

void zoomToObjects(const OdDbObjectIdArray& ids);
