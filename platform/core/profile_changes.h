// For code that caches values from the user's settings.
#pragma once
#include <cstdint>

uint64_t profileChanges();  // counts all writes to the settings: cached values are out of date once it changes
