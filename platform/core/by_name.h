// Tables that are asked all the time for names in any case: by what is in them, not by walking through them.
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

// The places of the rows of a table that never changes; null when there is none of the name.
template <class Row>
ByName<const Row*> byName(const std::vector<Row>& rows) {
  ByName<const Row*> all;
  for (const Row& row : rows) all.emplace(row.name, &row);
  return all;
}
template <class T>
T* findIn(const ByName<T*>& all, std::wstring_view name) {
  const auto at = all.find(name);
  return at == all.end() ? nullptr : at->second;
}
