#pragma once
#include "database/id.h"

// What stands in the drawing only while a command shows it, or isn't whole yet: a file saved meanwhile leaves it out.
void setPassing(OdDbObjectId id, bool isPassing = true);
