// The dialogs of LINETYPE and LWEIGHT.
#pragma once
#include "database/id.h"

bool showLinetypeManager();  // false when it was left with Cancel
void showLineweightSettings();
