// Finds objects of a file by their handle.
#pragma once
#include <algorithm>
#include <cstdint>
#include <vector>

// Index of the entry with this handle, or UINT32_MAX. The entries are sorted by handle, without duplicates. As most
// handles are consecutive, only a small range has to be searched.
template <class Entry>
uint32_t indexOfHandle(const std::vector<Entry>& entries, uint64_t handle) {
  if (entries.empty() || handle < entries.front().handle || handle > entries.back().handle) return UINT32_MAX;
  const size_t last = entries.size() - 1, behind = entries.back().handle - handle;
  const auto from = entries.begin() + ptrdiff_t(last - std::min(last, behind));
  const auto to = entries.begin() + ptrdiff_t(std::min(last, handle - entries.front().handle));
  const auto at = std::ranges::lower_bound(from, to, handle, {}, &Entry::handle);
  return at->handle == handle ? uint32_t(at - entries.begin()) : UINT32_MAX;
}
