#pragma once
#include "database/id.h"

class OdDbDatabase;

// Sets the layout that is shown next when the user leaves the Model tab. Its block gets the name "*Paper_Space".
OdResult setLastLayout(OdDbDatabase& drawing, OdDbObjectId layout);
