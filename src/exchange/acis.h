// SAT files, also for IMPORT and EXPORT.
#pragma once
#include "core/result.h"
#include "core/text.h"

HostStatus importBodies(const OdString& file);  // a found one
// Asks for the objects first. An empty name asks for the file, too.
HostStatus exportBodies(OdString file);
