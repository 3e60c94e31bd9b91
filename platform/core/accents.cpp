#include "core/accents.h"

#include <string_view>

// Base letters of the accented Latin letters, in order of code points.
wchar_t withoutAccent(wchar_t c) {
  static constexpr std::wstring_view latin =
      L"AAAAAAACEEEEIIIIDNOOOOOxOUUUUYTsaaaaaaaceeeeiiiidnooooo/ouuuuyty"
      L"AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlLlLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTtTt"
      L"UuUuUuUuUuUuWwYyYZzZzZzs";
  const size_t index = size_t(c) - 0xC0;
  return c >= 0xC0 && index < latin.size() && c != 0xD7 && c != 0xF7 ? latin[index] : c;
}
