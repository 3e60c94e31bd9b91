// Create an array and let the user change its settings until it is as wanted. Return null if none was created. Once
// created, the array stays even after Esc.
#pragma once
#include "array/array_data.h"

OdDbObjectId runRectArrayLoop(ArrayRun& run, const OdDbObjectIdArray& sources);
OdDbObjectId runPathArrayLoop(ArrayRun& run, const OdDbObjectIdArray& sources);
OdDbObjectId runPolarArrayLoop(ArrayRun& run, const OdDbObjectIdArray& sources);
