// A drawing becomes a reference of the current one, and the user places it.
#pragma once
#include "core/text.h"

// Nothing stays of a new reference that isn't placed. RTNORM also after a refusal, which is told.
HostStatus attachAndPlaceReference(const OdString& path, const OdString& name, bool overlay);
