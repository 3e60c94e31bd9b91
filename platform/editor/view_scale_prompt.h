// Asks for the scale of a view on a layout.
#pragma once
#include "core/resbuf.h"

// Like kvedGetReal. Takes a factor such as 0.01 (layout units per drawing unit) or a ratio on paper such as 1:100.
HostStatus kvedGetViewScale(const OdString& prompt, double& factor);
