// All patterns with pictures, to choose one from.
#pragma once
#include "core/text.h"

class CKvPatternEnum;
class CWnd;

enum class PatternPages { kAll, kPredefined, kCustom };
// False when the user gave up.
bool choosePattern(CWnd* parent, const CKvPatternEnum& patterns, OdString& name,
                   PatternPages pages = PatternPages::kAll);
