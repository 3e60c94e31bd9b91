// Dimensions on what a block shows go on with the objects that take the place of its old ones.
#pragma once
#include <functional>

#include "database/id.h"

// To be asked before the contents change. The answer is called afterwards, with the block that holds the new ones: it
// may be the same.
using LeadToContents = std::function<void(OdDbObjectId block)>;
extern LeadToContents (*followContents)(OdDbObjectId block);
