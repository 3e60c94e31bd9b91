// The clips of a page. PDF and EPS files clip by themselves; metafiles can't, so lines are cut for them.
#pragma once
#include <span>

#include "core/array.h"
#include "geometry/point.h"

struct Cut {
  std::vector<OdGePoint2dArray> loops;
  bool isInverted = false;
  OdGeExtents2d room{};  // bounding box of what shows through this clip and those around it; invalid: nothing shows

  bool shows(const OdGePoint2d& point) const;
  std::vector<OdGePoint2dArray> piecesOf(std::span<const OdGePoint2d> line) const;
};
using Cuts = std::span<const Cut>;  // from the outermost, which is the page
Cut cutWithin(Cuts around, std::span<const OdGePoint2dArray> loops, bool isInverted);
bool isLevelBox(std::span<const OdGePoint2dArray> loops);

// What lies within a bounding box, up to a margin: files have no room for numbers far beyond the page.
bool holds(const OdGeExtents2d& room, std::span<const OdGePoint2d> points, double margin);
std::vector<OdGePoint2dArray> linesWithin(const OdGeExtents2d& room, std::span<const OdGePoint2d> line, double margin);
std::vector<OdGePoint2dArray> areasWithin(const OdGeExtents2d& room, std::span<const OdGePoint2dArray> loops,
                                          double margin);
