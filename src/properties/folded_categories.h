// Which categories of the Properties palette the user has folded away, for each kind of object; kept between runs.
#pragma once
#include "core/text.h"

bool isCategoryFolded(const OdString& kind, int category);
void setCategoryFolded(const OdString& kind, int category, bool folded);
void storeFoldedCategories();
