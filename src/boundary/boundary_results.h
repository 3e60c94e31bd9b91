// Shared by BOUNDARY and -BOUNDARY.
#pragma once
#include "boundary/picked_loops.h"

// Creates polylines or regions along the picked loops and reports their number.
void createPickedBoundaries(CKvHatchLoopBuilder& builder, bool asPolylines);

// Message box that explains why a pick in a dialog found no boundary.
void showBoundaryError(HatchPick reason);
void showNoBoundary();
