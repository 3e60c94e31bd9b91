// What BOUNDARY and its form for the command line have in common.
#pragma once
#include "boundary/picked_loops.h"

// Polylines or regions along the loops that were picked, and a line that counts them.
void createPickedBoundaries(CKvHatchLoopBuilder& builder, bool asPolylines);

// Why a pick in a dialog found no boundary, as a box.
void showBoundaryError(HatchPick reason);
void showNoBoundary();
