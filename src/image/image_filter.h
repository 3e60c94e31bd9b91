// Selection filter for images, except those on the internal layer for constraints.
#pragma once
#include "core/resbuf.h"

inline OdResBufList imageFilter() {
  return {{-4, L"<AND"}, {0, L"IMAGE"}, {-4, L"<NOT"}, {8, L"*ADSK_CONSTRAINTS"}, {-4, L"NOT>"}, {-4, L"AND>"}};
}
