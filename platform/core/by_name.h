// Hash tables with case-insensitive names as keys, for lookups that happen all the time.
#pragma once
#include <unordered_map>

#include "core/text.h"

struct HashNoCase {
  using is_transparent = void;
  size_t operator()(std::wstring_view name) const;
};
struct EqualNoCase {
  using is_transparent = void;
  bool operator()(std::wstring_view a, std::wstring_view b) const { return equalNoCase(a, b); }
};

template <class T>
using ByName = std::unordered_map<OdString, T, HashNoCase, EqualNoCase>;

// Index of a table that never changes: it points to the rows of `rows`. findIn() returns null for an unknown name.
template <class Rows>
auto indexByName(const Rows& rows) {
  ByName<decltype(&*rows.begin())> all;
  for (const auto& row : rows) all.emplace(row.name, &row);
  return all;
}
template <class T>
T* findIn(const ByName<T*>& all, std::wstring_view name) {
  const auto at = all.find(name);
  return at == all.end() ? nullptr : at->second;
}
