#pragma once
#include <vector>

#include "core/text.h"

// In one line: the first ten, and how many more there are.
OdString shortList(const std::vector<OdString>& names);
