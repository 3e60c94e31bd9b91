// Which kind of pattern, and which one.
#pragma once
#include "core/text.h"

class CWnd;

// 0 user-defined, with the name "_U"; 1 predefined, 2 custom; at first also -1 and no name, where hatches differ. False
// when the user gave up or changed nothing.
bool choosePatternType(CWnd* parent, int& type, OdString& name);
