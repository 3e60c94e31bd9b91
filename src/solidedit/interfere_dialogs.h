// Dialogs of INTERFERE.
#pragma once
#include "database/id.h"

class InterferenceSet;

struct InterferenceStyles {
  OdDbObjectId viewport, objects;  // visual styles for the viewport and the new objects
};
bool editInterferenceSettings(InterferenceStyles& styles);  // false: cancelled
// Lets the user step through the pairs. Deletes the common volumes when the dialog closes, unless the user keeps them.
void reviewInterference(InterferenceSet& found);
