// For those who keep what they read from the settings.
#pragma once
#include <cstdint>

uint64_t profileChanges();  // how often any setting was written: older values may be out of date
