/*
 * Answers a layer lookup with one shared, default-constructed look.
 */
#include "graphics/context.h"

const LayerLook& OdGiContext::layer(OdDbObjectId) const {
  static const LayerLook zero;
  return zero;
}
