// All patterns with pictures, to choose one from.
#pragma once
#include "core/text.h"

class CKvPatternEnum;
class CWnd;

// False when the user gave up. The name may come from the custom patterns as well.
bool choosePattern(CWnd* parent, const CKvPatternEnum& patterns, OdString& name);
