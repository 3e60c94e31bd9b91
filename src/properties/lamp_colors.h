// Display colours of lamps in lists, by preset or colour temperature.
#pragma once
#include "core/color.h"

OdCmEntityColor lampSwatch(int preset);             // index in lampNames
OdCmEntityColor colorOfTemperature(double kelvin);  // clamped to 1000–20000 K
