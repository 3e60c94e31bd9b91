/*
 * Registers the abstract class OdGiDrawable, derived from OdRxObject, for runtime type
 * information.
 */
#include "graphics/drawable.h"

ODRX_DEFINE_ABSTRACT(OdGiDrawable, OdRxObject)
