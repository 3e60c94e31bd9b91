// What the clips of a file leave to be seen: nobody shall find the rest in it.
#pragma once
#include <optional>
#include <span>

#include "geometry/polygon.h"
#include "graphics/pixel_run.h"
#include "graphics/pixels.h"

struct Cut {
  std::vector<OdGePoint2dArray> loops;
  bool isInverted;
  OdGeExtents2d room{};  // beyond it nothing shows, nor through the cuts around this one
  bool isBox = false;    // a level one

  bool shows(const OdGePoint2d& point) const;
  std::optional<bool> shows(const OdGePoint2dArray& area) const;  // none: a part of it
  SegmentParts shownParts(const OdGePoint2d& from, const OdGePoint2d& to) const;
  std::vector<OdGePoint2dArray> piecesOf(std::span<const OdGePoint2d> line) const;
};
using Cuts = std::span<const Cut>;  // from the outermost, which is the page

bool isLevelBox(std::span<const OdGePoint2dArray> loops);
Cut cutWithin(Cuts around, std::span<const OdGePoint2dArray> loops, bool isInverted);

// They end where nobody sees it. The line reaches so far to either side.
bool showsAll(Cuts cuts, std::span<const OdGePoint2d> points, double reach);
std::vector<OdGePoint2dArray> lineInSight(Cuts cuts, std::span<const OdGePoint2d> line, double reach);
std::vector<OdGePoint2dArray> areasInSight(Cuts cuts, std::span<const OdGePoint2dArray> loops);

// The pixels of a picture that lies there, and those beside them: enlarged ones run into one another.
PixelRuns pixelsInSight(Cuts cuts, const Pixels& picture, OdGePoint2d origin, OdGeVector2d u, OdGeVector2d v);
bool isWhole(const Pixels& picture, const PixelRuns& seen);
// Only these of the picture. Others take the colour of the nearest: an edge looks as before, however small it is shown.
Pixels pixelsOf(const Pixels& picture, const PixelRuns& seen);
