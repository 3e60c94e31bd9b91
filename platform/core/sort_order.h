#pragma once
#include <string_view>

// Natural order of names: like compareForSorting(), but D2 comes before D10.
int compareNaturally(std::wstring_view a, std::wstring_view b);  // < 0, 0, > 0
