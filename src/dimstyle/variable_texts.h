// What lists call each dimension variable.
#pragma once
#include "core/translation.h"
#include "database/styles/dimension_settings.h"

struct DimVarTexts {
  Text listed;    // at the command line
  Text compared;  // in dialogs, shorter
};
const DimVarTexts& textsOf(Dim which);
