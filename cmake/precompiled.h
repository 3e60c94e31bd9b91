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
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

#include "core/array.h"
#include "core/result.h"
#include "core/text.h"
#include "geometry/matrix.h"
#include "geometry/point.h"
