// Cache for bounding boxes: references to the same block with equal rotation and scale have boxes of equal size. Only
// valid while a caller that is notified of every change has set `extentsCacheVersion`.
#pragma once
#include <cstdint>

// Identifies the time of the last change; 0 disables the cache.
inline uint64_t extentsCacheVersion = 0;
