// Display names of dimension variables.
#pragma once
#include "core/translation.h"
#include "database/styles/dimension_settings.h"

struct DimVarTexts {
  Text listed;    // for lists at the command line
  Text compared;  // for dialogs; shorter
};
const DimVarTexts& textsOf(Dim which);
