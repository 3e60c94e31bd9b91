// Joins coplanar polylines into longer ones, even across gaps. Efficient for large numbers of pieces.
#pragma once
#include "graphics/draw.h"

struct LoosePiece {
  OdGiPolyline shape;     // must be open and coplanar
  bool hasWidths = true;  // otherwise takes the width of the piece it is joined to
};

struct JoinRules {
  double fuzz = 0;       // maximum gap; touching ends are always joined
  bool extends = false;  // extends or trims the last segments to their intersection
  bool adds = false;     // adds a segment in the gap; with `extends` only if there is no intersection
};

struct JoinedPieces {
  OdGiPolyline shape;
  int first = 0;            // index of the piece that determines the direction
  std::vector<int> others;  // indexes of the pieces joined to it
  int addedSegments = 0;
};
// Returns only pieces that were extended or closed.
std::vector<JoinedPieces> joinPieces(const std::vector<LoosePiece>& pieces, const JoinRules& rules);
