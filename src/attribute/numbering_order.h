// In which order ATTINC numbers references.
#pragma once
#include "database/id.h"

enum class ReferenceOrder { kDrawn, kSelected, kLeftToRight, kTopToBottom, kAlongCurve };

// Asks for the curve, if one is needed. False after Esc.
bool putInOrder(OdDbObjectIdArray& references, ReferenceOrder order);
