// What nearly every file includes and what rarely changes. Nothing else: a change here compiles everything anew.
#pragma once
// Keeps std::beta, std::legendre etc. out of <cmath>: unused here, yet instantiated anew in each source file.
#include <version>
#undef _GLIBCXX_USE_STD_SPEC_FUNCS

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <cwchar>
#include <deque>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <variant>
#include <vector>

#include "core/array.h"
#include "core/color.h"
#include "core/resbuf.h"
#include "core/result.h"
#include "core/rxobject.h"
#include "core/text.h"
#include "core/translation.h"
#include "core/variables.h"
#include "core/wintypes.h"
#include "database/id.h"
#include "database/object.h"
#include "database/open.h"
#include "geometry/matrix.h"
#include "geometry/point.h"
