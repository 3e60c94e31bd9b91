// Versions before 2007 store the units of a block in its extended data.
#pragma once
#include "core/resbuf.h"

class OdDbObject;
OdResBufList unitsOfBlock(const OdDbObject& object);  // empty for anything but blocks with units
