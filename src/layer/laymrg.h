// For other modules: lets the user choose the layer that these are to be merged into. False when none was chosen.
#pragma once
#include "core/array.h"
#include "core/text.h"

extern "C" bool getMergeDstLayer(const OdArray<OdString>& layers, OdString& destination);
