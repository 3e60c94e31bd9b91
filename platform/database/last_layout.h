#pragma once
#include "database/id.h"

class OdDbDatabase;

// Sets the layout that is shown next when the user leaves the Model tab. Its block gets the name "*Paper_Space".
OdResult setLastLayout(OdDbDatabase& drawing, OdDbObjectId layout);

// Switches to a tab on behalf of the user, which creates the first viewport of a new layout. Set by the
// code that manages layouts.
extern OdResult (*showLayout)(OdDbObjectId layout);
