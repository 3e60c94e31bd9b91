#pragma once
#include <atomic>
#include <memory>

inline std::atomic<size_t> keptResults = 0;  // bytes

// What can be made anew is kept in its place for the next time. A small file can hold thousands of dense hatches or
// smooth meshes: beyond a gigabyte of them all, each is made anew.
template <class T>
std::shared_ptr<const T> kept(std::shared_ptr<const T> made, size_t size, std::shared_ptr<const T>& place) {
  constexpr size_t most = 1 << 30;
  if (keptResults + size > most) return made;
  keptResults += size;
  return place = {made.get(), [made, size](const T*) { keptResults -= size; }};
}
