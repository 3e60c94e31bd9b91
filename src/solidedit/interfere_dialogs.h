// The dialogs of INTERFERE.
#pragma once
#include "database/id.h"

class InterferenceSet;

struct InterferenceStyles {
  OdDbObjectId viewport, objects;  // visual styles while the command runs
};
bool editInterferenceSettings(InterferenceStyles& styles);  // false: cancelled
// Steps through the pairs. The volumes are deleted when it closes, unless the user keeps them.
void reviewInterference(InterferenceSet& found);
