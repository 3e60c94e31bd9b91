// What stands before and after the making of an array.
#pragma once
#include "array/array_data.h"

OdResBufList arrayableObjects();  // a filter for the selection: neither viewports nor attribute definitions
// Takes the boundaries of clipped viewports out; they are no objects to be arrayed.
void filterViewportClipObjects(OdDbObjectIdArray& ids);
// False when DELOBJ, or the user, keeps them.
bool eraseSourceObjectsPerDelobj(const OdDbObjectIdArray& sources);
// New groups for the copies of each item, for groups that were arrayed whole.
bool replicateSourceGroups(OdDbDatabase* database, const OdDbObjectIdArray& sources, const OdDbObjectIdArray& copies);
void setEntitiesVisible(const OdDbObjectIdArray& ids, bool visible);

bool isCurrentLayerLocked();  // then an array can't be made, and the user is told so
// The new array gets the current layer and colour; unless it stays associative, plain copies take its place.
void finishArray(OdDbObjectId array, const ArrayRun& run, const OdDbObjectIdArray& sources, bool withGroups);
void rememberArrayType(const ArrayRun& run);  // ARRAYTYPE, ARRAYASSOCIATIVITY
