// Dimensions and leaders attached to objects that are cut, joined or become something else hold on to what goes on with
// the geometry on which their points lie.
#pragma once
#include <map>

#include "annotation/dimension_association.h"
#include "entities/path_segment.h"

class AttachedPoints {
 public:
  explicit AttachedPoints(OdDbObjectId object);  // before it changes
  explicit AttachedPoints(const OdDbObjectIdArray& objects);

  // The pieces that are left; the first has the id of the object, unless that is gone.
  void moveTo(const OdDbObjectIdArray& pieces) const;
  // One curve has taken in those of the objects that are gone, or is what one of them has become. The points stay where
  // they are, also those that are no ends any more. Ends may have been led on to a corner of it within this reach.
  void joinTo(OdDbObjectId whole, double reach = 0) const;
  // These take the place of the only object, curves or bodies: each point goes to the one that has such a point there,
  // rather to the one that was its segment.
  void explodeTo(const OdDbObjectIdArray& parts) const;
  // An end of the objects has been cut back, or led on, before they were joined.
  void moveEnd(const OdGePoint3d& from, const OdGePoint3d& to);

 private:
  struct Entry {
    OdDbObjectId association, object;
    int index;                     // of the reference
    int segment;                   // of a polyline
    OdDbObjectIdArray containers;  // viewports and insertions through which the object is seen
    OdGePoint3d point;             // among the objects
    double radius;                 // that is measured
    double rim;                    // of the round edge whose centre the point is, also where it isn't measured
    OdGeVector3d axis;             // of that
    bool isCrossed;                // the object is the second one of a crossing
  };
  // What is left of the segment of an old polyline, whose vertices are others now.
  void moveToRemaining(const Entry& entry, const OdDbObjectIdArray& pieces) const;
  void add(OdDbObjectId object);
  void store(const Entry& entry, OdDbOsnapPointRef reference) const;
  // To where its hole goes on.
  void bring(const Entry& entry, const OdDbOsnapPointRef::Place& place) const;
  void forget() const;

  std::vector<Entry> entries_;
  std::map<OdDbObjectId, std::vector<PathSegment>> oldSegments_;  // of old polylines
};

// The vertices of the old form, which dimensions may name, are gone afterwards.
OdResult convertToLightweightAttached(OdDbObjectId polyline2d);
