// Dialog for the type and name of a hatch pattern.
#pragma once
#include "core/text.h"

class CWnd;

// Types are 0 user-defined, with the name "_U", 1 predefined and 2 custom. Initially also -1 without a name, if the
// selected hatches differ. Returns false if the user cancelled or changed nothing.
bool choosePatternType(CWnd* parent, int& type, OdString& name);
