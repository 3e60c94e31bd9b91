// How the light of lamps looks in lists: by their names, or by the temperature.
#pragma once
#include "core/color.h"

OdCmEntityColor lampSwatch(int preset);             // in the order of lampNames
OdCmEntityColor colorOfTemperature(double kelvin);  // from 1000 to 20000; what lies beyond looks the same
