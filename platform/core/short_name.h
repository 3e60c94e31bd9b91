#pragma once
#include "core/text.h"

// Shortens extremely long names, which tables and other files would repeat at each use. Different names stay different.
OdString shortName(OdString name);
