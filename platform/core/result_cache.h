// A cache for hatch lines and meshes that take long to compute, with one memory limit for all objects.
#pragma once
#include <atomic>
#include <memory>

inline std::atomic<size_t> cachedBytes = 0;  // total size of the cache in bytes

// Caches a computed object in `place`. A small file can contain thousands of dense hatches or smooth meshes, so once
// the cache exceeds a gigabyte nothing more is stored and objects are computed each time.
template <class T>
std::shared_ptr<const T> cacheResult(std::shared_ptr<const T> made, size_t size, std::shared_ptr<const T>& place) {
  constexpr size_t most = 1 << 30;
  if (cachedBytes + size > most) return made;
  cachedBytes += size;
  return place = {made.get(), [made, size](const T*) { cachedBytes -= size; }};
}
