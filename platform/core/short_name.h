#pragma once
#include "core/text.h"

// Tables and other files write names at each place where they are used. Endless ones are shortened, and stay different.
OdString shortName(OdString name);
