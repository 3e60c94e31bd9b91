// Which segment of a polyline is the one that was meant before its vertices changed.
#pragma once
#include <optional>

#include "annotation/dimension_association.h"
#include "entities/path_segment.h"

struct SamePlace {
  int segment;  // -1: nothing is left of it
  OdDbOsnapPointRef::OsnapType type;
};
// Nothing when the segments have kept their numbers, or when the point didn't lie where the reference says.
std::optional<SamePlace> renumbered(const std::vector<PathSegment>& before, const std::vector<PathSegment>& now,
                                    int segment, OdDbOsnapPointRef::OsnapType type, const OdGePoint3d& point);
