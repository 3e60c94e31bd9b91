// What a large thing may still take before the system ends programs: then unsaved work would go with this one.
#pragma once

double memoryLeft();  // bytes; `ulimit -v` counts, too
