// Parts of a body that was cut in two, and what they were before.
#pragma once
#include "solids/modeller.h"

// For each edge of the piece, then for each of its faces, the marker of the part of the whole that it is or lies on:
// edges count from 1, faces go on behind them. The edges of a cut lead to the old face beside them. 0: it is new.
std::vector<int> markersBefore(const BodyShape& piece, const BodyShape& whole);
