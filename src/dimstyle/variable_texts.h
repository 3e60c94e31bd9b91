// What lists call each dimension variable.
#pragma once
#include "database/styles/dimension_settings.h"
#include "windows/resources.h"

struct DimVarTexts {
  Text listed;    // at the command line
  Text compared;  // in dialogs, shorter
};
const DimVarTexts& textsOf(Dim which);
