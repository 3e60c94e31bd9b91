// Which of the new objects of a block takes the place of each old one.
#pragma once
#include "annotation/hatch.h"
#include "entities/path_segment.h"

struct PartOfBlock {
  OdDbObjectId id;
  const OdRxClass* type;
  OdGeExtents3d box;
  OdDbObjectIdArray vertices;         // of an old polyline: references may name them
  std::vector<PathSegment> segments;  // of a lightweight one: they go by their numbers
  bool isFollowed = false;
};

struct Counterparts {
  std::vector<int> found;  // of each old one that is followed, and of most others. -1: there is none
  HeirsAre are = HeirsAre::kKnown;
  bool haveMovedAlike = false;  // as when the block has got another base point
};
Counterparts counterparts(const std::vector<PartOfBlock>& old, const std::vector<PartOfBlock>& now);
