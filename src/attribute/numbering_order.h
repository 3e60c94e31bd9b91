// Sorts block references into the order in which ATTINC numbers them.
#pragma once
#include "database/id.h"

enum class ReferenceOrder { kDrawn, kSelected, kLeftToRight, kTopToBottom, kAlongCurve };

// Asks for the curve if needed. Returns false after Esc.
bool putInOrder(OdDbObjectIdArray& references, ReferenceOrder order);
