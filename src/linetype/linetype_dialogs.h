// The dialogs of LINETYPE and LWEIGHT.
#pragma once
#include "database/id.h"

bool showLinetypeManager();  // false if the user cancelled
void showLineweightSettings();
