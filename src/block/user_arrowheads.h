// Applies a block that the user chose as an arrowhead in the Properties palette.
#pragma once
#include "database/id.h"

// For dimensions only the given end changes; the other one keeps its arrowhead. Leaders have only one end.
enum class DimensionEnd { kFirst, kSecond };
void useAsArrowhead(OdDbObjectId block, const OdDbObjectIdArray& objects, DimensionEnd end);
