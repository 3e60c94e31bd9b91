// What measured or crossed something in a block reference from outside goes on with the copies that take its place.
#pragma once
#include <unordered_map>

#include "database/id.h"

using ExplodedContents = std::unordered_map<OdDbObjectId, OdDbObjectId>;  // the copy of each entity of the block

// Called while the reference is still there.
extern void (*leadToExplodedContents)(OdDbObjectId reference, const ExplodedContents& copies);
// The other way: objects that are still there, and their copies in the block that takes their place.
extern void (*leadIntoReference)(OdDbObjectId reference, const ExplodedContents& copies);

// Letters of dimensions follow the units that the reference converts, but no scale that a user gave it.
class OdDbBlockReference;
extern void (*convertExplodedSizes)(const OdDbBlockReference& reference, const ExplodedContents& copies);
// The other way: objects that have been put into its block look there as before.
extern void (*convertSizesInto)(const OdDbBlockReference& reference, const OdDbObjectIdArray& copies);
