// Loose polylines of one plane put together to longer ones, also over gaps. Many at once: each end is looked at once.
#pragma once
#include "graphics/draw.h"

struct LoosePiece {
  OdGiPolyline shape;     // open; all of the same plane
  bool hasWidths = true;  // others take the width of what they are joined to
};

struct JoinRules {
  double fuzz = 0;       // how far apart ends may lie; those that touch are always joined
  bool extends = false;  // the last segments are led on, or cut back, to where they cross
  bool adds = false;     // a new segment closes the gap; where both may be, only when there is no crossing
};

struct JoinedPieces {
  OdGiPolyline shape;
  int first = 0;            // the piece that took the others in: the shape runs in its direction
  std::vector<int> others;  // pieces that are part of it now
  int addedSegments = 0;
};
// Only what became longer, or closed.
std::vector<JoinedPieces> joinPieces(const std::vector<LoosePiece>& pieces, const JoinRules& rules);
