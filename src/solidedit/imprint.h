// Objects pressed onto the faces of a solid, one after another until Enter.
#pragma once
#include "database/id.h"
#include "editor/input.h"

HostStatus imprintInto(OdDbObjectId solid);
