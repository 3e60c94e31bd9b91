// Repairs the structure of a drawing that has just been read: owners, layouts and nested blocks, which files may state
// inconsistently. What has to be removed is added to `leftOut`, as text for the user.
#pragma once
#include <unordered_map>
#include <vector>

#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;

// Objects whose owner isn't determined yet, without table records and entities.
struct UnownedObject {
  OdDbStub* named;  // the owner according to the file
  size_t size;      // approximate size in memory
};
using UnownedObjects = std::unordered_map<OdDbStub*, UnownedObject>;

// Determines the owners of all objects, which files may state inconsistently.
//
// A dictionary owns its entries, and an object its extension dictionary. If several dictionaries list an object, its
// owner is, in this order: one that the drawing itself knows by name, one belonging to a table, the one that the object
// states (which may also be another object that contains it as a part), the first one. The others get a copy if the
// object only contains data, otherwise they lose the entry, so that changes to one object never affect another. No
// dictionary may list an object that contains it. Objects in no dictionary belong to the owner that they state.
//
// Objects that are nested too deeply are erased, since finding the block of an object means walking up the chain of
// owners.
void findOwners(OdDbDatabase& drawing, UnownedObjects& unowned, std::vector<OdString>& leftOut);

// Assigns blocks to layouts: model space to "Model", each other layout block to exactly one layout. A layout without a
// valid block gets an unused one, or is erased.
void findLayouts(OdDbDatabase& drawing, std::vector<OdString>& leftOut);

// Removes invalid insertions: of model space or layouts, and of blocks within themselves, which could never be drawn.
// If blocks are nested too deeply, it removes an insertion in the middle, so that both ends are preserved.
void breakRings(OdDbDatabase& drawing, std::vector<OdString>& leftOut);
