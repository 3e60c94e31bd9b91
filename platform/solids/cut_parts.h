// Finds the original faces and edges of a body that was cut in two.
#pragma once
#include "solids/modeller.h"

// Returns markers in the uncut body for all edges of the piece, then for all its faces: edges are numbered from 1,
// faces continue after them. An edge of the cut gets the marker of the old face next to it. 0 if there is none.
std::vector<int> originalMarkers(const BodyShape& piece, const BodyShape& whole);
