// Steps before and after creating an array.
#pragma once
#include "array/array_data.h"

OdResBufList arrayableObjects();  // selection filter: everything except viewports and attribute definitions
// Removes clipping objects of viewports, which can't be arrayed.
void filterViewportClipObjects(OdDbObjectIdArray& ids);
// Returns false if DELOBJ or the user keeps the source objects.
bool eraseSourceObjectsPerDelobj(const OdDbObjectIdArray& sources);
// If all members of a group were arrayed, creates a new group for the copies of each item.
bool replicateSourceGroups(OdDbDatabase* database, const OdDbObjectIdArray& sources, const OdDbObjectIdArray& copies);
void setEntitiesVisible(const OdDbObjectIdArray& ids, bool visible);

bool refuseLockedCurrentLayer();  // returns true and prints the reason if the layer is locked
// Sets layer and colour of the new array. If it shouldn't be associative, replaces it by plain copies.
void finishArray(OdDbObjectId array, const ArrayRun& run, const OdDbObjectIdArray& sources, bool withGroups);
void rememberArrayType(const ArrayRun& run);  // sets ARRAYTYPE and ARRAYASSOCIATIVITY
