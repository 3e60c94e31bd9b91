// Service for other modules: asks for the layer to merge others into. Returns false if cancelled.
#pragma once
#include "core/array.h"
#include "core/text.h"

extern "C" bool getMergeDstLayer(const OdArray<OdString>& layers, OdString& destination);
