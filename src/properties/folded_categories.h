// Remembers which categories of the Properties palette are collapsed, per object type. Saved between sessions.
#pragma once
#include "core/text.h"

bool isCategoryFolded(const OdString& kind, int category);
void setCategoryFolded(const OdString& kind, int category, bool folded);
void storeFoldedCategories();
