// The array editing state: the source objects of an array are edited with ordinary commands until ARRAYCLOSE.
#pragma once
#include "database/id.h"

// Lets the user pick an item and confirm. The type is an ArrayType.
void enterArraySourceEditing(OdDbObjectId body, int arrayType);
