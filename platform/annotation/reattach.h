// Keeps dimensions and leaders attached when their geometry is trimmed, joined, exploded, or recreated in a block or
// reference. A point is reattached to any object that has the same snap point at the same position. If there is none,
// the dimension keeps its position and value but is no longer associative.
#pragma once
#include "blocks/exploded_contents.h"

class OdDbDimAssoc;

// Returns false if one of the points has no geometry any more.
bool reattachAfterCommand(OdDbDimAssoc& association);
// Call it after a block was redefined or a reference reloaded. Returns the dimensions that are no longer associative.
OdDbObjectIdArray reattachOrDetach(const OdDbObjectIdArray& associations);
// For a dimension copied with its viewport but without the objects in model space: reattaches it to
// equal objects there, if any.
void reattachThroughCopiedViewport(OdDbDimAssoc& association);
void makeNonAssociative(
    OdDbDimAssoc& association);  // makes it non-associative; reported to the user when the command ends
void reportDetached(const OdDbObjectIdArray& dimensions);

// Reattaches dimensions by position, after the object was reversed or joined with others.
void reattachByPosition(OdDbObjectId object);
// Reattaches dimensions of objects that are replaced by their copies in a new block, shown by the reference.
void reattachToBlockCopies(OdDbObjectId reference, const ExplodedContents& copies);
