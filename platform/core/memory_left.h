// What the system tells of memory, in bytes.
#pragma once

double systemMemory(const char* what);  // "MemTotal", "MemAvailable", "SwapFree" …; 0: it doesn't tell
// What a large thing may still take before the system ends programs: then unsaved work would go with this one.
double memoryLeft();  // `ulimit -v` counts, too
