#pragma once
#include "database/id.h"

// Marks a temporary or incomplete object, such as a command's preview, so that it isn't saved.
void setTemporary(OdDbObjectId id, bool isTemporary = true);
