// Making an array and going on until it is as wanted. Null when none was made; it stays however the user ends.
#pragma once
#include "array/array_data.h"

OdDbObjectId runRectArrayLoop(ArrayRun& run, const OdDbObjectIdArray& sources);
OdDbObjectId runPathArrayLoop(ArrayRun& run, const OdDbObjectIdArray& sources);
OdDbObjectId runPolarArrayLoop(ArrayRun& run, const OdDbObjectIdArray& sources);
