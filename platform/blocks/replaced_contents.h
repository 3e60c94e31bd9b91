// Dimensions on what a block shows go on with the objects that take the place of its old ones.
#pragma once
#include <functional>
#include <unordered_map>

#include "database/id.h"

// To be asked before the contents change. The answer is called afterwards, with the block that holds the new ones: it
// may be the same.
using LeadToContents = std::function<void(OdDbObjectId block)>;
extern LeadToContents (*followContents)(OdDbObjectId block);

// The items of an array have changed their numbers: what was attached to one goes on with that which has its row and
// column now. Null: there is none.
using NewItems = std::unordered_map<OdDbObjectId, OdDbObjectId>;
extern void (*leadToItems)(OdDbObjectId array, const NewItems& items);
