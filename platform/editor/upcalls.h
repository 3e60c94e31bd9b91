// Functions of later folders that the editor needs. It can't include their headers.
#pragma once
#include "database/id.h"

// Switches to a tab on behalf of the user, which creates the first viewport of a new layout. Defined in plot.
OdResult showLayout(OdDbObjectId layout);
