#pragma once
#include "core/text.h"

// A text that grows as a whole: the heights that its format codes give in drawing units grow with it.
OdString withHeightsScaled(std::wstring_view contents, double factor);
