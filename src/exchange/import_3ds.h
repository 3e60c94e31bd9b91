#pragma once
#include "core/text.h"

// 3DSIN with this file instead of the question for one.
HostStatus import3ds(const OdString& file);
