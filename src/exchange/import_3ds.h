#pragma once
#include "core/text.h"

// Runs 3DSIN with this file, without a prompt.
HostStatus import3ds(const OdString& file);
