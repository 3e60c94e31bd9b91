// Asks for objects to imprint on the faces of a solid, until the user presses Enter.
#pragma once
#include "database/id.h"
#include "editor/input.h"

HostStatus imprintInto(OdDbObjectId solid);
