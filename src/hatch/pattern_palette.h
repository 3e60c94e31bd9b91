// Dialog that shows all patterns as images.
#pragma once
#include "core/text.h"

class CKvPatternEnum;
class CWnd;

enum class PatternPages { kAll, kPredefined, kCustom };
// Returns false if the user cancelled.
bool choosePattern(CWnd* parent, const CKvPatternEnum& patterns, OdString& name,
                   PatternPages pages = PatternPages::kAll);
