// Editing the source objects of an array with ordinary commands, until ARRAYCLOSE.
#pragma once
#include "database/id.h"

// Lets the user pick an item and confirm. arrayType is an ArrayType.
void enterArraySourceEditing(OdDbObjectId body, int arrayType);
