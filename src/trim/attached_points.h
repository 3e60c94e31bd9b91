// Dimensions attached to an object that is cut hold on to the piece on which their points lie.
#pragma once
#include "annotation/dimension_association.h"

class AttachedPoints {
 public:
  explicit AttachedPoints(OdDbObjectId object);  // before it is cut
  // The pieces that are left; the first has the id of the object.
  void moveTo(const OdDbObjectIdArray& pieces) const;

 private:
  struct Entry {
    OdDbObjectId association;
    int index;  // of the reference
    OdGePoint3d point;
  };
  OdDbObjectId object_;
  std::vector<Entry> entries_;
};
