#pragma once
#include "core/text.h"

// Scales the absolute heights in a text's format codes, for when the text as a whole is scaled.
OdString withHeightsScaled(std::wstring_view contents, double factor);
