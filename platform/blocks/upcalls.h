// Functions of later folders that blocks need. They can't include their headers.
#pragma once
#include "blocks/exploded_contents.h"

// ---- annotation ----

// Dimensions attached to the contents of a block reference are reattached to the copies. Called before the reference is
// erased. `reference` is null if a block was inserted exploded.
void reattachToExplodedCopies(OdDbObjectId reference, const ExplodedContents& copies);
void contentsChanged(OdDbObjectId block);

// ---- tables ----

void convertToUnit(const OdDbObjectIdArray& ids, OdDb::UnitsValue from, OdDb::UnitsValue to);
