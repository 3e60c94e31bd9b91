// For the sources of this folder, which know no entities.
#pragma once
#include "database/id_mapping.h"

class OdDbDatabase;

// What is the drawing's own, not what its references show, goes from these layers to others. Set by the services.
extern void (*moveOwnToLayers)(const OdDbDatabase& drawing, const OdDbIdMapping& layers);
