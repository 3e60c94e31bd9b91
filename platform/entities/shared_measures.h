// References to one block that are turned and scaled alike have the same box. Who asks for many of them, and hears of
// every change, lets them share it.
#pragma once
#include <cstdint>

// Names the time since the last change; 0 while nobody vouches for it.
inline uint64_t unchangedSince = 0;
