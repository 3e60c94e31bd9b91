// What the Properties palette does with a block that was chosen as an arrowhead.
#pragma once
#include "database/id.h"

// Dimensions get it at one end; the other has its own arrowhead then, or the one for both. Leaders have but one end.
enum class DimensionEnd { kFirst, kSecond };
void useAsArrowhead(OdDbObjectId block, const OdDbObjectIdArray& objects, DimensionEnd end);
