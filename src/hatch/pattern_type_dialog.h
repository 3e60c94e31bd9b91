// Which kind of pattern, and which one.
#pragma once
#include "core/text.h"

class CWnd;

// 0 user-defined, with the name "_U"; 1 predefined, 2 custom. False when the user gave up.
bool choosePatternType(CWnd* parent, int& type, OdString& name);
