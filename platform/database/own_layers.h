// Hook for code of this folder that needs to know about entities.
#pragma once
#include "database/id_mapping.h"

class OdDbDatabase;

// Moves the drawing's own objects to other layers, but not those of its external references. Set
// by the services library.
extern void (*moveOwnToLayers)(const OdDbDatabase& drawing, const OdDbIdMapping& layers);
